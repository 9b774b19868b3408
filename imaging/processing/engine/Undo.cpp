// Saving and restoring the states of an image.
#include "imaging/processing/engine/Proc.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/processing/engine/ProcView.h"
#include "platform/Streams.h"

#include <QScopedValueRollback>

void TZidarUdProc::SetUndoCaption(int position, const QString& caption)
{
    fUndoList.SetCaption(fUndoList.Count() - 1 - position, caption);
}

namespace {

int ImageIndexOf(const TIEUndoStoreInfo& info)
{
    return info.MViewIndex < 0 ? info.LayerIndex : info.MViewIndex;
}

// In memory where there is room, which is several times as fast; the list moves it to its file afterwards.
std::unique_ptr<TIEBitmap> CopyForUndo(const TIEBitmap& image, TIELocation location)
{
    auto copy = std::make_unique<TIEBitmap>();
    try {
        copy->SetLocation(location);
        copy->AssignEx(image);
    } catch (const EIEException&) {
        copy->SetMinFileSize(0);
        copy->AssignEx(image);
    }
    copy->TakeMeaningOf(image);
    return copy;
}

// Without memory for another size or format, the saved image itself takes the place of the present one.
void PutBack(TIEBitmap& saved, TIEBitmap& target)
{
    try {
        if (!saved.IsEmpty())
            target.AssignEx(saved);
        target.TakeMeaningOf(saved);
    } catch (const EIEException&) {
        target.FreeImage();
        target.SwitchTo(saved);
    }
}

// Pixels in a file are slow to write to. Those of large images always are; without the memory all others serve too.
void TakeOutOfFile(TIEBitmap& bitmap)
{
    if (bitmap.Location() != ieFile || int64_t(bitmap.RowLen()) * bitmap.Height() >= bitmap.MinFileSize())
        return;
    try {
        TIEBitmap copy = bitmap;
        bitmap.SwitchTo(copy);
    } catch (const EIEException&) { }
}

bool HasSteps(const TIEUndoStore& store, int first)
{
    for (int i = first; i < store.Count(); ++i)
        if (store.UndoObject(i).Step)
            return true;
    return false;
}

// States of different things can't stand in for each other.
bool IsMixed(const TIEUndoStore& store, int first)
{
    const auto subject = [&](int i) {
        const TIEUndoStoreInfo& info = store.Info(i);
        return std::tuple(info.Source, info.LayerId, info.MViewIndex);
    };
    for (int i = first + 1; i < store.Count(); ++i)
        if (subject(i) != subject(first))
            return true;
    return false;
}

std::unique_ptr<QIODevice> MakeStateStream(bool inFile)
{
    if (inFile)
        if (auto file = std::make_unique<TIETemporaryFileStream>(IEGlobalSettings().TemporaryFolder); file->isOpen())
            return file;
    return std::make_unique<TIEMemoryStream>();
}

} // namespace

TIEUndoStoreInfo TZidarUdProc::GetUndoInfo(int position, int* undoIndex) const
{
    const TIEUndoStoreInfo& info = InfoAt(fUndoList, position);
    if (undoIndex)
        *undoIndex = ImageIndexOf(info);
    return info;
}

TIEUndoStoreInfo TZidarUdProc::GetRedoInfo(int position, int* redoIndex) const
{
    const TIEUndoStoreInfo& info = InfoAt(fRedoList, position);
    if (redoIndex)
        *redoIndex = ImageIndexOf(info);
    return info;
}

void TZidarUdProc::SetUndoLocation(TIELocation location)
{
    if (location == fUndoLocation)
        return;
    ClearUndo();
    fUndoLocation = location;
}

void TZidarUdProc::ClearUndoOfLayer(int layerIndex)
{
    for (TIEUndoStore* store : { &fUndoList, &fRedoList })
        for (int i = store->Count() - 1; i >= 0; --i)
            if (store->Info(i).Source == ieuImage && store->Info(i).LayerIndex == layerIndex)
                store->ClearAt(i);
}

TIEUndoObject TZidarUdProc::MakeUndoObject(TIEUndoSource source, const TIEBitmap* undoBitmap)
{
    TIEUndoObject object;
    if (source == ieuImage) {
        const TIEBitmap& image = undoBitmap ? *undoBitmap : AllChannels();
        if (!PrepareBitmap({}, false) || image.IsEmpty())
            return object;
        object.Bitmap = CopyForUndo(image, fUndoLocation);
    } else if (fZidarUdView) {
        object.Stream = MakeStateStream(fUndoLocation == ieFile && source >= ieuFullLayer);
        if (!fZidarUdView->ProcSaveState(source, *object.Stream))
            object.Stream.reset();
    }
    return object;
}

bool TZidarUdProc::StoreUndoEntry(
    TIEUndoStore& list, const QString& caption, const TIEBitmap* undoBitmap, int operation, TIEUndoSource source)
{
    if (UndoLimit <= 0)
        return false;
    TIEUndoObject object = MakeUndoObject(source, undoBitmap);
    if (object.IsEmpty())
        return false;
    AddUndoEntry(list, std::move(object), caption, operation, source);
    return true;
}

