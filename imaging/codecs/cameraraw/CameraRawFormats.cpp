#include "imaging/codecs/cameraraw/CameraRawCodec.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterCameraRawFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioRAW, ReadRawStream, {}, IsRawStream);
}
