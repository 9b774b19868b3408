// A photo that views show from copies which were decoded smaller: reads it in its own size when somebody looks closely,
// what is seen first. Views of the same photo share it, and what was read.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "platform/FileId.h"

#include <QTransform>

#include <atomic>
#include <mutex>

struct TPictureWish;
class TIOParams;

// What a view shows at 100 %, and in the same place of another photo.
struct TPhotoLook
{
    QSize Page = {};
    QRect Part = {}; // empty: nobody looks that closely

    bool operator==(const TPhotoLook&) const = default;
};

// All places are those of the photo as it is shown, turned like the copy.
class TPhotoFile
{
public:
    struct TPixels
    {
        TIEBitmap Bitmap;
        QPoint Place; // of its upper left corner
        QRect Rect() const { return { Place, QSize(Bitmap.Width(), Bitmap.Height()) }; }
    };
    using TPixelsPtr = std::shared_ptr<const TPixels>;

    struct TCopy
    {
        std::shared_ptr<TPhotoFile> File; // null when the copy is no smaller
        int Reduction = 1; // so many pixels on a side became one
    };
    static TCopy CopyOf(const TIOParams& params, const TPictureWish& wish); // read with them

    QSize Size() const { return QRectF(fPlaces.mapRect(QRectF({}, fStored))).size().toSize(); }
    QRect PlaceOfCopy(int reduction) const; // its last pixels may reach beyond the photo

    void MovedTo(const QString& path); // it has another name now

    // The best there is already; null at first.
    TPixelsPtr Known() const;
    QRect SharpRect(const TPixels& pixels) const; // where filters find all they need
    bool HasSharp(const TPixelsPtr& pixels, const QRect& part) const
    {
        return pixels && SharpRect(*pixels).contains(part);
    }
    // Reads on the caller's thread, until `dropped` becomes true. Null when the file can't be read or is another one.
    TPixelsPtr ReadAll(const std::atomic<bool>& dropped);
    // At least this part. Only some files can give a part in less time than all.
    bool GivesParts() const { return fGivesParts; }
    TPixelsPtr ReadPart(const QRect& part, const std::atomic<bool>& dropped);
    void ReadFor(const TPhotoLook& look, const std::atomic<bool>& dropped); // for the next view that asks

private:
    struct TKey
    {
        TFileStamp Stamp;
        bool Upright;
        int Quarters;
        bool ManagesColors;
        bool operator==(const TKey&) const = default;
    };

    TPhotoFile(const TKey& key, const TIOParams& params);
    static std::shared_ptr<TPhotoFile> Shared(const TKey& key, const TIOParams& params);
    TPixelsPtr Read(const QRect& stored, const std::atomic<bool>& dropped);

    const TKey fKey;
    const QSize fStored; // as the file has it
    const QTransform fPlaces; // from there to what is shown
    const bool fGivesParts;
    std::mutex fReadingPart, fReadingAll; // once for all who ask
    mutable std::mutex fLock; // of what follows
    QString fPath;
    TPixelsPtr fKnown;
};
