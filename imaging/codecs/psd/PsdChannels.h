// The channels of an image lie in a file one after the other, each with all its rows.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/codecs/psd/PsdHeader.h"
#include "imaging/io/streams/BufferedReadStream.h"

#include <functional>
#include <span>

struct TPSDChannel
{
    int Id = 0; // 0, 1, 2... a colour, -1 transparency, -2 the layer's mask
    int64_t Position = 0; // of the first row
    size_t RowBytes = 0; // of a row as it is decoded
    std::vector<int64_t> RowStarts; // of packed rows, counted from Position, and the end; empty: not packed
    bool IsInflated = false;
    QByteArray Rows; // all of them, where they had to be inflated together or are kept
};

// Finds the rows of one layer's channel of `length` bytes at the stream's position, and claims what they will take.
// False: damaged, or beyond the budget.
bool IELocatePSDChannel(TIEBufferedReadStream& input, const TPSDHeader& header, int width, int height, int64_t length,
    TPSDChannel& channel, const TProgressRec& progress);

// The channels of the merged image, from the stream's position on. None: damaged, or beyond the budget.
std::vector<TPSDChannel> IELocatePSDMergedImage(
    TIEBufferedReadStream& input, const TPSDHeader& header, const TProgressRec& progress);

// Brings the rows into memory as they are stored, so that they outlive the stream.
void IEKeepPSDChannel(TIEBufferedReadStream& input, int height, TPSDChannel& channel);
void IEDecodePSDRow(const TPSDChannel& kept, int y, uint8_t* row); // what is missing is 0

// Decodes the rows and hands them on, several at a time on several threads. False when they weren't all there, or the
// work was aborted; what is missing is 0.
using TPSDRowSink = std::function<void(int y, const uint8_t* const* channels)>;
bool IEDecodePSDRows(TIEBufferedReadStream& input, std::span<const TPSDChannel> channels, int height,
    const std::function<bool(int rowsDone)>& step, const TPSDRowSink& sink);
