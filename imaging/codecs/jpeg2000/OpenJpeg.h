// What reading and writing have in common in the calls of OpenJPEG.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <openjpeg.h>

#include <memory>

struct TOpenJpegDeleter
{
    void operator()(opj_image_t* image) const { opj_image_destroy(image); }
};
using TOpenJpegImage = std::unique_ptr<opj_image_t, TOpenJpegDeleter>;

class TOpenJpegCodec
{
public:
    explicit TOpenJpegCodec(opj_codec_t* codec)
        : fCodec(codec)
    { }
    ~TOpenJpegCodec() { opj_destroy_codec(fCodec); }
    TOpenJpegCodec(const TOpenJpegCodec&) = delete;
    TOpenJpegCodec& operator=(const TOpenJpegCodec&) = delete;

    operator opj_codec_t*() const { return fCodec; }

private:
    opj_codec_t* fCodec;
};

// The library's view of a device, from its present position on. It reports an error as soon as the work is stopped.
class TOpenJpegStream
{
public:
    // `ending` is read behind what the device holds.
    TOpenJpegStream(QIODevice& device, const TProgressRec& progress, bool forReading, const QByteArray& ending = {});
    ~TOpenJpegStream() { opj_stream_destroy(fStream); }
    TOpenJpegStream(const TOpenJpegStream&) = delete;
    TOpenJpegStream& operator=(const TOpenJpegStream&) = delete;

    operator opj_stream_t*() const { return fStream; }

private:
    static OPJ_SIZE_T Read(void* buffer, OPJ_SIZE_T count, void* self);
    static OPJ_SIZE_T Write(void* buffer, OPJ_SIZE_T count, void* self);
    static OPJ_OFF_T Skip(OPJ_OFF_T count, void* self);
    static OPJ_BOOL Seek(OPJ_OFF_T position, void* self);

    QIODevice& fDevice;
    const TProgressRec& fProgress;
    const qint64 fStart;
    const QByteArray fEnding;
    qsizetype fEndingRead = 0;
    opj_stream_t* fStream;
};
