// The small image that an EXIF block carries in its second directory.
#pragma once

class TIETIFFIFDReader;
class TIEThumbnail;

// The image of a directory, which may be JPEG or plain RGB. Larger images than 1024 pixels either way are no
// thumbnails: false, and nothing changed.
bool IEReadThumbnail(const TIETIFFIFDReader& directory, TIEThumbnail& thumbnail, int orientation);
