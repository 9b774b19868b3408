// The engine's way to the previews dialog, and to effects by their descriptions.
#include "imaging/processing/effects/Previews.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/drawing/Styles.h"
#include "imaging/processing/effects/ApplyEffect.h"
#include "imaging/processing/effects/EffectKind.h"
#include "imaging/processing/effects/EffectsChain.h"
#include "imaging/processing/engine/ProcView.h"

#include <QCursor>
#include <QGuiApplication>
#include <QScopeGuard>

namespace {

constexpr std::array DialogGeometry = { &TIEImageEffect::DialogLeft, &TIEImageEffect::DialogTop,
    &TIEImageEffect::DialogWidth, &TIEImageEffect::DialogHeight };

void CopyDialogGeometry(const TIEImageEffect& from, TIEImageEffect& to)
{
    for (const auto side : DialogGeometry)
        to.*side = from.*side;
}

TPreviewEffects EffectsForOneChannel(TPreviewEffects effects)
{
    effects = effects.Without(IEEffectsWhere([](const TIEEffectKind& kind) { return kind.NeedsAllChannels; }));
    if (effects.IsEmpty())
        throw EIEException("No supported tabs to display");
    return effects;
}

} // namespace

std::function<bool(TIEPreviewsRun&)>& IEPreviewsDialog()
{
    static std::function<bool(TIEPreviewsRun&)> show;
    return show;
}

struct TZidarUdProc::TPreviews
{
    TIEImageEffect Params;
    TFont Font = {};
    QStringList Log = {};
};

TZidarUdProc::TPreviews& TZidarUdProc::Previews()
{
    if (!fPreviews)
        fPreviews = std::make_shared<TPreviews>(InitialEffect());
    return *fPreviews;
}

TIEImageEffect TZidarUdProc::InitialEffect() const
{
    TIEImageEffect effect;
    effect.Rotate_BackgroundColor = Background();
    return effect;
}

TFont& TZidarUdProc::PreviewFont()
{
    return Previews().Font;
}

TIEImageEffect& TZidarUdProc::IPDialogParams()
{
    return Previews().Params;
}

const QStringList& TZidarUdProc::PreviewsLog()
{
    return Previews().Log;
}

bool TZidarUdProc::DoPreviews(
    TPreviewEffects effects, bool isResizeable, int formWidth, int formHeight, int formLeft, int formTop)
{
    return ShowPreviewsDialog(
        effects, isResizeable, IPDialogParams(), true, { formLeft, formTop }, { formWidth, formHeight });
}

bool TZidarUdProc::DoPreviews(TPreviewEffects effects, TIEImageEffect& dest)
{
    for (const auto side : DialogGeometry)
        if (dest.*side == -1)
            dest.*side = IPDialogParams().*side;
    const bool confirmed = ShowPreviewsDialog(effects, true, dest, false, { -1, -1 }, {});
    CopyDialogGeometry(dest, IPDialogParams());
    return confirmed;
}

