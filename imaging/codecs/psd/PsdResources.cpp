#include "imaging/codecs/psd/PsdResources.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/psd/PsdText.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/PhotoshopResources.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/metadata/Twins.h"
#include "imaging/io/params/IOParams.h"
#include "platform/TextFile.h"

namespace {

constexpr uint32_t Signature = 0x3842494D; // "8BIM"

enum TResourceId : uint16_t {
    Resolution = 1005,
    ChannelNames = 1006,
    OldChannelDisplays = 1007,
    IPTC = 1028,
    Thumbnail = 1036,
    ColorProfile = 1039,
    UnicodeChannelNames = 1045,
    TransparencyIndex = 1047,
    VersionInfo = 1057,
    EXIF = 1058,
    XMP = 1060,
    ChannelDisplays = 1077
};

constexpr qsizetype ThumbnailHeader = 28;
constexpr size_t MostChannels = 56;
constexpr size_t DisplaySize = 13; // of a channel
constexpr uint32_t DisplayVersion = 1;
constexpr QStringView Writer = u"ZidarUd 15.0.0";

// What this program doesn't use, and no other field of the record tells.
bool IsPassedOn(uint16_t id, QByteArrayView)
{
    constexpr uint16_t WorkPath = 1025, GridAndGuides = 1032, CopyrightFlag = 1034, Address = 1035, AngleOfLight = 1037,
                       AltitudeOfLight = 1049, Slices = 1050, PrintScale = 1062, PixelAspectRatio = 1064,
                       FirstPath = 2000, ClippingPath = 2999;
    constexpr uint16_t PassedOn[] = { WorkPath, GridAndGuides, CopyrightFlag, Address, AngleOfLight, AltitudeOfLight,
        Slices, PrintScale, PixelAspectRatio };
    return std::ranges::find(PassedOn, id) != std::end(PassedOn) || (id >= FirstPath && id <= ClippingPath);
}

struct TResources
{
    TIOParams& Params;
    TPSDResourceInfo Info;
    QByteArray Thumbnail; // wins over the one in the EXIF data

