#include "imaging/processing/effects/EffectsChain.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/processing/effects/EffectRecords.h"
#include "imaging/processing/engine/Proc.h"
#include "platform/Streams.h"

#include <QScopeGuard>
#include <QScopedValueRollback>

namespace {

constexpr char ChainTag[] = "IECHAIN";
constexpr int32_t ChainVersion = 13600, FirstChainVersion = 11000, MostItems = 100000;

} // namespace

TIEImageEffectsList& TIEBitmap::EffectsChain()
{
    if (!fEffectsChain)
        fEffectsChain = std::make_shared<TIEImageEffectsList>(this);
    return static_cast<TIEImageEffectsList&>(*fEffectsChain);
}

void TIEBitmap::SetEffectsChain_Enabled(bool enabled)
{
    EffectsChain().SetEnabled(enabled);
}

TIEImageEffectsList::TIEImageEffectsList(TIEBitmap* owner)
    : fOwner(owner)
    , fEnabled(!owner)
{ }

// ---- The items

void TIEImageEffectsList::CheckIndex(int index) const
{
    if (index < 0 || index >= Count())
        throw EIEException("Index out of bounds (" + std::to_string(index) + ")");
}

const TIEImageEffect& TIEImageEffectsList::Item(int index) const
{
    CheckIndex(index);
    return *fItems[size_t(index)];
}

TIEImageEffect& TIEImageEffectsList::Item(int index)
{
    CheckIndex(index);
    fCurrentItemIndex = index;
    return *fItems[size_t(index)];
}

TIEImageEffect& TIEImageEffectsList::CurrentItem()
{
    fCurrentItemIndex = std::min(fCurrentItemIndex, Count() - 1);
    if (fCurrentItemIndex < 0)
        throw EIEException("Current Item is invalid");
    return Item(fCurrentItemIndex);
}

int TIEImageEffectsList::EffectToIndex(TPreviewEffect operation, const QString& checkProperty, const QString& value)
{
    for (int i = 0; i < Count(); ++i)
        if (Item(i).Operation == operation
            && (checkProperty.isEmpty() || Item(i).MatchesProperty(checkProperty, value)))
            return i;
    return -1;
}

int TIEImageEffectsList::EffectToIndex(TPreviewEffect operation, const QString& checkProperty, int value)
{
    return EffectToIndex(operation, checkProperty, QString::number(value));
}

QString TIEImageEffectsList::Description(const QString& delimiter)
{
    QStringList texts;
    for (int i = 0; i < Count(); ++i)
        if (Item(i).Enabled)
            texts += Item(i).Description(false);
    return texts.join(delimiter.isEmpty() ? ", " : delimiter);
}

// ---- Changing the list

int TIEImageEffectsList::Insert(int index, const TIEImageEffect& effect)
{
    if (index >= 0 && index != Count()) {
        CheckIndex(index);
        fChanged = true;
    }
    fCurrentItemIndex = index < 0 ? Count() : index;
    fItems.insert(fItems.begin() + fCurrentItemIndex, std::make_unique<TIEImageEffect>(effect));
    return fCurrentItemIndex;
}

int TIEImageEffectsList::Insert(int index, const QString& effectAsStr)
{
    TIEImageEffect effect;
    effect.SetAsString(effectAsStr);
    if (!effect.ValidEffect())
        throw EIEException("Invalid Effect Value");
    return Insert(index, effect);
}

int TIEImageEffectsList::Insert(int index, TPreviewEffects choice)
{
    if (!fOwner)
        throw EIEException("Bitmap is invalid");
    Update();
    const std::unique_ptr<TZidarUdProc> scratch = ScratchEngine(*fOwner);
    TZidarUdProc* ofView = ViewEngine();
    TIEImageEffect effect;
    if (!(ofView && &ofView->IEBitmap() == fOwner ? *ofView : *scratch).DoPreviews(choice, effect))
        return -1;
    index = Insert(index, effect);
    NotifyOwner();
    return index;
}

bool TIEImageEffectsList::Edit(int index)
{
    TIEImageEffect& effect = Item(index);
    if (!fOwner)
        throw EIEException("Bitmap is invalid");
    TIEBitmap before = fOriginalBitmap ? *fOriginalBitmap : *fOwner;
    const std::unique_ptr<TZidarUdProc> engine = ScratchEngine(before);
    if (index > 0)
        engine->ApplyPreviews(&before, this, 0, index - 1);
    engine->IPDialogParams().Assign(effect);
    if (!engine->DoPreviews(effect.Operation, effect))
        return false;
    NotifyOwner();
    return true;
}

void TIEImageEffectsList::Delete(int index)
{
    CheckIndex(index);
    fItems.erase(fItems.begin() + index);
    fChanged = true;
    NotifyOwner();
}

void TIEImageEffectsList::Clear()
{
    if (fOriginalBitmap && (Count() > 0 || !fCurrentState.empty()))
        fOwner->AssignEx(*fOriginalBitmap);
    Forget();
    fChanged = true;
    NotifyOwner();
}

void TIEImageEffectsList::Forget()
{
    fItems.clear();
    fCurrentState.clear();
    fChanged = fFailed = false;
}

// ---- Stored forms: tag, version, count, the items' own records, end marker

void TIEImageEffectsList::SaveToStream(QIODevice& stream) const
{
    TIEEffectsWriter out(stream);
    out.Text(ChainTag);
    out.Number(ChainVersion);
    out.Number(int32_t(Count()));
    for (const auto& item : fItems)
        item->SaveToStream(stream);
    out.Number(IEEffectsEndMarker);
}

