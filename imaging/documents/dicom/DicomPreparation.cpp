#include "imaging/documents/dicom/DicomPreparation.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/documents/dicom/DicomDataSet.h"
#include "imaging/io/params/DicomSyntaxes.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/Formats.h"

#include <QUuid>

namespace {

constexpr char SecondaryCapture[] = "1.2.840.10008.5.1.4.1.1.7";

struct TDepth
{
    int Samples, Bits;
    const char *WindowCenter, *WindowWidth;
};

constexpr TDepth Depths[] = { { 3, 8, "128", "255" }, { 1, 8, "128", "255" }, { 1, 16, "32768", "65535" },
    { 1, 32, "2147483648", "4294967296" } };

// Of group 0028: they tell how to show samples that reading has changed. Pixel ranges and padding, rescale, palettes,
// lookup tables, and the functional groups' window and rescale.
constexpr uint16_t SpentElements[] = { 0x0106, 0x0107, 0x0108, 0x0109, 0x0120, 0x0121, 0x1050, 0x1051, 0x1052, 0x1053,
    0x1055, 0x1056, 0x1101, 0x1102, 0x1103, 0x1201, 0x1202, 0x1203, 0x1221, 0x1222, 0x1223, 0x3000, 0x3010, 0x3110,
    0x9132, 0x9145 };

TIEDicomCompression WritableCompression(TIOParams& params)
{
    const QByteArray uid = params.DICOM_Tags().GetTagString(0x0002, 0x0010).trimmed().toLatin1();
    const TIEDicomCompression named = IEDicomCompressionOf(uid).value_or(iedcUncompressed);
    constexpr TIEDicomCompression Writable[] = { iedcUncompressed_BE, iedcRLE, iedcJPEG, iedcJPEG2000,
        iedcLosslessJPEG2000 };
    return std::ranges::count(Writable, named) ? named : iedcUncompressed;
}

const TDepth& CheckedDepth(const TIOParams& params)
{
    const auto* depth = std::ranges::find_if(Depths, [&](const TDepth& known) {
        return known.Samples == params.SamplesPerPixel && known.Bits == params.BitsPerSample;
    });
    if (depth == std::end(Depths))
        throw EIEException("DICOM saving: unsupported SamplesPerPixel and/or BitsPerSample");
    if (params.DICOM_Range != iedrAdjust)
        throw EIEException("DICOM_Range = iedrSetBlackWhite not supported for saving");
    if (params.Width > 65535 || params.Height > 65535)
        throw EIEException("DICOM saving: an image can't be wider or higher than 65535 pixels");
    return *depth;
}

void DeleteSpentTags(TIEDicomTags& tags)
{
    for (const uint16_t element : SpentElements)
        tags.DeleteTag(0x0028, element, true);
    for (const uint16_t functionalGroups : { uint16_t(0x9229), uint16_t(0x9230) })
        if (TIEDicomItems* items = tags.GetTagChildren(0x5200, functionalGroups))
            std::ranges::for_each(*items, DeleteSpentTags);
}

void CallDerived(TIEDicomTags& tags, uint16_t element)
{
    QStringList type = tags.GetTagString(0x0008, element).trimmed().split(u'\\');
    type[0] = "DERIVED";
    tags.SetTagString(0x0008, element, type.join(u'\\'));
}

void CallFramesDerived(TIEDicomTags& tags)
{
    constexpr uint16_t FrameType = 0x9007;
    if (tags.GetTag(0x0008, FrameType))
        CallDerived(tags, FrameType);
    for (int i = 0; i < tags.Count(); ++i)
        if (TIEDicomItems* items = tags.GetTagChildren(i))
            std::ranges::for_each(*items, CallFramesDerived);
}

// "2.25." and a UUID as a number: PS3.5, annex B.2.
QString NewUID()
{
    QByteArray digits;
    unsigned __int128 number = 0;
    for (const char byte : QUuid::createUuid().toRfc4122())
        number = number << 8 | uint8_t(byte);
    for (; number > 0; number /= 10)
        digits.prepend(char('0' + int(number % 10)));
    return "2.25." + digits;
}

// Archives know a picture by its number, and doctors must see that these aren't the samples of the machine.
void TellFromOriginal(TIEDicomTags& tags)
{
    constexpr uint16_t ImageType = 0x0008;
    tags.SetTagString(0x0008, 0x0018, NewUID());
    if (!tags.GetTag(0x0008, ImageType))
        tags.SetTagString(0x0008, ImageType, "DERIVED\\SECONDARY");
    CallDerived(tags, ImageType);
    for (const uint16_t functionalGroups : { uint16_t(0x9229), uint16_t(0x9230) })
        if (TIEDicomItems* items = tags.GetTagChildren(0x5200, functionalGroups))
            std::ranges::for_each(*items, CallFramesDerived);
}

void DescribeImage(TIOParams& params, const TDepth& depth, int imagesCount)
{
    TIEDicomTags& tags = params.DICOM_Tags();
    const TIEDicomCompression compression = params.DICOM_Compression();
    const int wanted = params.DICOM_BitsStored, stored = wanted > 0 && wanted <= depth.Bits ? wanted : depth.Bits;
    DeleteSpentTags(tags);
    tags.DeleteTag(0x2050, 0x0020); // the shape INVERSE
    const bool wasLossy = tags.GetTagString(0x0028, 0x2110).trimmed() == "01" || IEFormatOf(params.FileType).IsLossy;
    tags.SetTagString(0x0028, 0x2110, wasLossy || compression == iedcJPEG || compression == iedcJPEG2000 ? "01" : "00");
    // Readers take the colours of a JPEG stream from here.
    tags.SetTagString(0x0028, 0x0004,
        depth.Samples == 1            ? "MONOCHROME2"
            : compression == iedcJPEG ? "YBR_FULL_422"
                                      : "RGB");
    tags.SetTagString(0x0028, 0x0008, QString::number(imagesCount));
    const std::pair<uint16_t, int> numbers[] = { { 0x0002, depth.Samples },
        { 0x0006, depth.Samples == 3 && compression == iedcRLE }, { 0x0010, params.Height }, { 0x0011, params.Width },
        { 0x0100, depth.Bits }, { 0x0101, stored }, { 0x0102, stored - 1 }, { 0x0103, 0 } };
    for (const auto& [element, value] : numbers)
        tags.SetTagNumeric(0x0028, element, value);
    tags.SetTagString(0x0028, 0x1050, depth.WindowCenter);
    tags.SetTagString(0x0028, 0x1051, depth.WindowWidth);
}

// A compressed icon is in the transfer syntax of the file that it came from.
void DeleteCompressedIcon(TIEDicomTags& tags)
{
    const TIEDicomTag* icons = tags.GetTag(0x0088, 0x0200);
    int index = 0;
    const TIEDicomTags* icon = icons ? tags.FindNestedTag(0x7FE0, 0x0010, index, icons->Children) : nullptr;
    if (icon && IEIsEncapsulated(*icon->GetTag(index)))
        tags.DeleteTag(0x0088, 0x0200);
}

} // namespace

