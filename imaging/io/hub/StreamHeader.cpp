#include "imaging/io/hub/StreamHeader.h"

#include "imaging/io/registry/Formats.h"
#include "platform/ByteReader.h"

#include <QIODevice>

namespace {

constexpr int HeaderSize = 12;

const char* HeaderName(int fileType)
{
    return IEFormatOf(fileType).StreamName;
}

} // namespace

bool IECanHaveStreamHeader(int fileType)
{
    return HeaderName(fileType) != nullptr;
}

TIEStreamHeaderResult IEReadBehindHeader(QIODevice& stream, int fileType, QByteArray& data)
{
    const char* name = HeaderName(fileType);
    if (!name)
        return iehNone;
    const qint64 start = stream.pos();
    const QByteArray header = stream.read(HeaderSize);
    const auto startsWith = [&](const char* text) { return header.startsWith(QByteArrayView(text, 5)); };
    if (header.size() == HeaderSize && startsWith(name)) {
        const qint64 length = IELoadLE32(header.constData() + 8);
        if (length > stream.size() - stream.pos()) {
            stream.seek(start);
            return iehDamaged;
        }
        data = stream.read(length);
        return data.size() == length ? iehFound : iehDamaged;
    }
    // An older form has the name only; the image is all that follows.
    if (fileType == ioPCX && header.startsWith(QByteArrayView("PCX\0", 4))) {
        stream.seek(start + 4);
        data = stream.readAll();
        return iehFound;
    }
    stream.seek(start);
    return iehNone;
}

bool IEWriteStreamHeader(QIODevice& stream, int fileType, qint64 length)
{
    if (length > UINT32_MAX)
        return false;
    char header[HeaderSize] = {};
    std::memcpy(header, HeaderName(fileType), 4);
    IEStoreLE32(header + 8, uint32_t(length));
    return stream.write(header, HeaderSize) == HeaderSize;
}