void TZidarUdProc::AddUndoEntry(
    TIEUndoStore& list, TIEUndoObject object, const QString& caption, int operation, TIEUndoSource source)
{
    while (list.Count() >= std::max(UndoLimit, 1))
        list.ClearAt(0);
    list.Add(std::move(object), source, operation, MViewIndex);
    TIEUndoStoreInfo info = list.Info(list.Count() - 1);
    info.Caption = caption;
    if (source == ieuImage && fZidarUdView) {
        info.LayerIndex = fZidarUdView->LayersCurrent();
        info.LayerId = fZidarUdView->LayerId(info.LayerIndex);
    }
    list.SetInfo(list.Count() - 1, info);
    if (fUndoLocation == ieFile)
        list.MoveNewestToFile();
}

void TZidarUdProc::SaveUndo(TIEUndoSource source, bool clearRedo)
{
    SaveUndo({}, source, clearRedo, 0);
}

void TZidarUdProc::SaveUndo(
    const QString& caption, TIEUndoSource source, bool clearRedo, int operation, const TIEBitmap* undoBitmap)
{
    if (!StoreUndoEntry(fUndoList, caption, undoBitmap, operation, source))
        return;
    if (clearRedo)
        ClearAllRedo();
    if (OnSaveUndo)
        OnSaveUndo(source);
}

void TZidarUdProc::SaveUndoStep(
    const QString& caption, TIEUndoSource source, int operation, std::unique_ptr<TIEUndoStep> step)
{
    fPictureMove = {};
    AddChange({ {}, {}, std::move(step) }, caption, operation, source);
}

void TZidarUdProc::ChangeAtOnce(
    const QString& caption, int operation, std::unique_ptr<TIEUndoStep> before, const std::function<void()>& change)
{
    TIEUndoObject object { {}, Selected() ? MakeUndoObject(ieuSelection, nullptr).Stream : nullptr, std::move(before) };
    fPictureMove = {};
    try {
        const QScopedValueRollback once(AutoUndo, false);
        change();
    } catch (...) {
        object.Step->Exchange();
        if (object.Stream) {
            object.Stream->seek(0);
            fZidarUdView->ProcRestoreState(ieuSelection, *object.Stream);
        }
        throw;
    }
    if (Selected())
        object.Stream.reset(); // it needn't come back
    AddChange(std::move(object), caption, operation, ieuObjectsAndLayers);
}

// Of the operation that ran last.
void TZidarUdProc::AddChange(TIEUndoObject before, const QString& caption, int operation, TIEUndoSource source)
{
    if (UndoLimit <= 0)
        return;
    AddUndoEntry(fUndoList, std::move(before), caption, operation, source);
    TIEUndoStoreInfo info = fUndoList.Info(fUndoList.Count() - 1);
    info.PictureMove = fPictureMove.value_or(QTransform());
    fUndoList.SetInfo(fUndoList.Count() - 1, info);
    ClearAllRedo();
    if (OnSaveUndo)
        OnSaveUndo(source);
}

void TZidarUdProc::SaveUndoCaptioned(const QString& caption, TIEUndoSource source)
{
    SaveUndo(caption, source, false, 0);
}

void TZidarUdProc::SaveRedoCaptioned(const QString& caption, TIEUndoSource source)
{
    StoreUndoEntry(fRedoList, caption, nullptr, 0, source);
}

void TZidarUdProc::UndoAt(int position, bool autoUndoRedo)
{
    ApplyUndoRedo(true, position, autoUndoRedo);
}

void TZidarUdProc::RedoAt(int position, bool autoUndoRedo)
{
    ApplyUndoRedo(false, position, autoUndoRedo);
}

// Once exchanged, the newest step is its own counterpart.
void TZidarUdProc::TransferStep(bool isUndo, TIEUndoStore& from, TIEUndoStore& to)
{
    const int newest = from.Count() - 1;
    const TIEUndoStoreInfo info = from.Info(newest);
    AddUndoEntry(to, from.TakeObject(newest), {}, 0, info.Source);
    to.SetInfo(to.Count() - 1, info);
    from.ClearAt(newest);
    if (!isUndo && OnSaveUndo)
        OnSaveUndo(info.Source);
}

// The other list receives, newest last, the states after each operation that is undone (or redone): the present state,
// and then the saved states that the step passes over.
void TZidarUdProc::TransferStates(bool isUndo, TIEUndoStore& from, TIEUndoStore& to, int target)
{
    const int newest = from.Count() - 1;
    for (int i = newest; i >= target; --i) {
        const TIEUndoStoreInfo& info = from.Info(i);
        bool stored = true;
        if (i == newest) {
            // The entry's own layer, which need not be the current one any more.
            const TIEBitmap* const ofLayer = fZidarUdView ? fZidarUdView->LayerBitmap(info.LayerId) : nullptr;
            stored = StoreUndoEntry(to, {}, ofLayer, 0, info.Source);
            if (stored && !isUndo && OnSaveUndo)
                OnSaveUndo(info.Source);
        } else {
            to.Add(from.TakeObject(i + 1), from.Info(i + 1).Source, 0, 0);
        }
        if (stored)
            to.SetInfo(to.Count() - 1, info);
    }
}