void IESetDicomMetaTags(TIEDicomTags& tags)
{
    constexpr uint16_t Meta = 0x0002; // a file begins with it; groups before it belong to messages between machines
    tags.Sort();
    while (tags.Count() > 0 && tags.GetTag(0)->Group < Meta)
        tags.DeleteTag(0);
    tags.SetTagNumeric(Meta, 0x0000, 0);
    tags.SetTagByteBuffer(Meta, 0x0001, QByteArrayView("\0\1", 2));
}

void IEPrepareDicomTags(TIOParams& params, int imagesCount)
{
    const TDepth* depth = imagesCount > 0 ? &CheckedDepth(params) : nullptr;
    TIEDicomTags& tags = params.DICOM_Tags();
    IESetDicomMetaTags(tags);
    params.SetDICOM_Compression(WritableCompression(params));
    if (depth) {
        DescribeImage(params, *depth, imagesCount);
        TellFromOriginal(tags);
    }
    DeleteCompressedIcon(tags);
    tags.DeleteGroup(0x7FE0);
    tags.DeleteGroup(0xFFFC); // padding, which belongs behind the pixels
    tags.DeleteGroup(0xFFFE);
    if (!tags.GetTag(0x0008, 0x0016))
        tags.SetTagString(0x0008, 0x0016, SecondaryCapture);
    const std::pair<uint16_t, uint16_t> copied[] = { { 0x0002, 0x0016 }, { 0x0003, 0x0018 } };
    for (const auto& [inMeta, inDataSet] : copied)
        if (tags.GetTag(0x0008, inDataSet))
            tags.SetTagString(0x0002, inMeta, tags.GetTagString(0x0008, inDataSet));
}
