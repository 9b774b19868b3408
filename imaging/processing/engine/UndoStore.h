// The ordered list of saved states behind undo and redo. It stores; the engine decides.
#pragma once

#include "imaging/bitmap/Bitmap.h"

#include <QIODevice>
#include <QString>
#include <QTransform>

#include <future>
#include <memory>
#include <vector>

enum TIEUndoSource : uint8_t {
    ieuUnknown,
    ieuImage, // a bitmap
    ieuSelection, // the rest: streams
    ieuObject,
    ieuLayer,
    ieuFullLayer,
    ieuObjectsAndLayers
};

// A state that holds only what its edit changed. It relies on the later edits being undone first.
class TIEUndoStep
{
public:
    virtual ~TIEUndoStep() = default;
    virtual void Exchange() = 0; // with the present state: undoes the edit, and the next time redoes it
    virtual std::unique_ptr<TIEUndoStep> Clone() const = 0;
    virtual std::vector<TIEBitmap*> Bitmaps() = 0; // those it holds now
};

struct TIEUndoObject
{
    std::unique_ptr<TIEBitmap> Bitmap;
    std::unique_ptr<QIODevice> Stream;
    std::unique_ptr<TIEUndoStep> Step;
    bool IsEmpty() const { return !Bitmap && !Stream && !Step; }
};

struct TIEUndoStoreInfo
{
    QString Caption;
    TIEUndoSource Source = ieuUnknown;
    int Operation = 0;
    int MViewIndex = -1; // image of a thumbnail grid
    int LayerIndex = -1;
    uint64_t LayerId = 0; // tells whether the layer at that index is still the same one
    QTransform PictureMove; // by the operation
};

class TIEUndoStore
{
public:
    // Index 0 is the oldest entry.
    int Count() const { return int(fEntries.size()); }
    void Add(TIEUndoObject object, TIEUndoSource source, int operation, int mviewIndex);
    void ClearAt(int index); // an index outside is ignored, here and below
    void ClearAll();
    // A large image moves beside the caller's work. Without room in the temporary folder it stays in memory.
    void MoveNewestToFile();

    TIEUndoObject TakeObject(int index); // the entry stays, without its object
    const TIEUndoObject& UndoObject(int index) const;
    const TIEUndoStoreInfo& Info(int index) const; // outside: ieuUnknown, no caption, indexes -1
    void SetInfo(int index, const TIEUndoStoreInfo& info); // all but the source
    void SetCaption(int index, const QString& caption);

private:
    struct TEntry
    {
        TIEUndoObject Object;
        TIEUndoStoreInfo Info;
    };
    bool Has(int index) const { return index >= 0 && index < Count(); }
    void AwaitMove() const;

    std::vector<TEntry> fEntries;
    std::future<void> fMove; // last, so that it ends before its image does
};