    void Read(uint16_t id, QByteArrayView data);

private:
    void ReadResolution(TByteReader data);
    void ReadEXIF(QByteArrayView data);
    void ReadVersion(TByteReader data);
    void ReadChannelNames(TByteReader data);
    void ReadUnicodeChannelNames(TByteReader data);
    void ReadChannelDisplays(TByteReader data, size_t start, size_t padding);
    TPSDChannelInfo& Channel(size_t index);
};

void TResources::ReadResolution(TByteReader data)
{
    const uint32_t horizontal = data.BE<uint32_t>() >> 16; // 16.16 fixed point
    data.Skip(4);
    const uint32_t vertical = data.BE<uint32_t>() >> 16;
    data.Skip(4);
    if (data.Failed())
        return;
    Params.DpiX = int(horizontal);
    Params.DpiY = int(vertical);
}

void TResources::ReadEXIF(QByteArrayView data)
{
    const int dpiX = Params.DpiX, dpiY = Params.DpiY;
    if (Params.GetMetaData && IELoadEXIFFromBuffer(data.toByteArray(), Params, false)) {
        Params.DpiX = dpiX;
        Params.DpiY = dpiY;
    }
}

void TResources::ReadVersion(TByteReader data)
{
    if (data.Size() < 5)
        return;
    data.Skip(sizeof(uint32_t));
    Params.PSD_HasMergedImage = data.Byte() != 0;
    Info.IsOwnFile = IEReadPSDText(data) == Writer;
}

TPSDChannelInfo& TResources::Channel(size_t index)
{
    Info.Channels.resize(std::max(Info.Channels.size(), index + 1));
    return Info.Channels[index];
}

void TResources::ReadChannelNames(TByteReader data)
{
    for (size_t i = 0; i < MostChannels && !data.AtEnd(); ++i)
        if (const QByteArrayView name = data.Bytes(data.Byte()); Channel(i).Name.isEmpty())
            Channel(i).Name = IEDecode8Bit(name);
}

void TResources::ReadUnicodeChannelNames(TByteReader data)
{
    for (size_t i = 0; i < MostChannels && !data.AtEnd(); ++i)
        Channel(i).Name = IEReadPSDText(data);
}

void TResources::ReadChannelDisplays(TByteReader data, size_t start, size_t padding)
{
    data.Skip(start);
    for (size_t i = 0; i < MostChannels && data.Left() >= DisplaySize + padding; ++i) {
        Channel(i).Display = data.Bytes(DisplaySize).toByteArray();
        data.Skip(padding);
    }
}

void TResources::Read(uint16_t id, QByteArrayView data)
{
    switch (id) {
    case Resolution:
        return ReadResolution(TByteReader(data));
    case IPTC:
        Params.IPTC_Info->LoadFromStandardBuffer(data);
        break;
    case ::Thumbnail:
        if (data.size() > ThumbnailHeader)
            Thumbnail = data.sliced(ThumbnailHeader).toByteArray();
        break;
    case ColorProfile:
        if (!data.isEmpty())
            Params.InputICCProfile().LoadFromBuffer(data.toByteArray());
        break;
    case TransparencyIndex:
        if (data.size() >= 2)
            Info.TransparentIndex = IELoadBE16(data.data());
        break;
    case ::ChannelNames:
        return ReadChannelNames(TByteReader(data));
    case UnicodeChannelNames:
        return ReadUnicodeChannelNames(TByteReader(data));
    case OldChannelDisplays:
        return ReadChannelDisplays(TByteReader(data), 0, 1);
    case ChannelDisplays:
        return ReadChannelDisplays(TByteReader(data), sizeof DisplayVersion, 0);
    case VersionInfo:
        return ReadVersion(TByteReader(data));
    case EXIF:
        return ReadEXIF(data);
    case XMP:
        Params.XMP_Info = data.toByteArray();
        break;
    default:
        break;
    }
}

void Append(QByteArray& section, uint16_t id, const QByteArray& data)
{
    char header[12] = {};
    IEStoreBE32(header, Signature);
    IEStoreBE16(header + 4, id);
    IEStoreBE32(header + 8, uint32_t(data.size())); // behind an empty name
    section.append(header, sizeof header).append(data);
    if (data.size() % 2)
        section.append('\0');
}

QByteArray ResolutionData(const TIOParams& params)
{
    QByteArray data;
    for (const int dpi : { params.DpiX, params.DpiY }) {
        IEAppendBE(data, uint32_t(dpi) << 16);
        IEAppendBE(data, uint16_t(1)); // per inch
        IEAppendBE(data, uint16_t(1)); // sizes are shown in inches
    }
    return data;
}

QByteArray ThumbnailData(const TIOParams& params)
{
    const TIEBitmap* const bitmap = params.EXIF_Bitmap.get();
    const QByteArray jpeg = bitmap && !bitmap->IsEmpty() ? params.EXIF_Bitmap.Stored(1) : QByteArray();
    if (jpeg.isEmpty())
        return {};
    const auto width = uint32_t(bitmap->Width()), height = uint32_t(bitmap->Height());
    QByteArray data;
    for (const uint32_t value : { 1u, width, height, width * 3, width * height * 3, uint32_t(jpeg.size()) })
        IEAppendBE(data, value);
    IEAppendBE(data, uint16_t(24)); // bits of a pixel
    IEAppendBE(data, uint16_t(1));
    return data + jpeg;
}

void AppendChannels(QByteArray& section, const std::vector<TPSDChannelInfo>& channels)
{
    constexpr qsizetype LongestName = 255;
    const QByteArray selection("\0\0\xFF\xFF\0\0\0\0\0\0\0\x32\1", DisplaySize); // shown as a red veil
    QByteArray names, unicodeNames, displays;
    IEAppendBE(displays, DisplayVersion);
    for (const TPSDChannelInfo& channel : channels) {
        const QByteArray name = channel.Name.toLatin1().left(LongestName);
        names += char(name.size()) + name;
        IEAppendPSDText(unicodeNames, channel.Name + QChar(0));
        displays += channel.Display.isEmpty() ? selection : channel.Display;
    }
    if (channels.empty())
        return;
    Append(section, ChannelNames, names);
    Append(section, UnicodeChannelNames, unicodeNames);
    Append(section, ChannelDisplays, displays);
}

QByteArray VersionData(const TIOParams& params)
{
    QByteArray data;
    IEAppendBE(data, uint32_t(1));
    IEAppendBE(data, uint8_t(params.PSD_HasMergedImage));
    IEAppendPSDText(data, Writer);
    IEAppendPSDText(data, u"ZidarUd 15.0.0 2026"); // who can read it
    IEAppendBE(data, uint32_t(1));
    return data;
}

} // namespace

TPSDResourceInfo IEReadPSDResources(QByteArrayView section, TIOParams& params)
{
    TResources resources { params, {}, {} };
    params.TIFF_PhotoshopImageResources = IEKeepResources(section, [&](uint16_t id, QByteArrayView data) {
        resources.Read(id, data);
        return IsPassedOn(id, data);
    });
    if (!resources.Thumbnail.isEmpty())
        params.EXIF_Bitmap.SetStored(resources.Thumbnail, 1);
    return resources.Info;
}

QByteArray IEBuildPSDResources(TIOParams& params, const QByteArray& profile, const TPSDResourceInfo& info)
{
    QByteArray section;
    Append(section, Resolution, ResolutionData(params));
    AppendChannels(section, info.Channels);
    if (info.TransparentIndex >= 0) {
        QByteArray index;
        IEAppendBE(index, uint16_t(info.TransparentIndex));
        Append(section, TransparencyIndex, index);
    }
    const auto appendExisting = [&](TResourceId id, const QByteArray& data) {
        if (!data.isEmpty())
            Append(section, id, data);
    };
    appendExisting(IPTC, params.IPTC_Info->SaveToStandardBuffer(false));
    appendExisting(ColorProfile, profile);
    appendExisting(Thumbnail, ThumbnailData(params));
    Append(section, VersionInfo, VersionData(params));
    appendExisting(XMP, IEXMPWithComment(params));
    if (params.EXIF_HasEXIFData)
        appendExisting(EXIF, BuildExifBlock(params, false));
    return section + IEKeepResources(params.TIFF_PhotoshopImageResources, IsPassedOn);
}
