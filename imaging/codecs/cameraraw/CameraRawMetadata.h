// What a camera's file says about the photo, from its own directories and from what the decoder knows of the maker's.
#pragma once

class LibRaw;
class QIODevice;
class TIOParams;

void IEReadRawMetadata(QIODevice& stream, TIOParams& params);
void IECompleteRawMetadata(const LibRaw& decoder, TIOParams& params); // fills what is still absent

// The decoder's number for a turned camera as EXIF orientation.
int IEOrientationOfFlip(int flip);
