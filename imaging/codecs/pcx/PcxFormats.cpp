#include "imaging/codecs/pcx/PcxCodec.h"
#include "imaging/codecs/pcx/PcxHeader.h"
#include "imaging/io/registry/FileFormats.h"

#include <QIODevice>

namespace {

bool IsPCXStream(QIODevice& stream)
{
    constexpr char Manufacturer = 0x0A, NewestVersion = 5;
    const QByteArray head = stream.peek(TIEPCXHeader::Size + 1);
    return head.startsWith(QByteArrayView("PCX\0", 4)) // an older form of the hub's header in streams
        || (head.size() > TIEPCXHeader::Size && head[0] == Manufacturer && uint8_t(head[1]) <= NewestVersion);
}

} // namespace

void IERegisterPcxFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioPCX, ReadPCXStream, WritePCXStream, IsPCXStream);
    TIECodecSlots& slots = formats.SetCodec(ioDCX, ReadDCXStream, WriteDCXStream, IsDCXStream, IEDCXGetPageCount);
    slots.MakeFrameWriter = IEMakeDCXFrameWriter;
    slots.PutFrame = IEPutDCXPage;
}
