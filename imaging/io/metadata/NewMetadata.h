// What others write into the file of a picture while it is open here.
#pragma once

#include "imaging/bitmap/PictureChange.h"
#include "imaging/io/params/IOParams.h"

struct TIESavedRecord
{
    TIOParams InFile;
    TIEPictureChange Change; // of the picture in the file, since its record was read
};

// The picture was saved after this change, and that is what its file tells now.
void IENoteSaved(TIOParams& params, const TIOParams& inFile, const TIEPictureChange& change);

// The record becomes what its file tells now. How the picture lies and its resolution stay. Since an edit can be
// undone, nothing counts as written by others that only the save has changed.
void IETakeNewMetadata(TIOParams& params, const TIOParams& inFile);
