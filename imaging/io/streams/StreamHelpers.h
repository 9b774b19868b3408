// Small services for codecs on any stream.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <QByteArray>
#include <QByteArrayView>

#include <memory>
#include <span>
#include <stdexcept>

class QFile;
class QIODevice;

// Only what is a file: reading from a pipe could wait forever. False, and the work aborted with the reason.
[[nodiscard]] bool IEOpenForReading(QFile& file, const TProgressRec& progress = {});

bool IEAbortNoSuchFrame(int index, const TProgressRec& progress); // of a sound file that has fewer

// For about so many bytes: in memory, or a temporary file when they are many.
std::unique_ptr<QIODevice> IEMakeWorkStream(int64_t expectedSize);

bool IEResizeStream(QIODevice& stream, int64_t size); // only a buffer or a file can become shorter

// Little-endian, or big-endian when swap is set; 0 when the stream ends before.
uint16_t IEStreamReadWord(QIODevice& stream, bool swap);
uint32_t IEStreamReadDWord(QIODevice& stream, bool swap);
uint64_t IEStreamReadInt64(QIODevice& stream, bool swap);

// Writes one zero byte where the position is odd. The even position.
int64_t IEAlignStreamToWord(QIODevice& stream, const TProgressRec& progress);

// Adds CR LF.
bool IEStreamWriteLine(QIODevice& stream, QByteArrayView text);

class EZDecompressionError : public std::runtime_error
{
public:
    EZDecompressionError()
        : std::runtime_error("Error")
    { }
};

// Inflates a zlib stream. Damaged or cut off input gives what could be decoded up to there, and the output never gets
// larger than maximumSize. sizeEstimate saves growing; 0 if unknown.
QByteArray IEZDecompress(QByteArrayView input, int64_t maximumSize, int64_t sizeEstimate = 0);

// As much in half the time, where the memory for all of it is there. The size; 0 for damaged input and for more than
// that.
size_t IEZDecompressWhole(QByteArrayView input, std::span<uint8_t> output);
