// The dialog behind TZidarUdProc::DoPreviews: source and result side by side, and a page of controls for each effect.
// OK applies the effect of the page in front, on top of those that Apply has kept; Cancel drops them all.
#pragma once

#include "controls/dialogs/previews/PreviewRenderer.h"
#include "imaging/processing/effects/EffectKind.h"
#include "imaging/processing/effects/Previews.h"

#include <QDialog>

#include <map>

class QCheckBox;
class QDialogButtonBox;
class QLabel;
class QListWidget;
class QStackedWidget;
class TEffectPage;
class TStatusPanel;

void InstallPreviewsDialog(); // once, at the start of a program that calls DoPreviews

class TfPreviews : public QDialog
{
    Q_OBJECT
public:
    TfPreviews(TIEPreviewsRun& run, QWidget* parent);

    const TIEImageEffect& Effect() const { return fEffect; }
    void ShowPage(TPreviewEffect operation); // where the dialog has it
    TPreviewRenderer& Renderer() { return fRenderer; }

    void accept() override; // as soon as the result is there
    void done(int result) override;

protected:
    void showEvent(QShowEvent* event) override;

private:
    QWidget* MakePanes();
    QWidget* MakePages();
    QLayout* MakeButtons();
    void TakeGeometry();
    void KeepGeometry();

    const TIEEffectKind& Kind() const { return IEKindOf(fEffect.Operation); }
    const TIEBitmap& Source() const { return *fRun.Subject->SourceFor(fEffect); }
    QSize SourceSize() const { return { Source().Width(), Source().Height() }; }
    void PageChosen();
    void BringUpPage();
    void Edit(TIEImageEffect effect, const TIEImageEffect& before); // by the user
    void Present(TIEImageEffect effect, const TIEImageEffect& before); // in the controls and the pictures
    TIEImageEffect WithPagesOf(const TIEImageEffect& start, TPreviewEffects pages) const;
    void ResetButtonClick();
    void ShowResult(bool despiteLock = false);
    void ShowSource();
    void PlaceChanged(const TPanePlace& place);
    void StateChanged();

    using TStep = void (TfPreviews::*)();
    void WhenReady(TStep step); // the controls rest until then
    void Record(const TIEEffectSubject& subject); // the effect in front, in the log and the undo caption
    void KeepResult();
    void Close() { QDialog::accept(); }

    TIEPreviewsRun& fRun;
    TIEImageEffect fEffect, fAtToolBegin;
    std::optional<TIEImageEffect> fJustKept; // until the next change, nothing more is shown or applied
    TStep fWhenReady = nullptr;
    std::optional<QPoint> fCentredAt; // a dialog that stays where it was put keeps no place
    bool fCentred = false;

    TPreviewPane *fSourcePane, *fResultPane;
    TStatusPanel *fSourceCaption, *fResultCaption;
    QLabel* fZoomLabel = nullptr;
    QCheckBox* fLockCheckBox = nullptr;
    QListWidget* fPageList = nullptr;
    QStackedWidget* fPageStack = nullptr;
    QDialogButtonBox* fButtons = nullptr;
    std::map<TPreviewEffect, TEffectPage*> fPages; // made when they are first shown

    TPreviewRenderer fRenderer;
    std::map<const TIEBitmap*, std::shared_ptr<TShownPicture>> fSources;
    std::optional<bool> fSpectrumIsGray; // while it is shown in place of the source
    TBackgroundWork fSpectrumWork;
};
