#include "imaging/io/streams/StoredForm.h"

#include "imaging/bitmap/Exception.h"

#include <QIODevice>

uint8_t TIEFormReader::Ordinal(uint8_t last)
{
    const auto ordinal = Number<uint8_t>();
    if (ordinal > last)
        Fail();
    return ordinal;
}

int TIEFormReader::Count(int leastSizeOfEach)
{
    const auto count = Number<int32_t>();
    if (count < 0 || int64_t(count) * leastSizeOfEach > Stream.bytesAvailable())
        Fail();
    return count;
}

QByteArray TIEFormReader::Bytes(int64_t count)
{
    if (count < 0 || count > Stream.bytesAvailable())
        Fail();
    QByteArray bytes(count, Qt::Uninitialized);
    Read(bytes.data(), count);
    return bytes;
}

void TIEFormReader::Read(char* bytes, int64_t count)
{
    if (Stream.read(bytes, count) != count)
        Fail();
}

void TIEFormReader::Fail()
{
    throw EIEException("Stream read error");
}

void TIEFormWriter::Count(int64_t count)
{
    if (count > INT32_MAX)
        Fail();
    Number(int32_t(count));
}

void TIEFormWriter::Bytes(QByteArrayView bytes)
{
    if (!bytes.isEmpty() && Stream.write(bytes.data(), bytes.size()) != bytes.size())
        Fail();
}

void TIEFormWriter::Block(QByteArrayView bytes)
{
    Count(bytes.size());
    Bytes(bytes);
}

void TIEFormWriter::Fail()
{
    throw EIEException("Stream write error");
}
