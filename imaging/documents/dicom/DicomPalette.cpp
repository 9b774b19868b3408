#include "imaging/documents/dicom/DicomPalette.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "platform/ByteReader.h"

namespace {

constexpr uint16_t RedDescriptor = 0x1101, RedData = 0x1201, RedSegments = 0x1221;

class TSegmentDecoder
{
public:
    TSegmentDecoder(std::vector<uint16_t>& entries, size_t count, bool hasBytes)
        : fEntries(entries)
        , fCount(count)
        , fHasBytes(hasBytes)
    { }

    void Decode(TByteReader data, int segments, bool isIndirect)
    {
        enum { Discrete, Linear, Indirect };
        for (; segments > 0 && fSegmentsLeft > 0 && !data.AtEnd() && fEntries.size() < fCount; --segments) {
            --fSegmentsLeft;
            const int kind = Word(data), length = Word(data);
            if (kind == Discrete) {
                for (int i = 0; i < length && !data.AtEnd(); ++i)
                    fEntries.push_back(Word(data));
            } else if (kind == Linear) {
                const double from = fEntries.empty() ? 0 : fEntries.back(), to = Word(data);
                for (int i = 1; i <= length; ++i)
                    fEntries.push_back(uint16_t(from + (to - from) * i / length));
            } else if (kind == Indirect && !isIndirect) {
                const auto offset = data.LE<uint32_t>();
                TByteReader other = data;
                other.Seek(offset);
                Decode(other, length, true);
            } else {
                return;
            }
        }
    }

private:
    uint16_t Word(TByteReader& data) const { return fHasBytes ? data.Byte() : data.LE<uint16_t>(); }

    std::vector<uint16_t>& fEntries;
    const size_t fCount;
    const bool fHasBytes;
    int fSegmentsLeft = 1 << 20; // empty ones fill no table
};

template <typename Index, typename Color>
void LookUp(const TIEBitmap& indexes, TIEBitmap& picture, const std::vector<Color>& colors)
{
    const size_t mask = colors.size() - 1;
    for (int y = 0; y < picture.Height(); ++y)
        std::transform(indexes.Scanline<Index>(y), indexes.Scanline<Index>(y) + picture.Width(),
            picture.Scanline<Color>(y), [&](Index index) { return colors[index & mask]; });
}

template <typename Color> void Paint(const TIEBitmap& indexes, TIEBitmap& picture, const TDicomImage& image)
{
    std::vector<Color> colors(size_t(1) << image.BitsStored);
    for (size_t sample = 0; sample < colors.size(); ++sample) {
        const auto level = [&](const TDicomColorTable& table) {
            const int64_t index = image.ValueOf(int64_t(sample)) - table.FirstMapped;
            const uint16_t entry = table.Entries[size_t(std::clamp<int64_t>(index, 0, std::ssize(table.Entries) - 1))];
            return decltype(Color::r)(sizeof(Color::r) == 1 ? entry / 257 : entry);
        };
        colors[sample].r = level(image.Palette[0]);
        colors[sample].g = level(image.Palette[1]);
        colors[sample].b = level(image.Palette[2]);
    }
    if (indexes.PixelFormat() == ie8g)
        LookUp<uint8_t>(indexes, picture, colors);
    else
        LookUp<uint16_t>(indexes, picture, colors);
}

} // namespace

TDicomColorTable IEReadDicomColorTable(const TIEDicomTags& tags, uint16_t color, const TDicomImage& image)
{
    const auto value = [&](uint16_t redElement) {
        const TIEDicomTag* tag = tags.GetTag(0x0028, redElement + color);
        return tag ? tag->DataIn(false) : QByteArray();
    };
    const QByteArray described = value(RedDescriptor), plain = value(RedData), segmented = value(RedSegments);
    TByteReader descriptor(described);
    TDicomColorTable table;
    size_t count = descriptor.LE<uint16_t>();
    if (count == 0)
        count = size_t(1) << (descriptor.Failed() ? std::clamp(image.BitsAllocated, 1, 16) : 16);
    table.FirstMapped = image.IsSigned() ? descriptor.LE<int16_t>() : descriptor.LE<uint16_t>();
    const bool isShallow = descriptor.LE<uint16_t>() == 8;

    if (!segmented.isEmpty()) {
        TSegmentDecoder(table.Entries, count, isShallow).Decode(TByteReader(segmented), INT_MAX, false);
    } else {
        const bool hasBytes = isShallow && size_t(plain.size()) < count * 2; // some writers give each entry a word
        for (TByteReader data(plain); !data.AtEnd() && table.Entries.size() < count;)
            table.Entries.push_back(hasBytes ? data.Byte() : data.LE<uint16_t>());
    }
    table.Entries.resize(std::min(count, table.Entries.size()));
    if (isShallow && std::ranges::all_of(table.Entries, [](uint16_t entry) { return entry < 256; }))
        for (uint16_t& entry : table.Entries)
            entry = uint16_t(entry * 257);
    return table;
}

bool IEApplyDicomPalette(TIEBitmap& bitmap, const TDicomImage& image, bool deepColors, const TProgressRec& progress)
{
    if (std::ranges::any_of(image.Palette, [](const TDicomColorTable& table) { return table.Entries.empty(); }))
        return progress.AbortDamaged("its palette is missing");
    TIEBitmap picture;
    if (!IEAllocateDecoded(picture, bitmap.Width(), bitmap.Height(), deepColors ? ie48RGB : ie24RGB, progress))
        return false;
    if (deepColors)
        Paint<TRGB48>(bitmap, picture, image);
    else
        Paint<TRGB>(bitmap, picture, image);
    bitmap.SwitchTo(picture);
    return true;
}
