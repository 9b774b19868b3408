// The entries of an EXIF block as they were read. A record's fields hold what the entries mean; when the block is built
// again, an entry that still means the same is written as it was, and one without a field isn't lost.
#pragma once

#include "imaging/io/params/ExifFields.h"

class TIETIFFIFDReader;
class TIETIFFIFDWriter;

void IEKeepEntries(
    const TIETIFFIFDReader& ifd, TIEExifEntry::TDirectory directory, TIOEXIFFields& exif, bool onlyOfFields = false);
// After everything else has been written into the directory.
void IERestoreEntries(TIETIFFIFDWriter& ifd, TIEExifEntry::TDirectory directory, const TIOEXIFFields& exif);

// The value of a user comment: its character code and its text.
struct TIEUserComment
{
    QByteArray Code;
    QString Text;
};
TIEUserComment IEDecodeUserComment(QByteArrayView value, bool littleEndian);
