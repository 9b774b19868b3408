#include "imaging/io/annotations/ZidarUdAnnot.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/streams/StoredForm.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "imaging/io/tiff/TagsReader.h"

#include <QFile>

namespace {

constexpr QByteArrayView LayersMagic = "IENVIEWANNOT", VectorsMagic = "ZIDARUDANNOT";

// The head of a layered image: its magic text, version, compression and count. 0 for anything else.
int CountOfLayers(const QByteArray& data)
{
    TByteReader head(data);
    return head.Bytes(13).startsWith("DAZOVIDUZEZOD") && head.Skip(8) ? std::max(0, head.LE<int32_t>()) : 0;
}

} // namespace

void TIEZidarUdAnnot::Assign(const TIEZidarUdAnnot& source)
{
    fData = source.fData;
    fDEReduObjects = source.fDEReduObjects;
}

bool TIEZidarUdAnnot::BufferContainsZidarUdAnnot(QByteArrayView buffer, bool* isDEReduObjects)
{
    if (isDEReduObjects)
        *isDEReduObjects = buffer.startsWith(VectorsMagic);
    return buffer.startsWith(LayersMagic) || buffer.startsWith(VectorsMagic);
}

bool TIEZidarUdAnnot::TIFFContainsZidarUdAnnot(QIODevice& stream, int imageIndex)
{
    const qint64 position = stream.pos();
    const QByteArray block = TIETIFTagsReader(stream, imageIndex).GetRawData(IEIOSettings().ObjectsTIFFTag);
    stream.seek(position);
    return BufferContainsZidarUdAnnot(block);
}

bool TIEZidarUdAnnot::TIFFContainsZidarUdAnnot(const QString& fileName, int imageIndex)
{
    QFile file(fileName);
    return IEOpenForReading(file) && TIFFContainsZidarUdAnnot(file, imageIndex);
}

bool TIEZidarUdAnnot::LoadFromBuffer(QByteArrayView buffer)
{
    const bool isBlock = BufferContainsZidarUdAnnot(buffer, &fDEReduObjects);
    fData = isBlock ? buffer.sliced(LayersMagic.size()).toByteArray() : QByteArray();
    return isBlock;
}

QByteArray TIEZidarUdAnnot::SaveToBuffer() const
{
    return IsEmpty() ? QByteArray() : (fDEReduObjects ? VectorsMagic : LayersMagic).toByteArray() + fData;
}

void TIEZidarUdAnnot::LoadFromStream(QIODevice& stream)
{
    fData = TIEFormReader(stream).Block();
    fDEReduObjects = !IsEmpty() && CountOfLayers(fData) == 0;
}

void TIEZidarUdAnnot::SaveToStream(QIODevice& stream) const
{
    TIEFormWriter(stream).Block(fData);
}

void TIEZidarUdAnnot::CheckHoldsLayers() const
{
    if (fDEReduObjects && !IsEmpty())
        throw EIEException("DERedu is Unavailable");
}

int TIEZidarUdAnnot::ObjectsCount() const
{
    CheckHoldsLayers();
    return CountOfLayers(fData);
}
