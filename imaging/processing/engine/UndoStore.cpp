#include "imaging/processing/engine/UndoStore.h"

void TIEUndoStore::Add(TIEUndoObject object, TIEUndoSource source, int operation, int mviewIndex)
{
    TIEUndoStoreInfo info;
    info.Source = source;
    info.Operation = operation;
    info.MViewIndex = mviewIndex;
    fEntries.push_back({ std::move(object), info });
}

void TIEUndoStore::ClearAt(int index)
{
    AwaitMove();
    if (Has(index))
        fEntries.erase(fEntries.begin() + index);
}

void TIEUndoStore::ClearAll()
{
    AwaitMove();
    fEntries.clear();
}

void TIEUndoStore::MoveNewestToFile()
{
    constexpr size_t Large = size_t(4) << 20, StepInMemory = size_t(16) << 20;
    const TIEUndoObject& object = UndoObject(Count() - 1);
    std::vector<TIEBitmap*> images = object.Step ? object.Step->Bitmaps() : std::vector { object.Bitmap.get() };
    std::erase(images, nullptr);
    const auto move = [images] {
        for (TIEBitmap* image : images)
            for (TIEBitmap* plane : { image, image->AlphaChannelOpt() })
                if (plane) {
                    plane->SetMinFileSize(0);
                    plane->SetLocation(ieFile);
                    plane->SetMinFileSize(-1); // it may become a view's image again
                }
    };
    size_t size = 0;
    for (const TIEBitmap* image : images)
        size += image->RowLen() * size_t(image->Height());
    if (object.Step && size < StepInMemory)
        return;
    if (size < Large)
        move();
    else
        fMove = std::async(move);
}

void TIEUndoStore::AwaitMove() const
{
    if (fMove.valid())
        fMove.wait();
}

TIEUndoObject TIEUndoStore::TakeObject(int index)
{
    AwaitMove();
    return Has(index) ? std::move(fEntries[size_t(index)].Object) : TIEUndoObject();
}

const TIEUndoObject& TIEUndoStore::UndoObject(int index) const
{
    static const TIEUndoObject none;
    AwaitMove();
    return Has(index) ? fEntries[size_t(index)].Object : none;
}

const TIEUndoStoreInfo& TIEUndoStore::Info(int index) const
{
    static const TIEUndoStoreInfo none;
    return Has(index) ? fEntries[size_t(index)].Info : none;
}

void TIEUndoStore::SetInfo(int index, const TIEUndoStoreInfo& info)
{
    if (!Has(index))
        return;
    TIEUndoStoreInfo& own = fEntries[size_t(index)].Info;
    const TIEUndoSource source = own.Source;
    own = info;
    own.Source = source;
}

void TIEUndoStore::SetCaption(int index, const QString& caption)
{
    if (Has(index))
        fEntries[size_t(index)].Info.Caption = caption;
}