bool TZidarUdProc::ShowPreviewsDialog(TPreviewEffects effects, bool isResizeable, TIEImageEffect& effect,
    bool applyResult, QPoint formPlace, QSize formSize)
{
    if (!PrepareBitmap({}, true) || fIEBitmap->IsEmpty()) {
        FinishWork();
        return false;
    }
    if (!IEPreviewsDialog())
        throw EIEException("This program has no previews dialog");
    if (effects.IsEmpty())
        effects = peAll;
    if (WorksOnChannel())
        effects = EffectsForOneChannel(effects);
    TIEProcArea area;
    SelectArea(area, false, false);
    TIEPreviewsRun run = { *this, effects, std::make_shared<TIEEffectSubject>(*fIEBitmap, SelectedRect(), area.Mask),
        isResizeable, applyResult, formPlace, formSize, effect, PreviewsParams };
    const std::weak_ptr<const TIEEffectSubject> untouched = run.Subject;

    SetProgressTask(ietProcessing);
    const bool confirmed = IEPreviewsDialog()(run);
    CopyDialogGeometry(run.Effect, effect);
    if (confirmed) {
        effect.Assign(run.Effect);
        effect.Enabled = true;
        PreviewsParams = run.Options;
        Previews().Log = run.Log;
    }
    const bool hasEarlierEffects = run.Subject != untouched.lock();
    if (!confirmed || !applyResult || !(run.Result || hasEarlierEffects)) {
        FinishWork();
        return confirmed;
    }
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    const auto hourglass = qScopeGuard(&QGuiApplication::restoreOverrideCursor);
    const TIEPixelFormats formats = WorksOnChannel() ? TIEPixelFormats() : ie24RGB;
    return ChangeImage(run.UndoCaption, { ieopUnknown, iehpInStep, iepMove }, formats, [&] {
        PrepareBitmap(formats, true); // where it may not be converted, the result is
        if (hasEarlierEffects)
            run.Subject->PutInto(*fIEBitmap);
        if (run.Result)
            run.Subject->PutResult(effect, *run.Result, *fIEBitmap);
        if (fZidarUdView && run.ChangesProportions)
            fZidarUdView->ProcProportionsChanged();
        TellPictureMoved(run.PictureMove);
        return true;
    });
}

QString TZidarUdProc::ApplyEffects(TIEBitmap* dest, const std::function<QString(TIEBitmap&)>& apply)
{
    PrepareView();
    TIEBitmap& bitmap = dest ? *dest : *fIEBitmap;
    QString log, caption = QStringLiteral("Image Effects"); // the entry is made after the change, with what it is then
    ChangeImage(caption, { &bitmap == fIEBitmap ? ieopUnknown : ieopNoUndo, iehpInStep, iepMove }, {}, [&] {
        SetProgressTask(ietProcessing);
        log = apply(bitmap);
        if (!log.isEmpty())
            caption = log;
        return true;
    });
    return log;
}

QString TZidarUdProc::ApplyPreviews(TIEBitmap* dest, const TIEImageEffect* sourceParams)
{
    const TIEImageEffect& effect = sourceParams ? *sourceParams : IPDialogParams();
    return ApplyEffects(dest, [&](TIEBitmap& bitmap) {
        return IEApplyEffect(bitmap, effect, OnProgress) ? effect.Description(true) : QString();
    });
}

QString TZidarUdProc::ApplyPreviews(TIEBitmap* dest, const TIEImageEffectsList* sourceList, int minIndex, int maxIndex)
{
    if (!sourceList)
        throw EIEException("Invalid Source");
    const int count = sourceList->Count(), last = maxIndex < 0 || maxIndex >= count ? count - 1 : maxIndex;
    return ApplyEffects(dest, [&](TIEBitmap& bitmap) {
        QStringList log;
        for (int i = std::max(minIndex, 0); i <= last; ++i) {
            if (OnProgress)
                OnProgress((i * 100 + count / 2) / count);
            if (const TIEImageEffect& effect = sourceList->Item(i); effect.Enabled && IEApplyEffect(bitmap, effect))
                log += effect.Description(true);
        }
        return log.join(", ");
    });
}

QString TZidarUdProc::ApplyPreviews(TIEProcView& dest, const TIEImageEffect* sourceParams)
{
    dest.PrepareProcBitmap();
    const QString log = ApplyPreviews(&dest.ProcBitmap(), sourceParams);
    if (&dest != fZidarUdView)
        TZidarUdProc(&dest).Update();
    return log;
}

QString TZidarUdProc::ApplyPreviews(
    TIEProcView& dest, const TIEImageEffectsList* sourceList, int minIndex, int maxIndex)
{
    dest.PrepareProcBitmap();
    const QString log = ApplyPreviews(&dest.ProcBitmap(), sourceList, minIndex, maxIndex);
    if (&dest != fZidarUdView)
        TZidarUdProc(&dest).Update();
    return log;
}
