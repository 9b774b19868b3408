// What others have written into a file since a picture was saved there.
#pragma once

class TIOParams;
struct TIEPictureChange;

// For the record of the picture that was read, which is `own`. `params` holds what the file tells now, and `saved` what
// it told when the picture was saved there after `change`. Since an edit can be undone, nothing counts as written that
// only the save has changed.
void IETakeNewMetadata(TIOParams& params, const TIOParams& own, const TIOParams& saved, const TIEPictureChange& change);
