// The dialog behind TZidarUdProc::DoPreviews: source and result side by side, and a page of controls for each effect.
// OK applies the effect of the page in front.
#pragma once

#include "controls/dialogs/previews/PreviewRenderer.h"
#include "imaging/processing/effects/Previews.h"

#include <QDialog>

#include <map>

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

    const TIEBitmap& Source() const { return *fRun.Subject->SourceFor(fEffect); }
    QSize SourceSize() const { return { Source().Width(), Source().Height() }; }
    void PageChosen();
    void Edit(TIEImageEffect effect, const TIEImageEffect& before);
    void ResetButtonClick();
    void ShowSource();
    void PlaceChanged(const TPanePlace& place);
    void StateChanged();

    TIEPreviewsRun& fRun;
    TIEImageEffect fEffect, fAtToolBegin;
    bool fAccepting = false;
    std::optional<QPoint> fCentredAt; // a dialog that stays where it was put keeps no place
    bool fCentred = false;

    TPreviewPane *fSourcePane, *fResultPane;
    TStatusPanel *fSourceCaption, *fResultCaption;
    QLabel* fZoomLabel = nullptr;
    QListWidget* fPageList = nullptr;
    QStackedWidget* fPageStack = nullptr;
    QDialogButtonBox* fButtons = nullptr;
    std::map<TPreviewEffect, TEffectPage*> fPages; // made when they are first shown

    TPreviewRenderer fRenderer;
    std::map<const TIEBitmap*, std::shared_ptr<TShownPicture>> fSources;
    std::optional<bool> fSpectrumIsGray; // while it is shown in place of the source
    TBackgroundWork fSpectrumWork;
};
