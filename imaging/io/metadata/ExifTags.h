// The EXIF group of a record in the directories of TIFF structured data: which tag fills which field, and back.
#pragma once

#include <cstdint>

class TIETIFFIFDReader;
class TIETIFFIFDWriter;
class TIOParams;

// Replaces the EXIF group (but not the thumbnail) by the values of a page's directory and the EXIF, GPS and
// interoperability directories that it points to. EXIF_HasEXIFData tells whether it points to EXIF data; in an EXIF
// block without the pointer the values stand in the page's directory itself.
void IEReadEXIFTags(const TIETIFFIFDReader& page, TIOParams& params, bool isEXIFBlock);

// Adds the entries to a page's directory, with the directories under it.
void IEWriteEXIFTags(TIETIFFIFDWriter& page, const TIOParams& params, bool withMakerNote = true);
int IERatingInPercent(int rating); // of 0 to 5 stars, as other programs write it

// The entries for JPEG data of that length, but for its place.
void IEDescribeThumbnail(TIETIFFIFDWriter& directory, uint32_t length, bool withResolution);
