// What a file says of its picture is true, or isn't there. A record tells of the picture that was read. When that has
// changed, this table knows what is still true, what follows the picture, and what has to go.
#pragma once

#include <QSize>

#include <memory>

class TIEBitmap;
class TIOParams;
struct TIEPictureChange;

// In the record itself. `size` is the picture's, of which `picture` may be a smaller copy; thumbnails are made of it.
void IEMakeRecordTrue(TIOParams& params, const TIEPictureChange& change, const TIEBitmap& picture, QSize size);

// What a record tells of places in a picture that was saved after a change, when it had that size, goes back to where
// they were before.
void IEMovePlacesBack(TIOParams& params, const TIEPictureChange& change, QSize size);

// The larger copies that cameras put beside the EXIF thumbnail, in their maker notes.
void IEDropPreviews(TIOParams& params);

// While a picture is written. Then the record is as before, since undo may bring the old picture back.
class TIETrueRecord
{
public:
    TIETrueRecord(TIOParams& params, const TIEBitmap& picture);
    ~TIETrueRecord();
    TIETrueRecord(const TIETrueRecord&) = delete;
    TIETrueRecord& operator=(const TIETrueRecord&) = delete;

private:
    struct TBefore;
    TIOParams& fParams;
    std::unique_ptr<TBefore> fBefore;
};
