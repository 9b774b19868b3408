#include "imaging/io/annotations/ImagingAnnot.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/Dib.h"
#include "platform/ByteReader.h"

static_assert(sizeof(OIAN_MARK_ATTRIBUTES) == 164 && std::endian::native == std::endian::little);

namespace {

enum TEntry : int32_t { DefaultBlock = 2, Attributes = 5, MarkBlock = 6 };

constexpr int NameSize = 8;
constexpr int ScreenDpi = 96, PictureDpi = 200;

QByteArray UpToZero(QByteArrayView bytes)
{
    return QByteArray(bytes.data(), std::find(bytes.begin(), bytes.end(), '\0') - bytes.begin());
}

void ReadPoints(TByteReader data, TIEImagingObject& mark)
{
    data.Skip(4);
    mark.points.resize(std::min<size_t>(data.LE<uint32_t>(), data.Size() / 8 - (data.Size() >= 8)));
    for (QPoint& point : mark.points) {
        point.setX(data.LE<int32_t>());
        point.setY(data.LE<int32_t>());
    }
}

// The scaling that the text was made with.
int ReadText(TByteReader data, TIEImagingObject& mark)
{
    data.Skip(8);
    const auto scaling = data.LE<int32_t>();
    data.Skip(4);
    mark.text = UpToZero(data.Bytes(data.Left()));
    return scaling;
}

QByteArray Numbers(std::initializer_list<int64_t> numbers)
{
    QByteArray bytes(qsizetype(numbers.size()) * 4, 0);
    for (size_t i = 0; i < numbers.size(); ++i)
        IEStoreLE32(bytes.data() + 4 * i, uint32_t(numbers.begin()[i]));
    return bytes;
}

QByteArray NamedBlock(TEntry kind, const QByteArray& name, const QByteArray& data)
{
    return Numbers({ kind, NameSize + 4 }) + name.leftJustified(NameSize, '\0') + Numbers({ data.size() }) + data;
}

QByteArray GroupAndIndex(TEntry kind, int index)
{
    return NamedBlock(kind, "OiGroup", QByteArray("0", 2))
        + NamedBlock(kind, "OiIndex", QByteArray::number(index) + '\0');
}

QByteArray BlocksOf(const TIEImagingObject& mark)
{
    if (mark.attrib.uType == iemkPicture) {
        const QByteArray scale =
            Numbers({ 1, 1000, ScreenDpi, ScreenDpi, ScreenDpi, ScreenDpi }).leftJustified(56, '\0');
        return NamedBlock(MarkBlock, "OiAnoDat", scale)
            + NamedBlock(MarkBlock, "OiDIB", IECopyBitmapToDIB(mark.image, 0, 0, 0, 0, PictureDpi, PictureDpi));
    }
    if (mark.IsText())
        return NamedBlock(
            MarkBlock, "OiAnText", Numbers({ 0, 1000, IEImagingTextScaling, mark.text.size() }) + mark.text + '\0');
    if (!mark.IsLine())
        return {};
    QByteArray points = Numbers({ std::ssize(mark.points), std::ssize(mark.points) });
    for (const QPoint& point : mark.points)
        points += Numbers({ point.x(), point.y() });
    return NamedBlock(MarkBlock, "OiAnoDat", points);
}

} // namespace

void TIEImagingAnnot::LoadFromStandardBuffer(QByteArrayView buffer)
{
    UserChanged = false;
    TByteReader block(buffer);
    block.Skip(4);
    const bool is32Bit = block.LE<int32_t>() != 0;
    TIEImagingObject mark;
    int scaling = 0;
    const auto finish = [&] {
        if (int32_t& height = mark.attrib.lfFont.lfHeight; scaling)
            height = IERound(double(height) * IEImagingTextScaling / scaling);
        if (mark.attrib.uType >= 1)
            Objects.push_back(std::move(mark));
        mark = {};
        scaling = 0;
    };
    while (!block.AtEnd()) {
        const auto kind = block.LE<int32_t>();
        block.Skip(4);
        if (kind == Attributes) {
            finish();
            block.Bytes(&mark.attrib, sizeof(mark.attrib));
        } else if (kind == DefaultBlock || kind == MarkBlock) {
            const QByteArray name = UpToZero(block.Bytes(NameSize));
            const auto length = block.LE<uint32_t>();
            block.Skip(is32Bit ? 0 : 4);
            const QByteArrayView data = block.Bytes(length);
            if (kind == DefaultBlock || block.Failed())
                continue;
            if (name == "OiAnoDat" && mark.IsLine())
                ReadPoints(TByteReader(data), mark);
            else if (name == "OiAnText" && mark.IsText())
                scaling = ReadText(TByteReader(data), mark);
            else if (name == "OiDIB" && mark.attrib.uType == iemkPicture)
                IECopyDIBToBitmap(data.toByteArray(), mark.image);
        }
    }
    finish();
}

QByteArray TIEImagingAnnot::SaveToStandardBuffer() const
{
    if (Objects.empty())
        return {};
    QByteArray block = Numbers({ 0, 1 }) + GroupAndIndex(DefaultBlock, 1);
    for (int i = 0; i < ObjectsCount(); ++i) {
        const TIEImagingObject& mark = Objects[size_t(i)];
        block += Numbers({ Attributes, sizeof(mark.attrib) });
        block.append(reinterpret_cast<const char*>(&mark.attrib), sizeof(mark.attrib));
        block += BlocksOf(mark) + GroupAndIndex(MarkBlock, i);
    }
    return block;
}
