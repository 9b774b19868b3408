#include "controls/dialogs/previews/PreviewRenderer.h"

#include "controls/widgets/PreviewWork.h"
#include "imaging/processing/effects/ApplyEffect.h"
#include "platform/Stopped.h"

namespace {

constexpr int Pause = 150; // milliseconds without a change, after which the result is made
constexpr int QuickResult = 250; // milliseconds; without drafts such results are shown while a slider moves
constexpr double MostPixelsUnasked = 200e6;

struct TShownDraft
{
    QImage Image;
    QRect Place;
    QSize ResultSize;
};

} // namespace

struct TPreviewRenderer::TOutcome
{
    std::shared_ptr<TIEBitmap> Result;
    std::shared_ptr<TShownPicture> Picture; // none: stopped or failed
    QString Failure;
};

TPreviewRenderer::TPreviewRenderer(
    std::shared_ptr<const TIEEffectSubject> subject, const TPreviewPane& sourcePane, TPreviewPane& pane)
    : fSubject(std::move(subject))
    , fSourcePane(sourcePane)
    , fPane(pane)
{
    fPause.setSingleShot(true);
    connect(&fPause, &QTimer::timeout, this, &TPreviewRenderer::StartResult);
    fPatience.setSingleShot(true);
    connect(&fPatience, &QTimer::timeout, this, [this] { fPane.SetProgress(0); });
    fDraftWork.Patience = fResultWork.Patience = 50;
    fResultWork.OnProgress = [this](int percent, const QString&) {
        if (fState == Working && !fPatience.isActive())
            fPane.SetProgress(percent);
    };
}

void TPreviewRenderer::SetSubject(std::shared_ptr<const TIEEffectSubject> subject)
{
    fSubject = std::move(subject);
    fNewSubject = true;
    fShownSerial = fSerial + 1; // what is still being made is of the old one
}

void TPreviewRenderer::Show(const TIEImageEffect& effect)
{
    if (!std::exchange(fNewSubject, false) && effect.AsString() == fEffect.AsString()
        && effect.FFT_Selection == fEffect.FFT_Selection)
        return;
    const bool otherKind = effect.Operation != fEffect.Operation;
    if (fResultWork.Running() && (otherKind || fHasDrafts || fResultTime.hasExpired(QuickResult)))
        fResultWork.Stop();
    fEffect = effect;
    ++fSerial;
    fResult.reset();
    fHurry = false;
    fPause.stop();
    SetState(Working);
    StartDraft();
}

void TPreviewRenderer::PlaceChanged()
{
    if (fState == Working && fSerial > 0)
        StartDraft();
}

void TPreviewRenderer::Hurry()
{
    fHurry = true;
    if (fState == TooLarge)
        SetState(Working);
    StartResult();
}

void TPreviewRenderer::SetState(TState state)
{
    fState = state;
    fPane.SetProgress(-1);
    if (state == Working)
        fPatience.start(Pause + QuickResult);
    else
        fPatience.stop();
    Q_EMIT StateChange();
}

void TPreviewRenderer::StartDraft()
{
    fDraftAgain = fDraftWork.Running();
    if (fDraftAgain)
        return;
    const auto draft = [drafter = fDrafter, subject = fSubject, effect = fEffect, visible = fSourcePane.VisibleRect(),
                           geometry = fSourcePane.Geometry()](TWorker&) -> TShownDraft {
        try {
            if (const auto made = drafter->Draft(*subject, effect, visible, geometry.Scale(), geometry.ViewSize()))
                return { made->Picture.ToQImage().copy(), made->Place, made->ResultSize };
        } catch (const std::exception&) { // the result will say why
        }
        return {};
    };
    fDraftWork.Start(draft, [this, serial = fSerial](TShownDraft shown) {
        if (fState != Working)
            return;
        fHasDrafts = !shown.Image.isNull();
        if (fHasDrafts && serial >= fShownSerial) {
            fShownSerial = serial;
            fPane.SetDraft(std::move(shown.Image), shown.Place, shown.ResultSize);
            Q_EMIT DraftShown();
        }
        fPause.start(fHasDrafts ? Pause : 0);
        if (fDraftAgain)
            StartDraft();
    });
}

void TPreviewRenderer::StartResult()
{
    if (fState != Working || fResultWork.Running()) // its end comes back here
        return;
    const auto source = fSubject->SourceFor(fEffect);
    const QSize size =
        fEffect.Operation == peResize ? IEResizedSize(fEffect, { source->Width(), source->Height() }) : QSize();
    if (double(size.width()) * size.height() > MostPixelsUnasked && !fHurry) {
        fPane.SetMessage(
            QStringLiteral("%1 × %2 pixels are too many for a preview.").arg(size.width()).arg(size.height()));
        return SetState(TooLarge);
    }
    const auto work = [subject = fSubject, source, effect = fEffect, scale = fPane.Geometry().Scale()](
                          TWorker& worker) {
        TOutcome outcome;
        const TIEWorkListener listener(ProgressOf(worker));
        try {
            outcome.Result = subject->Result(effect, ProgressOf(worker));
            outcome.Picture = std::make_shared<TShownPicture>(outcome.Result ? outcome.Result : source, scale);
        } catch (const TStopped&) {
        } catch (...) {
            outcome.Failure = ReasonOf(std::current_exception());
        }
        return outcome;
    };
    fResultTime.start();
    fResultWork.Start(work, [this, serial = fSerial](const TOutcome& outcome) { TakeResult(serial, outcome); });
}

void TPreviewRenderer::TakeResult(int serial, const TOutcome& outcome)
{
    if (outcome.Picture && serial >= fShownSerial) {
        fShownSerial = serial;
        fPane.SetPicture(outcome.Picture);
    }
    if (serial != fSerial) {
        if (fHurry || !(fPause.isActive() || fDraftWork.Running()))
            StartResult();
    } else if (outcome.Picture) {
        fResult = outcome.Result;
        SetState(Ready);
    } else {
        fPane.SetMessage(outcome.Failure);
        SetState(Failed);
    }
}
