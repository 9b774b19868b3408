// Where everything in a GIF file stands, without its pixels.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/io/registry/ParamTypes.h"

#include <QStringList>

#include <array>
#include <vector>

class TIEBufferedReadStream;

struct TIEGIFTable
{
    int64_t Position = 0;
    int Bits = 0; // 2^Bits entries; 0: there is no table
    int64_t Size() const { return Bits ? 3 << Bits : 0; }
};

struct TIEGIFFrame
{
    int X = 0, Y = 0, Width = 0, Height = 0;
    bool Interlaced = false;
    TIEGIFTable Table; // where it has none the file's counts
    TIEGIFAction Action = ioGIF_None; // what becomes of it before the next frame
    int DelayTime = 0; // hundredths of a second
    bool HasTransparency = false;
    uint8_t TransparentIndex = 0;

    // The bytes of its graphic control extension, none when both are 0, and of the image
    int64_t ControlBegin = 0, ControlEnd = 0;
    int64_t Begin = 0, Data = 0, End = 0;
};

struct TIEGIFStructure
{
    static constexpr int HeaderSize = 13;

    QByteArray Version; // "GIF89a"
    int Width = 0, Height = 0; // of the screen
    int BackgroundIndex = 0;
    int Ratio = 0;
    TIEGIFTable Table;
    QStringList Comments;
    std::vector<std::pair<int64_t, int64_t>> Loops; // the extensions that tell how often the animation runs
    int LoopCount = -1; // what the last of them tells: 0 is for ever
    std::vector<TIEGIFFrame> Frames;
    int64_t End = 0; // where the trailer stands or should stand
    bool Complete = false; // nothing runs past the end of the file

    // Positions are those of `input`. False: this is no GIF file.
    bool Read(TIEBufferedReadStream& input);

private:
    void ReadExtension(TIEBufferedReadStream& input, int64_t begin, TIEGIFFrame& next);
    void ReadComments(TIEBufferedReadStream& input);
    void ReadControl(TIEBufferedReadStream& input, TIEGIFFrame& next);
    bool ReadImage(TIEBufferedReadStream& input, TIEGIFFrame& frame);
};

// Colours without an entry are black.
std::array<TRGB, 256> IEReadGIFColors(TIEBufferedReadStream& input, const TIEGIFTable& table);

// The data of the next blocks in one piece, up to the empty one that ends them or to the end of the file.
QByteArray IEJoinGIFBlocks(TIEBufferedReadStream& input);
