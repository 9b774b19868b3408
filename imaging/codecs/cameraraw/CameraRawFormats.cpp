#include "imaging/codecs/cameraraw/CameraRawCodec.h"
#include "imaging/codecs/cameraraw/CrwFile.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterCameraRawFormats(TIEFileFormats& formats)
{
    TIECodecSlots& slots = formats.SetCodec(ioRAW, ReadRawStream, {}, IsRawStream);
    slots.ReadEmbeddedPicture = [](QIODevice& stream, TIEBitmap& bitmap, TProgressRec& progress) {
        ExtractJpegFromCRW(bitmap, stream);
        if (bitmap.IsEmpty())
            progress.Abort(QStringLiteral("This is no CRW file with an embedded picture."));
    };
}
