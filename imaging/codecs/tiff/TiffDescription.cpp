#include "imaging/codecs/tiff/TiffDescription.h"

#include "imaging/codecs/tiff/TiffTags.h"
#include "imaging/io/annotations/ImagingAnnot.h"
#include "imaging/io/annotations/ZidarUdAnnot.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/metadata/ExifTagTables.h"
#include "imaging/io/metadata/ExifTags.h"
#include "imaging/io/metadata/Twins.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "imaging/io/tiff/TiffPage.h"

namespace {

// Numbers that share a unit, of which the record knows only inches.
constexpr int Lengths[] = { tagXResolution, tagYResolution, tagResolutionUnit, tagXPosition, tagYPosition };

TTIFFDirectory DescriptionOf(TIOParams& params, std::endian order)
{
    constexpr uint32_t Start = 8;
    TIETIFFIFDWriter directory(order);
    IEDescribeTIFFPage(directory, params);
    return IEReadTIFFPages(IEOpenTIFF(IETIFFHeader(order, Start) + directory.Layout(Start))).at(0);
}

bool IsSame(const TTIFFTag& one, const TTIFFTag& other);

bool IsSameDirectory(const TTIFFDirectory& one, const TTIFFDirectory& other)
{
    return std::ranges::equal(one.Tags, other.Tags, IsSame);
}

bool IsSame(const TTIFFTag& one, const TTIFFTag& other)
{
    return one.Code == other.Code && one.Type == other.Type && one.Count == other.Count
        && (one.SubIFDs.empty() ? one.Data() == other.Data()
                                : std::ranges::equal(one.SubIFDs, other.SubIFDs, IsSameDirectory));
}

} // namespace

void IEDescribeTIFFPage(TIETIFFIFDWriter& directory, TIOParams& params)
{
    if (params.EXIF_HasEXIFData) {
        IEWriteEXIFTags(directory, params);
    } else {
        for (const TTextTag& text : IEImageTexts)
            if (text.Tag != tagImageDescription)
                directory.WriteString(text.Tag, params.*text.Field);
        directory.WriteString(tagImageDescription, params.TIFF_ImageDescription);
    }
    for (const int tag : { int(tagXResolution), int(tagYResolution), int(tagResolutionUnit), int(tagOrientation) })
        directory.Remove(tag);
    directory.WriteSingleRational(tagXResolution, params.DpiX);
    directory.WriteSingleRational(tagYResolution, params.DpiY);
    directory.WriteSingleShort(tagResolutionUnit, 2);
    directory.WriteSingleShort(tagOrientation, params.TIFF_Orientation);

    directory.WriteString(tagDocumentName, params.TIFF_DocumentName);
    directory.WriteString(tagPageName, params.TIFF_PageName);
    if (params.TIFF_XPos != 0)
        directory.WriteSingleRational(tagXPosition, params.TIFF_XPos);
    if (params.TIFF_YPos != 0)
        directory.WriteSingleRational(tagYPosition, params.TIFF_YPos);
    directory.WriteSingleLong(tagNewSubfileType, uint32_t(params.TIFF_NewSubfileType));
    if (params.TIFF_PageNumber >= 0 || params.TIFF_PageCount >= 0)
        directory.WriteMultiShort(
            tagPageNumber, std::array { std::max(params.TIFF_PageNumber, 0), std::max(params.TIFF_PageCount, 0) });

    QByteArray iptc = params.IPTC_Info->SaveToStandardBuffer(false);
    iptc.resize((iptc.size() + 3) / 4 * 4, '\0');
    directory.WriteArrayOfByte(tagIPTC, ttLong, iptc);
    directory.WriteArrayOfByte(tagXMP, ttByte, IEXMPWithComment(params));
    if (params.ImagingAnnot_Assigned())
        directory.WriteArrayOfByte(tagImagingAnnot, ttByte, params.ImagingAnnot().SaveToStandardBuffer());
    directory.WriteArrayOfByte(IEIOSettings().ObjectsTIFFTag, ttByte, params.ZidarUdAnnot->SaveToBuffer());
    directory.WriteArrayOfByte(tagPhotoshopResources, ttByte, params.TIFF_PhotoshopImageResources);
}

void IEChangeTIFFDescription(TTIFFDirectory& page, TIOParams& was, TIOParams& params)
{
    const std::endian order = page.Source->Order();
    const TTIFFDirectory before = DescriptionOf(was, order), now = DescriptionOf(params, order);
    const auto differs = [&](int code) {
        const TTIFFTag *const old = before.Find(code), *const tag = now.Find(code);
        return old && tag ? !IsSame(*old, *tag) : old != tag;
    };
    const bool hasOtherLengths = std::ranges::any_of(Lengths, differs);
    const auto changes = [&](int code) {
        return std::ranges::count(Lengths, code) > 0 ? hasOtherLengths : differs(code);
    };
    for (const TTIFFTag& tag : before.Tags)
        if (changes(tag.Code))
            page.Remove(tag.Code);
    for (const TTIFFTag& tag : now.Tags)
        if (changes(tag.Code)) {
            page.Remove(tag.Code);
            page.Tags.push_back(tag);
        }
}