// Of an entry that holds an image. nullptr: the layer was removed meanwhile.
TIEBitmap* TZidarUdProc::ImageOf(const TIEUndoStoreInfo& info) const
{
    return fZidarUdView && info.LayerIndex >= 0 ? fZidarUdView->LayerBitmap(info.LayerId) : fIEBitmap;
}

// Whether the present state can take the newest entry's place, so that nothing is copied.
bool TZidarUdProc::CanExchange(const TIEUndoObject& object, const TIEUndoStoreInfo& info) const
{
    if (object.Step)
        return true;
    const TIEBitmap* const present = info.Source == ieuImage && object.Bitmap && !OnUndoRedo ? ImageOf(info) : nullptr;
    return present && !present->IsEmpty() && present->Location() != ieTBitmap;
}

void TZidarUdProc::Restore(const TIEUndoObject& object, const TIEUndoStoreInfo& info, bool exchange)
{
    if (object.Step) {
        for (TIEBitmap* bitmap : object.Step->Bitmaps())
            TakeOutOfFile(*bitmap);
        object.Step->Exchange();
    } else if (info.Source == ieuImage && object.Bitmap) {
        TIEBitmap* const target = ImageOf(info);
        if (!target)
            return;
        if (exchange) {
            TakeOutOfFile(*object.Bitmap);
            std::swap(*target, *object.Bitmap);
        } else {
            PutBack(*object.Bitmap, *target);
        }
        const TIEPictureChange change = target->Change; // of the picture that came back
        PrepareView();
        Update();
        target->Change = change;
    } else if (object.Stream && fZidarUdView) {
        object.Stream->seek(0);
        fZidarUdView->ProcRestoreState(info.Source, *object.Stream);
    }
}

void TZidarUdProc::ApplyUndoRedo(bool isUndo, int position, bool autoUndoRedo)
{
    const TIEUndoStore& from = isUndo ? fUndoList : fRedoList;
    const int target = from.Count() - 1 - position;
    if (!PrepareBitmap({}, false) || position < 0 || target < 0)
        return;
    if (HasSteps(from, target) || IsMixed(from, target))
        for (int i = 0; i < position; ++i) // none of them can be passed over
            RestoreEntry(isUndo, autoUndoRedo ? 0 : i, autoUndoRedo);
    RestoreEntry(isUndo, from.Count() - 1 - target, autoUndoRedo);
}

void TZidarUdProc::RestoreEntry(bool isUndo, int position, bool autoUndoRedo)
{
    TIEUndoStore& from = isUndo ? fUndoList : fRedoList;
    TIEUndoStore& to = isUndo ? fRedoList : fUndoList;
    const int target = from.Count() - 1 - position;
    const bool isStep = from.UndoObject(target).Step != nullptr;
    const bool isExchanged = autoUndoRedo && position == 0 && CanExchange(from.UndoObject(target), from.Info(target));
    if (autoUndoRedo && !isExchanged)
        TransferStates(isUndo, from, to, target);

    const auto finish = [&] {
        if (isExchanged)
            TransferStep(isUndo, from, to);
        while (autoUndoRedo && from.Count() > target)
            from.ClearAt(from.Count() - 1);
        if (fZidarUdView)
            fZidarUdView->ImageChange();
    };
    try {
        const TIEUndoStoreInfo info = from.Info(target);
        TIEUndoObject copy; // for a list that stays as it is
        if (isStep && !autoUndoRedo)
            copy.Step = from.UndoObject(target).Step->Clone();
        const TIEUndoObject& object = copy.Step ? copy : from.UndoObject(target);
        if (!OnUndoRedo || !OnUndoRedo(isUndo, info.Source, object, info.MViewIndex)) {
            if (fZidarUdView && position == 0 && !info.PictureMove.isIdentity() && ImageOf(info) == fIEBitmap)
                fZidarUdView->ProcKeepInSight(isUndo ? info.PictureMove.inverted() : info.PictureMove);
            Restore(object, info, isExchanged);
        }
    } catch (...) {
        if (!isStep)
            finish();
        throw;
    }
    finish();
    // The selection that an image was saved with comes back with it, and goes again.
    if (QIODevice* const selection = isExchanged ? to.UndoObject(to.Count() - 1).Stream.get() : nullptr) {
        selection->seek(0);
        if (isUndo)
            fZidarUdView->ProcRestoreState(ieuSelection, *selection);
        else
            fZidarUdView->Deselect();
    }
}

void TZidarUdProc::UndoRect(int x1, int y1, int x2, int y2)
{
    const TIEBitmap* saved = fUndoList.UndoObject(fUndoList.Count() - 1).Bitmap.get();
    if (!saved || !PrepareBitmap({}, false))
        return;
    const QRect part = QRect(QPoint(std::min(x1, x2), std::min(y1, y2)), QPoint(std::max(x1, x2), std::max(y1, y2)));
    saved->CopyRectTo(AllChannels(), part.x(), part.y(), part.x(), part.y(), part.width(), part.height());
    PrepareView();
    Update();
}
