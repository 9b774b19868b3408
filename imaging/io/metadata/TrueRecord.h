// What a file says of its picture is true, or isn't there. A record tells of the picture that was read, which undo may
// bring back. When that has changed, this table knows what is still true, what follows the picture, and what has to go.
#pragma once

#include "imaging/layers/Layer.h"

#include <QSize>

#include <memory>

class TIEBitmap;
class TIOParams;
struct TIEPictureChange;

// The record for a file with this picture. Writers may note in it what they make of it.
std::unique_ptr<TIOParams> IETrueRecord(const TIOParams& params, const TIEBitmap& picture);
std::unique_ptr<TIOParams> IETrueRecord(const TIOParams& params, const TIELayerList& layers); // of the lowest one
// Where only a smaller copy is at hand, of which thumbnails are made.
std::unique_ptr<TIOParams> IETrueRecord(
    const TIOParams& params, const TIEPictureChange& change, const TIEBitmap& preview, QSize size);

// Of a page that has got another picture: names, place and dates are those of the one before.
void IEForgetOtherPicture(TIOParams& params, const TIEBitmap& picture);

// What a record tells of places in a picture that was saved after a change goes back to where they were before.
void IEMovePlacesBack(TIOParams& params, const TIEPictureChange& change);

// The larger copies that cameras put beside the EXIF thumbnail, in their maker notes.
void IEDropPreviews(TIOParams& params);
