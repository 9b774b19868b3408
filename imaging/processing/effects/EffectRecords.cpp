#include "imaging/processing/effects/EffectRecords.h"

#include "imaging/bitmap/Exception.h"
#include "platform/SafeFile.h"
#include "platform/Streams.h"

void IERaiseCorruptEffects()
{
    throw EIEException("File stream is corrupt");
}

qint64 TIEEffectsReader::Left() const
{
    return fStream.bytesAvailable();
}

QByteArray TIEEffectsReader::Bytes(qint64 count)
{
    const QByteArray bytes = count > 0 && count <= Left() ? fStream.read(count) : QByteArray();
    if (bytes.size() != count)
        IERaiseCorruptEffects();
    return bytes;
}

void TIEEffectsReader::ExpectTag(const QByteArray& tag, const char* error)
{
    if (Left() < 4 + tag.size() || Number() != tag.size() || Bytes(tag.size()) != tag)
        throw EIEException(error);
}

void TIEEffectsReader::ExpectEnd()
{
    if (Number() != IEEffectsEndMarker)
        IERaiseCorruptEffects();
}

void TIEEffectsWriter::Bytes(QByteArrayView bytes)
{
    if (!bytes.isEmpty() && fStream.write(bytes.data(), bytes.size()) != bytes.size())
        throw EIEException("Stream write error");
}

void TIEEffectsWriter::Text(const QByteArray& text)
{
    Number(int32_t(text.size()));
    Bytes(text);
}

void IEWriteEffectsFile(const QString& fileName, const std::function<void(QIODevice&)>& write)
{
    TIEMemoryStream stream;
    write(stream);
    if (QString error; !IEReplaceFile(fileName, stream.data(), &error))
        throw EIEException(error.toStdString());
}

void IEReadEffectsFile(const QString& fileName, const std::function<void(QIODevice&)>& read)
{
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly))
        throw EIEException(
            QStringLiteral("Cannot open file \"%1\". %2").arg(fileName, file.errorString()).toStdString());
    read(file);
}
