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
    if (Has(index))
        fEntries.erase(fEntries.begin() + index);
}

TIEUndoObject TIEUndoStore::TakeObject(int index)
{
    return Has(index) ? std::move(fEntries[size_t(index)].Object) : TIEUndoObject();
}

const TIEUndoObject& TIEUndoStore::UndoObject(int index) const
{
    static const TIEUndoObject none;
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
