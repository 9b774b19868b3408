#include "imaging/io/streams/StreamHelpers.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "platform/ByteReader.h"
#include "platform/Drives.h"
#include "platform/SeekableFile.h"
#include "platform/Streams.h"

#include <QIODevice>

#include <cerrno>
#include <libdeflate.h>
#include <limits>
#include <unistd.h>
#include <zlib.h>

namespace {

template <typename T> T ReadNumber(QIODevice& stream, bool swap)
{
    char bytes[sizeof(T)];
    const bool complete = stream.read(bytes, sizeof(T)) == sizeof(T);
    return complete ? IELoad<T>(bytes, swap ? std::endian::big : std::endian::little) : T(0);
}

} // namespace

bool IEOpenForReading(QFile& file, const TProgressRec& progress)
{
    const QFileInfo facts(file);
    if (facts.exists() && !facts.isFile())
        return progress.Abort(QStringLiteral("This is no ordinary file."));
    if (!facts.exists())
        return progress.Abort(file.fileName().contains(QChar::ReplacementCharacter)
                ? QStringLiteral("The name of the file is not valid UTF-8. Rename it to open it.")
                : QStringLiteral("There is no file of this name."));
    if (!file.open(QIODevice::ReadOnly))
        return progress.Abort(file.errorString());
    if (char first; pread(file.handle(), &first, 1, 0) < 0 && errno == EIO)
        return progress.Abort(WhyFailed(file.fileName(), errno), iefkUnread);
    return IEMakeSeekable(file) || progress.Abort(QStringLiteral("The file can't be read to its end."));
}

bool IEAbortNoSuchFrame(int index, const TProgressRec& progress)
{
    return progress.Abort(QStringLiteral("The file has no page or frame %1.").arg(int64_t(index) + 1));
}

std::unique_ptr<QIODevice> IEMakeWorkStream(int64_t expectedSize)
{
    constexpr int64_t LargestInMemory = 64 << 20;
    if (expectedSize > LargestInMemory)
        return std::make_unique<TIETemporaryFileStream>(IEGlobalSettings().TemporaryFolder);
    return std::make_unique<TIEMemoryStream>();
}

bool IEResizeStream(QIODevice& stream, int64_t size)
{
    if (auto* buffer = qobject_cast<QBuffer*>(&stream)) {
        buffer->buffer().resize(size);
        return true;
    }
    auto* file = qobject_cast<QFileDevice*>(&stream);
    return file ? file->resize(size) : size >= stream.size();
}

uint16_t IEStreamReadWord(QIODevice& stream, bool swap)
{
    return ReadNumber<uint16_t>(stream, swap);
}

uint32_t IEStreamReadDWord(QIODevice& stream, bool swap)
{
    return ReadNumber<uint32_t>(stream, swap);
}

uint64_t IEStreamReadInt64(QIODevice& stream, bool swap)
{
    return ReadNumber<uint64_t>(stream, swap);
}

int64_t IEAlignStreamToWord(QIODevice& stream, const TProgressRec& progress)
{
    const int64_t position = stream.pos();
    if (position % 2 == 0)
        return position;
    IECheckedWrite(stream, "", 1, progress);
    return position + 1;
}

bool IEStreamWriteLine(QIODevice& stream, QByteArrayView text)
{
    return stream.write(text.data(), text.size()) == text.size() && stream.write("\r\n", 2) == 2;
}

QByteArray IEZDecompress(QByteArrayView input, int64_t maximumSize, int64_t sizeEstimate)
{
    constexpr int64_t LargestPiece = std::numeric_limits<uInt>::max();
    constexpr int64_t SmallestBlock = 256;
    constexpr int ZlibOrGzip = MAX_WBITS + 32;

    z_stream state = {};
    if (inflateInit2(&state, ZlibOrGzip) < 0)
        throw EZDecompressionError();
    const std::unique_ptr<z_stream, decltype(&inflateEnd)> guard(&state, &inflateEnd);

    QByteArray output;
    int64_t produced = 0;
    int64_t consumed = 0;
    int result = Z_OK;
    while (result == Z_OK && produced < maximumSize) {
        if (produced == output.size()) {
            const int64_t first = sizeEstimate > 0 ? sizeEstimate : input.size();
            const int64_t size = std::max<int64_t>({ output.isEmpty() ? first : 2 * produced, SmallestBlock });
            output.resize(std::min(size, maximumSize));
        }
        state.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(input.data())) + consumed;
        state.avail_in = uInt(std::min<int64_t>(input.size() - consumed, LargestPiece));
        state.next_out = reinterpret_cast<Bytef*>(output.data()) + produced;
        state.avail_out = uInt(std::min<int64_t>(output.size() - produced, LargestPiece));
        const uInt given = state.avail_in;
        const uInt room = state.avail_out;
        result = inflate(&state, Z_NO_FLUSH);
        consumed += given - state.avail_in;
        produced += room - state.avail_out;
    }
    if (result == Z_ERRNO || result == Z_STREAM_ERROR || result == Z_VERSION_ERROR)
        throw EZDecompressionError();
    output.resize(produced);
    return output;
}

size_t IEZDecompressWhole(QByteArrayView input, std::span<uint8_t> output)
{
    struct TFree
    {
        void operator()(libdeflate_decompressor* d) const { libdeflate_free_decompressor(d); }
    };
    thread_local const std::unique_ptr<libdeflate_decompressor, TFree> decompressor(libdeflate_alloc_decompressor());
    size_t size = 0;
    const bool isWhole = decompressor
        && libdeflate_zlib_decompress(
               decompressor.get(), input.data(), size_t(input.size()), output.data(), output.size(), &size)
            == LIBDEFLATE_SUCCESS;
    return isWhole ? size : 0;
}
