// The picture of a view. Where it was decoded smaller than the photo in its file, this knows the photo's own size, in
// which everybody counts, and which part of it is there; the rest is read once it is looked at closely.
#pragma once

#include "controls/imageview/DisplayPicture.h"
#include "controls/imageview/PhotoFile.h"
#include "platform/BackgroundWork.h"

class TIEPhoto
{
public:
    explicit TIEPhoto(const TIEBitmap& image);

    void Expect(TPhotoFile::TCopy copy) { fExpected = std::move(copy); } // the next image is this; else it is all
    void SetImage(const TIEBitmap& image);
    bool Shows(const TIEBitmap& image) const { return fCopy.Shows(image); }
    QSize SizeOf(const TIEBitmap& image) const; // of the photo, if this is its copy
    QTransform CopyToPhoto() const;
    void Refresh(const QRect& rect); // of the image: its pixels have changed
    bool HasAlpha() const { return fCopy.HasAlpha(); }

    bool IsCopyEnough(double scale) const;
    // Call it before drawing. What is seen at this scale is sharp, or soon will be.
    void LookAt(const QRect& part, double scale);
    std::function<void()> OnSharper;
    bool IsPhotoRead() const { return fFile && IsAllKnown(); }
    int Reduction() const { return IsPhotoRead() ? 1 : fReduction; } // so many pixels on a side are there as one
    void MovedTo(const QString& path)
    {
        if (fFile)
            fFile->MovedTo(path);
    }

    void Draw(QImage& target, QPoint place, const QRect& area, double scale, TResampleFilter filter, bool fast);

private:
    bool IsCopy(const TIEBitmap& image) const;
    bool IsAllKnown() const { return fPixels && fPixels->Rect().size() == fFile->Size(); }
    void Take(TPhotoFile::TPixelsPtr pixels);
    void PartIsRead(TPhotoFile::TPixelsPtr pixels); // null: it can't be
    void ReadAll();
    QPoint PlaceInCopy(double scale) const;

    TIEDisplayPicture fCopy;
    TPhotoFile::TCopy fExpected;
    std::shared_ptr<TPhotoFile> fFile; // null: the image is all there is
    int fReduction = 1;
    TPhotoFile::TPixelsPtr fPixels; // of the photo in its own size
    std::unique_ptr<TIEDisplayPicture> fSharp; // them
    bool fGivesParts = false, fGivesAll = false; // it may; a large photo can be too much for the memory
    TBackgroundWork fPart, fAll;
};
