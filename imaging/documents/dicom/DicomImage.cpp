#include "imaging/documents/dicom/DicomImage.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/documents/dicom/DicomPalette.h"

namespace {

template <typename T> struct TField
{
    uint16_t Element; // of group 0028
    T TDicomImage::*Member;
    T Default;
};

using I = TDicomImage;

constexpr TField<int> Integers[] = { { 0x0002, &I::SamplesPerPixel, 1 }, { 0x0006, &I::PlanarConfiguration, 0 },
    { 0x0008, &I::FrameCount, 1 }, { 0x0010, &I::Height, 0 }, { 0x0011, &I::Width, 0 },
    { 0x0100, &I::BitsAllocated, 0 }, { 0x0101, &I::BitsStored, 0 }, { 0x0102, &I::HighBit, -1 },
    { 0x0103, &I::PixelRepresentation, 0 }, { 0x0106, &I::SmallestImagePixelValue, INT_MAX },
    { 0x0107, &I::LargestImagePixelValue, INT_MAX } };

constexpr TField<double> Decimals[] = { { 0x1050, &I::WindowCenter, DicomNotGiven },
    { 0x1051, &I::WindowWidth, DicomNotGiven }, { 0x1052, &I::RescaleIntercept, 0 }, { 0x1053, &I::RescaleSlope, 1 } };

} // namespace

void TDicomImage::TakeElements(const TIEDicomTags& tags, bool withItems)
{
    for (const auto& field : Integers)
        if (const int index = tags.IndexOf(0x0028, field.Element); index >= 0)
            this->*field.Member = IETrunc(tags.GetTagDecimal(index, field.Default));
    for (const auto& field : Decimals)
        if (const int index = tags.IndexOf(0x0028, field.Element); index >= 0)
            this->*field.Member = tags.GetTagDecimal(index, field.Default);
    if (tags.GetTag(0x0028, 0x0004))
        PhotometricInterpretation = tags.GetTagString(0x0028, 0x0004).trimmed().toUpper().toLatin1();
    if (tags.GetTag(0x0028, 0x1056))
        HasSigmoidWindow = tags.GetTagString(0x0028, 0x1056).trimmed() == u"SIGMOID";
    for (const TIEDicomTag& tag : tags) {
        constexpr uint32_t SharedFunctionalGroups = 0x5200'9229;
        if (withItems || tag.Key() == SharedFunctionalGroups)
            for (const TIEDicomTags& item : tag.Children)
                TakeElements(item, true);
    }
}

void TDicomImage::TakeTags(const TIEDicomTags& tags)
{
    TakeElements(tags, false);
    FrameCount = std::max(FrameCount, 1);
    if (BitsAllocated == 0)
        BitsAllocated = BitsStored;
    if (BitsStored == 0 || BitsStored > BitsAllocated)
        BitsStored = BitsAllocated;
    if (IsPalette())
        for (uint16_t color = 0; color < 3; ++color)
            Palette[color] = IEReadDicomColorTable(tags, color, *this);
}

// Wherever they stand in the items.
void TDicomImage::TakeFirstLevels(const TIEDicomItems& items)
{
    for (const auto& field : Decimals) {
        int index = 0;
        if (const TIEDicomTags* holder = TIEDicomTags().FindNestedTag(0x0028, field.Element, index, items))
            this->*field.Member = holder->GetTagDecimal(index, field.Default);
    }
}

void TDicomImage::TakeSoftcopyWindow(const TIEDicomTags& tags)
{
    if (const TIEDicomTag* sequence = tags.GetTag(0x0028, 0x3110))
        TakeFirstLevels(sequence->Children);
}

void TDicomImage::TakeFrame(const TIEDicomTags& tags, int index)
{
    const TIEDicomTag* const frames = tags.GetTag(0x5200, 0x9230);
    if (frames && size_t(index) < frames->Children.size())
        TakeFirstLevels({ frames->Children[size_t(index)] });
}
