// Keeps a pane showing an effect, and never makes the window wait: a draft follows each change at once, and when the
// changes pause the real result takes its place. That is the very picture which OK puts into the image.
#pragma once

#include "controls/dialogs/previews/PreviewPane.h"
#include "imaging/processing/effects/EffectDraft.h"
#include "platform/BackgroundWork.h"

#include <QElapsedTimer>
#include <QTimer>

class TPreviewRenderer : public QObject
{
    Q_OBJECT
public:
    // The source pane tells which part is in sight.
    TPreviewRenderer(
        std::shared_ptr<const TIEEffectSubject> subject, const TPreviewPane& sourcePane, TPreviewPane& pane);

    void SetSubject(std::shared_ptr<const TIEEffectSubject> subject); // counts from the next Show
    void Show(const TIEImageEffect& effect);
    void PlaceChanged();
    void Hurry(); // the result is needed, however large it is

    enum TState : uint8_t { Working, Ready, Failed, TooLarge };
    TState State() const { return fState; }
    std::shared_ptr<TIEBitmap> Result() const { return fResult; } // when ready; none where nothing was applied

Q_SIGNALS:
    void StateChange();
    void DraftShown();

private:
    struct TOutcome;

    void StartDraft();
    void StartResult();
    void TakeResult(int serial, const TOutcome& outcome);
    void SetState(TState state);

    std::shared_ptr<const TIEEffectSubject> fSubject;
    const TPreviewPane& fSourcePane;
    TPreviewPane& fPane;

    TIEImageEffect fEffect { peAll };
    bool fNewSubject = true;
    int fSerial = 0, fShownSerial = 0; // of the changes
    TState fState = Working;
    std::shared_ptr<TIEBitmap> fResult;
    bool fHurry = false;

    std::shared_ptr<TIEEffectDrafter> fDrafter = std::make_shared<TIEEffectDrafter>();
    bool fHasDrafts = false, fDraftAgain = false;
    QTimer fPause;
    QTimer fPatience; // until it runs out, no progress is shown
    QElapsedTimer fResultTime;
    TBackgroundWork fDraftWork, fResultWork;
};
