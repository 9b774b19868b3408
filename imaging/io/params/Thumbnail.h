// The thumbnail in a photo's EXIF data, used as a std::unique_ptr<TIEBitmap> is. What a file stores is decoded when
// somebody looks, since most who read a photo's metadata don't.
#pragma once

#include "imaging/bitmap/ResampleFilter.h"

#include <QByteArray>
#include <QSize>

#include <memory>

class TIEBitmap;

class TIEThumbnail
{
public:
    TIEThumbnail();
    TIEThumbnail(std::unique_ptr<TIEBitmap> bitmap);
    TIEThumbnail(const TIEThumbnail& source); // copies the image
    TIEThumbnail(TIEThumbnail&& source) noexcept;
    TIEThumbnail& operator=(TIEThumbnail source) noexcept;
    ~TIEThumbnail();

    TIEBitmap* get() const; // upright
    explicit operator bool() const { return get() != nullptr; }
    TIEBitmap& operator*() const { return *get(); }
    TIEBitmap* operator->() const { return get(); }
    void reset() { *this = {}; }

    // The JPEG data of a file and the EXIF orientation that stands beside it.
    void SetStored(const QByteArray& jpeg, int orientation);
    // What a file with that orientation has to store. The data that was read, as long as it shows the same picture, so
    // that the thumbnail isn't compressed again with each change of the metadata. Empty when there is none.
    QByteArray Stored(int orientation) const;
    bool IsSame(const TIEThumbnail& other) const; // both none, both empty, or the same picture

private:
    QByteArray fStored;
    int fOrientation = 1;
    mutable std::unique_ptr<TIEBitmap> fBitmap;
    mutable bool fIsDecoded = true;
};

// A copy of the picture that fits into `box`, or fills it where that is wanted. The picture lies as its EXIF
// orientation says.
TIEThumbnail IEMakeThumbnail(
    const TIEBitmap& picture, QSize box, TResampleFilter filter, int orientation, bool fillsBox = false);