void TIEImageEffectsList::LoadFromStream(QIODevice& stream, bool append)
{
    TIEEffectsReader in(stream);
    in.ExpectTag(ChainTag, "Invalid TIEImageEffectsList stream");
    const int version = in.Number(), count = in.Number();
    if (version < FirstChainVersion || count < 0 || count > MostItems)
        IERaiseCorruptEffects();
    std::vector<std::unique_ptr<TIEImageEffect>> loaded;
    for (int i = 0; i < count && in.Left() > 4; ++i) {
        try {
            auto item = std::make_unique<TIEImageEffect>();
            item->LoadFromStream(stream);
            loaded.push_back(std::move(item));
        } catch (const EIEException&) { // the end marker tells whether the others can be trusted
        }
    }
    in.ExpectEnd();

    if (!append)
        Clear();
    std::ranges::move(loaded, std::back_inserter(fItems));
    fChanged = true;
    NotifyOwner();
}

void TIEImageEffectsList::SaveToFile(const QString& fileName) const
{
    IEWriteEffectsFile(fileName, [this](QIODevice& stream) { SaveToStream(stream); });
}

void TIEImageEffectsList::LoadFromFile(const QString& fileName, bool append)
{
    IEReadEffectsFile(fileName, [&](QIODevice& stream) { LoadFromStream(stream, append); });
}

void TIEImageEffectsList::Assign(const TIEImageEffectsList& source, bool append)
{
    TIEMemoryStream stream;
    source.SaveToStream(stream);
    stream.seek(0);
    LoadFromStream(stream, append);
}

// ---- On the bitmap

void TIEImageEffectsList::SetEnabled(bool enabled)
{
    if (enabled == fEnabled)
        return;
    if (enabled) {
        StartFromOwner();
        fEnabled = true;
        NotifyOwner();
    } else {
        Clear();
        fEnabled = false;
        fOriginalBitmap.reset(); // it wouldn't follow later edits
    }
}

void TIEImageEffectsList::StartFromOwner()
{
    fOriginalBitmap.reset();
    if (fOwner)
        fOriginalBitmap = std::make_unique<TIEBitmap>(*fOwner);
}

TIEImageEffectsList::TChange TIEImageEffectsList::DetectChange(const std::vector<uint32_t>& state) const
{
    if (fChanged)
        return AllChanged;
    if (state == fCurrentState)
        return Unchanged;
    const bool appended = !fFailed && !fCurrentState.empty() && state.size() == fCurrentState.size() + 1
        && std::equal(fCurrentState.begin(), fCurrentState.end(), state.begin());
    return appended ? LastAppended : AllChanged;
}

bool TIEImageEffectsList::Update(bool fullUpdate)
{
    if (fIgnoreChange)
        return false;
    fChanged |= fullUpdate;
    std::vector<uint32_t> state;
    for (const auto& item : fItems)
        state.push_back(item->AsHash());
    const TChange change = DetectChange(state);
    if (!fOriginalBitmap || !fEnabled || change == Unchanged)
        return false;
    const QScopedValueRollback ignoring(fIgnoreChange, true);
    fChanged = false;
    fCurrentState = std::move(state);
    fFailed = true; // until all has succeeded
    if (change == AllChanged)
        fOwner->AssignEx(*fOriginalBitmap);
    if (Count() > 0)
        ScratchEngine(*fOwner)->ApplyPreviews(fOwner, this, change == AllChanged ? 0 : Count() - 1, -1);
    fFailed = false;
    NotifyOwner();
    return true;
}

void TIEImageEffectsList::Apply()
{
    if (!fOwner)
        throw EIEException("Cannot apply unless attached to a TIEBitmap");
    if (!fEnabled)
        throw EIEException("Effects Chain is not active");
    Update(fFailed);
    if (TZidarUdProc* engine = ViewEngine(); engine && engine->AutoUndo && fOriginalBitmap)
        engine->SaveUndo("Apply Effects", ieuImage, true, ieopApplyEffects, fOriginalBitmap.get());
    ResetChain(false);
    NotifyOwner();
}

void TIEImageEffectsList::Apply(const QString& effectAsStr)
{
    const auto restore = qScopeGuard([this, enabled = fEnabled] { SetEnabled(enabled); });
    SetEnabled(true);
    Add(effectAsStr);
    Apply();
}

void TIEImageEffectsList::ResetChain(bool discard)
{
    if (!fEnabled || fIgnoreChange)
        return;
    Forget();
    fEnabled = !discard;
    if (discard)
        fOriginalBitmap.reset();
    else
        StartFromOwner();
}

void TIEImageEffectsList::NotifyOwner() const
{
    if (const auto view = fOwner ? fOwner->Owner.lock() : nullptr)
        view->Update();
}

TZidarUdProc* TIEImageEffectsList::ViewEngine() const
{
    const auto view = fOwner->Owner.lock();
    return view ? &view->Proc() : nullptr;
}

std::unique_ptr<TZidarUdProc> TIEImageEffectsList::ScratchEngine(TIEBitmap& bitmap) const
{
    auto engine = std::make_unique<TZidarUdProc>(bitmap);
    if (const TZidarUdProc* model = ViewEngine()) {
        engine->PreviewsParams = model->PreviewsParams;
        engine->OnProgress = model->OnProgress;
        engine->OnFinishWork = model->OnFinishWork;
    }
    return engine;
}
