#include "imaging/codecs/jpeg2000/OpenJpeg.h"

#include <QIODevice>

namespace {

constexpr OPJ_SIZE_T BufferSize = 1 << 18;
constexpr OPJ_SIZE_T Failed = OPJ_SIZE_T(-1);

} // namespace

TOpenJpegStream::TOpenJpegStream(
    QIODevice& device, const TProgressRec& progress, bool forReading, const QByteArray& ending)
    : fDevice(device)
    , fProgress(progress)
    , fStart(device.pos())
    , fEnding(ending)
    , fStream(opj_stream_create(BufferSize, forReading))
{
    opj_stream_set_user_data(fStream, this, nullptr);
    const qint64 length = forReading ? std::max<qint64>(device.size() - fStart, 0) + fEnding.size() : 0;
    opj_stream_set_user_data_length(fStream, OPJ_UINT64(length));
    opj_stream_set_read_function(fStream, Read);
    opj_stream_set_write_function(fStream, Write);
    opj_stream_set_skip_function(fStream, Skip);
    opj_stream_set_seek_function(fStream, Seek);
}

OPJ_SIZE_T TOpenJpegStream::Read(void* buffer, OPJ_SIZE_T count, void* self)
{
    TOpenJpegStream& stream = *static_cast<TOpenJpegStream*>(self);
    if (stream.fProgress.Aborted())
        return Failed;
    if (const qint64 read = stream.fDevice.read(static_cast<char*>(buffer), qint64(count)); read > 0)
        return OPJ_SIZE_T(read);
    const QByteArray rest = stream.fEnding.mid(stream.fEndingRead, qsizetype(count));
    std::copy(rest.begin(), rest.end(), static_cast<char*>(buffer));
    stream.fEndingRead += rest.size();
    return rest.isEmpty() ? Failed : OPJ_SIZE_T(rest.size());
}

OPJ_SIZE_T TOpenJpegStream::Write(void* buffer, OPJ_SIZE_T count, void* self)
{
    const TOpenJpegStream& stream = *static_cast<TOpenJpegStream*>(self);
    return IECheckedWrite(stream.fDevice, buffer, qint64(count), stream.fProgress) ? count : Failed;
}

OPJ_OFF_T TOpenJpegStream::Skip(OPJ_OFF_T count, void* self)
{
    const TOpenJpegStream& stream = *static_cast<TOpenJpegStream*>(self);
    return stream.fDevice.seek(stream.fDevice.pos() + count) ? count : -1;
}

OPJ_BOOL TOpenJpegStream::Seek(OPJ_OFF_T position, void* self)
{
    TOpenJpegStream& stream = *static_cast<TOpenJpegStream*>(self);
    const qint64 inEnding = stream.fStart + position - stream.fDevice.size();
    stream.fEndingRead = qsizetype(std::clamp<qint64>(inEnding, 0, stream.fEnding.size()));
    return stream.fDevice.seek(stream.fStart + position - stream.fEndingRead);
}
