// On network drives nobody tells what others do to a file, and what they have saved anew is another one to the system.
// Who has read a picture there notes it, so that it is known again by its stored image data. On any thread.
#pragma once

#include "platform/FileId.h"

class QFile;
class TSafeFile;

void IENoteSeen(const TFile& file); // which was read

// For a change that leaves the picture: opens the old content, and notes it, since others may save the file anew before
// the change is written.
[[nodiscard]] bool IEOpenToChange(TSafeFile& output, const TFile& file, QFile& old);

// Whether it is there under its path. What others have saved there anew with the same picture is that file from then
// on.
[[nodiscard]] bool IEIsStillThere(const TFile& file);
// False where others have written another picture into that very file since it was listed or shown.
[[nodiscard]] bool IEHoldsWhatWasSeen(const TFile& file);
// Whether another picture than the one that was seen has its path now.
[[nodiscard]] bool IEIsAnotherPicture(const TFile& file);
