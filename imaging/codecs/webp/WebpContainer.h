// The chunks of a WebP file, found without reading the pictures.
#pragma once

#include "imaging/io/metadata/MetadataBlocks.h"

#include <vector>

class QIODevice;

struct TWebPContainer
{
    int Width = 0;
    int Height = 0;
    bool HasAlpha = false;
    bool IsAnimation = false;
    bool IsLossless = false;
    int FrameCount = 0;
    std::vector<int> Durations; // of the frames of an animation, in milliseconds
    int Runs = 0; // of an animation; 0: for ever
    qint64 Size = 0; // of the file as its header tells, and no more than there is
    TIEMetadataBlocks Metadata;

    // From the stream's position on, which is kept. False when it isn't a picture.
    bool Read(QIODevice& stream);
};
