#include "imaging/codecs/psd/PsdLayers.h"

#include "imaging/codecs/psd/PsdChannels.h"
#include "imaging/codecs/psd/PsdText.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "platform/TextFile.h"

namespace {

constexpr uint32_t Key(const char (&text)[5])
{
    return uint32_t(text[0]) << 24 | uint32_t(text[1]) << 16 | uint32_t(text[2]) << 8 | uint32_t(text[3]);
}

struct TBlendMode
{
    uint32_t Key;
    TIERenderOperation Operation;
    bool IsSimilar = false; // other programs reach other colours with it
};

constexpr TBlendMode BlendModes[] = {
    { Key("norm"), ielNormal },
    { Key("diff"), ielSub },
    { Key("fdiv"), ielDiv, true },
    { Key("mul "), ielMul },
    { Key("lite"), ielMAX },
    { Key("dark"), ielMIN },
    { Key("scrn"), ielScreen },
    { Key("smud"), ielExclusion },
    { Key("over"), ielOverlay },
    { Key("hLit"), ielHardLight },
    { Key("sLit"), ielXFader },
    { Key("div "), ielColorEdge },
    { Key("idiv"), ielColorBurn },
    { Key("vLit"), ielGlow, true },
    { Key("pLit"), ielEat, true },
    { Key("lLit"), ielStamp },
    { Key("hue "), ielHue, true },
    { Key("sat "), ielSaturation, true },
    { Key("colr"), ielColor, true },
    { Key("lum "), ielLuminosity, true },
};

// What changes how a layer, or those below it, look: effects, vector masks, fills, artboards, and adjustments from
// levels to selective colour.
constexpr uint32_t UnreadBlocks[] = { Key("lrFX"), Key("lfx2"), Key("lmfx"), Key("vmsk"), Key("vsms"), Key("SoCo"),
    Key("GdFl"), Key("PtFl"), Key("artb"), Key("artd"), Key("abdd"), Key("levl"), Key("curv"), Key("expA"), Key("vibA"),
    Key("hue "), Key("hue2"), Key("blnc"), Key("blwh"), Key("phfl"), Key("mixr"), Key("clrL"), Key("nvrt"), Key("post"),
    Key("thrs"), Key("grdm"), Key("selc"), Key("brit") };

constexpr uint32_t TextBlocks[] = { Key("TySh"), Key("tySh") },
                   SmartObjectBlocks[] = { Key("SoLd"), Key("SoLE"), Key("PlLd"), Key("plLd") },
                   ShapeBlocks[] = { Key("vmsk"), Key("vsms") };

constexpr int TransparencyChannel = -1, MaskChannel = -2;
constexpr uint8_t Hidden = 2; // a layer's flag
constexpr uint8_t SwitchedOff = 2, WithParameters = 16; // a mask's: the parameters are its density and feather
constexpr QByteArrayView AllShades("\0\0\xFF\xFF", 4); // of a layer, or of those below it, are blended

struct TRectangle
{
    int Top = 0, Left = 0, Bottom = 0, Right = 0;
    void Read(TByteReader& reader)
    {
        for (int* side : { &Top, &Left, &Bottom, &Right })
            *side = reader.BE<int32_t>();
    }
    int64_t Width() const { return int64_t(Right) - Left; }
    int64_t Height() const { return int64_t(Bottom) - Top; }
    bool IsValid() const { return Width() > 0 && Height() > 0 && Width() <= 300'000 && Height() <= 300'000; }
};

struct TChannelRecord
{
    int Id = 0;
    int64_t Length = 0;
};

struct TLayerRecord
{
    TRectangle Rectangle, Mask;
    std::vector<TChannelRecord> Channels;
    uint32_t BlendKey = 0;
    uint8_t Opacity = 255, Clipping = 0, Flags = 0, MaskOutside = 0, MaskFlags = 0;
    std::vector<uint32_t> Blocks; // their keys
    bool HasUnreadBlocks = false;
    uint32_t GroupPart = 0; // of records that aren't layers but stand around those of a group
    QByteArray StoredName;
    QString Name;

    bool Read(TIEBufferedReadStream& input, const TPSDHeader& header);
    bool HasUnreadParts(bool isOwnFile) const;
    bool IsMasked() const { return Mask.IsValid() && !(MaskFlags & SwitchedOff); }
    bool HasOneOf(std::span<const uint32_t> keys) const
    {
        return std::ranges::find_first_of(Blocks, keys) != Blocks.end();
    }
    bool IsNamed(const QByteArray& name) const { return StoredName == name || Name.toUtf8() == name; }

private:
    void ReadExtraData(TByteReader extra);
};

void TLayerRecord::ReadExtraData(TByteReader extra)
{
    TByteReader mask = extra.Next(extra.BE<uint32_t>());
    if (mask.Size() >= 18) {
        Mask.Read(mask);
        MaskOutside = mask.Byte();
        MaskFlags = mask.Byte();
    }
    for (TByteReader ranges = extra.Next(extra.BE<uint32_t>()); ranges.Left() >= size_t(AllShades.size());)
        HasUnreadBlocks |= ranges.Bytes(size_t(AllShades.size())) != AllShades;
    const uint8_t length = extra.Byte();
    StoredName = extra.Bytes(length).toByteArray();
    Name = IEDecode8Bit(StoredName);
    extra.Skip(size_t(3 - length % 4)); // with its length byte it fills a multiple of 4
    while (extra.Left() >= 12) {
        extra.Skip(4); // signature
        const auto key = extra.BE<uint32_t>();
        TByteReader block = extra.Next((extra.BE<uint32_t>() + 1) & ~1u);
        Blocks.push_back(key);
        const bool isSwitchedOff = block.Data()
            && QByteArrayView(block.Data(), qsizetype(block.Size()))
                   .contains(QByteArrayView("masterFXSwitchbool\0", 19));
        HasUnreadBlocks |= std::ranges::count(UnreadBlocks, key) > 0 && !isSwitchedOff;
        if (key == Key("iOpa")) // of the layer without its effects
            HasUnreadBlocks |= block.Size() > 0 && TByteReader(block).Byte() < 255;
        if (key == Key("lsct"))
            GroupPart = block.BE<uint32_t>();
        if (key == Key("luni"))
            Name = IEReadPSDText(block); // all of it
    }
}

bool TLayerRecord::HasUnreadParts(bool isOwnFile) const
{
    const bool isGroup = GroupPart != 0;
    const auto* const mode = std::ranges::find(BlendModes, BlendKey, &TBlendMode::Key);
    const bool blendsOtherwise = mode == std::end(BlendModes) || (mode->IsSimilar && !isOwnFile);
    if (Flags & Hidden)
        return false;
    return HasUnreadBlocks || Clipping != 0 || (IsMasked() && MaskFlags & WithParameters)
        || (isGroup ? (BlendKey != Key("pass") && BlendKey != Key("norm")) || Opacity < 255 || IsMasked()
                    : blendsOtherwise);
}

bool TLayerRecord::Read(TIEBufferedReadStream& input, const TPSDHeader& header)
{
    constexpr int MostChannels = 56;
    const QByteArray start = input.Bytes(18);
    TByteReader reader(start);
    Rectangle.Read(reader);
    const int count = reader.BE<uint16_t>();
    if (reader.Failed() || count > MostChannels)
        return false;
    for (int i = 0; i < count; ++i) {
        const int id = input.BE<int16_t>();
        const auto length = header.IsLarge() ? input.BE<uint64_t>() : input.BE<uint32_t>();
        Channels.push_back({ id, int64_t(std::min<uint64_t>(length, uint64_t(input.Size()))) });
    }
    input.Skip(4); // signature
    BlendKey = input.BE<uint32_t>();
    Opacity = input.BE<uint8_t>();
    Clipping = input.BE<uint8_t>();
    Flags = input.BE<uint8_t>();
    input.Skip(1);
    const auto extraLength = input.BE<uint32_t>();
    if (input.OverPosition() || extraLength > input.Left())
        return false;
    ReadExtraData(TByteReader(input.Bytes(extraLength)));
    return true;
}

class TLayersReader
{
public:
    TLayersReader(TIEBufferedReadStream& input, const TPSDHeader& header, const TProgressRec& progress)
        : fInput(input)
        , fHeader(header)
        , fProgress(progress)
    { }

    bool ReadRecords(const TPSDLayersInfo& info);
    bool HasUnreadParts(bool isOwnFile) const
    {
        return std::ranges::any_of(fRecords, [=](const auto& record) { return record.HasUnreadParts(isOwnFile); });
    }
    TPSDContents Contents() const;
    void HideLayersOfHiddenGroups();
    bool ReadPixels(const QByteArray& onlyLayer, TIELayerList& layers);

private:
    std::unique_ptr<TIEImageLayer> ReadImage(const TLayerRecord& record, std::span<const TPSDChannel> channels);
    std::unique_ptr<TIEImageLayer> ReadMask(const TLayerRecord& record, const TPSDChannel& channel);
    std::vector<TPSDChannel> ReadChannels(
        const TLayerRecord& record, int64_t position, std::unique_ptr<TIEImageLayer>& mask);
    bool Step(int rows) { return fProgress.Step(fRowsDone + rows); }

    TIEBufferedReadStream& fInput;
    const TPSDHeader& fHeader;
    TProgressRec fProgress;
    std::vector<TLayerRecord> fRecords;
    int fRowsDone = 0;
    bool fIsComplete = true;
};

bool TLayersReader::ReadRecords(const TPSDLayersInfo& info)
{
    fInput.Seek(info.Position);
    for (int i = 0; i < info.Count; ++i) {
        TLayerRecord record;
        if (!record.Read(fInput, fHeader) || fInput.Position() > info.End)
            return false;
        fRecords.push_back(std::move(record));
    }
    HideLayersOfHiddenGroups();
    return true;
}

TPSDContents TLayersReader::Contents() const
{
    TPSDContents contents;
    for (const TLayerRecord& record : fRecords) {
        contents.Layers += record.GroupPart == 0;
        contents.HasGroups |= record.GroupPart != 0;
        contents.HasTexts |= record.HasOneOf(TextBlocks);
        contents.HasSmartObjects |= record.HasOneOf(SmartObjectBlocks);
        const bool isShape = record.HasOneOf(ShapeBlocks);
        contents.HasShapes |= isShape;
        contents.HasEffects |= record.HasUnreadBlocks && !isShape;
    }
    return contents;
}

// The record that closes a group comes first, the group's own one behind its layers.
void TLayersReader::HideLayersOfHiddenGroups()
{
    constexpr uint32_t OpenFolder = 1, ClosedFolder = 2, Divider = 3;
    std::vector<size_t> starts;
    for (size_t i = 0; i < fRecords.size(); ++i) {
        const TLayerRecord& group = fRecords[i];
        if (group.GroupPart == Divider)
            starts.push_back(i);
        if ((group.GroupPart != OpenFolder && group.GroupPart != ClosedFolder) || starts.empty())
            continue;
        for (size_t k = starts.back(); k < i && group.Flags & Hidden; ++k)
            fRecords[k].Flags |= Hidden;
        starts.pop_back();
    }
}

std::unique_ptr<TIEImageLayer> TLayersReader::ReadImage(
    const TLayerRecord& record, std::span<const TPSDChannel> channels)
{
    const TPSDPixelKind* const kind = IEPSDPixelKind(fHeader);
    const int width = int(record.Rectangle.Width()), height = int(record.Rectangle.Height());
    TIEBitmap bitmap;
    if (!kind || channels.empty())
        return nullptr;
    const int missingColors = std::max(kind->Colors - int(channels.size()), 0); // the others were claimed
    if (!IEClaimDecoded(width, height, missingColors * kind->Depth, fProgress)
        || !bitmap.Allocate(width, height, kind->Format))
        return nullptr;
    const std::vector<uint8_t> missing(channels.front().RowBytes);
    std::array<int, 4> colors;
    colors.fill(-1);
    int alpha = -1;
    for (size_t i = 0; i < channels.size(); ++i) {
        const int id = channels[i].Id;
        if (id >= 0 && id < kind->Colors)
            colors[size_t(id)] = int(i);
        else if (id == TransparencyChannel && kind->Depth >= 8)
            alpha = int(i);
    }
    if (alpha >= 0)
        bitmap.AlphaChannel().SetFull(false);
    TIEBitmap* const alphaPlane = bitmap.AlphaChannelOpt();
    fIsComplete &= IEDecodePSDRows(
        fInput, channels, height, [this](int rows) { return Step(rows); },
        [&](int y, const uint8_t* const* rows) {
            std::array<const uint8_t*, 4> ordered;
            for (size_t i = 0; i < ordered.size(); ++i)
                ordered[i] = colors[i] < 0 ? missing.data() : rows[colors[i]];
            kind->Store(ordered.data(), bitmap.Scanline(y), width);
            if (alphaPlane)
                IEStorePSDAlpha(rows[alpha], kind->Depth, alphaPlane->Scanline(y), width);
        });
    auto layer = std::make_unique<TIEImageLayer>(std::move(bitmap));
    layer->Name = record.Name;
    layer->PosX = record.Rectangle.Left;
    layer->PosY = record.Rectangle.Top;
    layer->Operation = IEPSDOperation(record.BlendKey);
    layer->Opacity = record.Opacity / 255.0;
    layer->Visible = !(record.Flags & Hidden);
    return layer;
}

std::unique_ptr<TIEImageLayer> TLayersReader::ReadMask(const TLayerRecord& record, const TPSDChannel& channel)
{
    const int width = int(record.Mask.Width()), height = int(record.Mask.Height());
    TIEBitmap bitmap;
    if (fHeader.Depth < 8 || !bitmap.Allocate(width, height, ie8g))
        return nullptr;
    fIsComplete &= IEDecodePSDRows(
        fInput, { &channel, 1 }, height, [this](int) { return !fProgress.Aborted(); },
        [&](int y, const uint8_t* const* rows) { IEStorePSDAlpha(rows[0], fHeader.Depth, bitmap.Scanline(y), width); });
    auto layer = std::make_unique<TIEImageLayer>(std::move(bitmap));
    layer->PosX = record.Mask.Left;
    layer->PosY = record.Mask.Top;
    layer->Visible = false;
    layer->IsMask = true;
    layer->MaskOutside = record.MaskOutside;
    layer->MaskEnabled = !(record.MaskFlags & SwitchedOff);
    return layer;
}

// Finds the channels of a layer; that of its mask is decoded.
std::vector<TPSDChannel> TLayersReader::ReadChannels(
    const TLayerRecord& record, int64_t position, std::unique_ptr<TIEImageLayer>& mask)
{
    std::vector<TPSDChannel> channels;
    for (const TChannelRecord& stored : record.Channels) {
        fInput.Seek(position);
        position += stored.Length;
        const TRectangle& rectangle = stored.Id == MaskChannel ? record.Mask : record.Rectangle;
        if (!rectangle.IsValid() || stored.Id < MaskChannel) // a second mask has another rectangle, and no use here
            continue;
        TPSDChannel channel;
        channel.Id = stored.Id;
        if (!IELocatePSDChannel(
                fInput, fHeader, int(rectangle.Width()), int(rectangle.Height()), stored.Length, channel, fProgress))
            fIsComplete = false;
        else if (stored.Id == MaskChannel)
            mask = ReadMask(record, channel);
        else
            channels.push_back(std::move(channel));
    }
    return channels;
}

bool TLayersReader::ReadPixels(const QByteArray& onlyLayer, TIELayerList& layers)
{
    const auto isWanted = [&](const TLayerRecord& record) {
        return record.Rectangle.IsValid() && (onlyLayer.isEmpty() || record.IsNamed(onlyLayer));
    };
    int64_t rows = 0;
    for (const TLayerRecord& record : fRecords)
        rows += isWanted(record) ? record.Rectangle.Height() : 0;
    fProgress.Start(int(std::min<int64_t>(rows, INT_MAX)));

    int64_t next = fInput.Position();
    for (const TLayerRecord& record : fRecords) {
        const int64_t position = next;
        for (const TChannelRecord& channel : record.Channels)
            next += channel.Length;
        if (!isWanted(record))
            continue;
        std::unique_ptr<TIEImageLayer> mask;
        const std::vector<TPSDChannel> channels = ReadChannels(record, position, mask);
        auto image = ReadImage(record, channels);
        if (fProgress.Aborted())
            return false;
        fRowsDone += int(record.Rectangle.Height());
        if (!image) {
            fIsComplete &= record.Channels.empty();
            continue;
        }
        layers.push_back(std::move(image));
        if (mask)
            layers.push_back(std::move(mask));
    }
    return fIsComplete;
}

// No more than there is.
int64_t ReadLength(TIEBufferedReadStream& input, bool has64Bits)
{
    const auto length = has64Bits ? input.BE<uint64_t>() : input.BE<uint32_t>();
    return int64_t(std::min<uint64_t>(length, uint64_t(input.Left())));
}

void ReadCount(TIEBufferedReadStream& input, int64_t length, TPSDLayersInfo& info)
{
    info.End = std::min(input.Position() + length, info.SectionEnd);
    const int count = input.BE<int16_t>();
    info.HasMergedAlpha = count < 0;
    info.Count = std::abs(count);
    info.Position = input.Position();
}

// With more than 8 bits a channel, the layers have a block of their own behind the mask information.
void FindDeepLayers(TIEBufferedReadStream& input, const TPSDHeader& header, TPSDLayersInfo& info)
{
    // Blocks whose length has 64 bits in large files.
    constexpr uint32_t LongBlocks[] = { Key("LMsk"), Key("Lr16"), Key("Lr32"), Key("Layr"), Key("Mt16"), Key("Mt32"),
        Key("Mtrn"), Key("Alph"), Key("FMsk"), Key("lnk2"), Key("FEid"), Key("FXid"), Key("PxSD") };
    input.Skip(ReadLength(input, false));
    while (input.Position() + 12 <= info.SectionEnd) {
        const auto signature = input.BE<uint32_t>(), key = input.BE<uint32_t>();
        if (signature != Key("8BIM") && signature != Key("8B64"))
            return;
        const bool isLayers = key == Key("Lr16") || key == Key("Lr32");
        const bool has64Bits = signature == Key("8B64") || std::ranges::find(LongBlocks, key) != std::end(LongBlocks);
        const int64_t length = ReadLength(input, header.IsLarge() && has64Bits);
        if (isLayers && length >= 2)
            return ReadCount(input, length, info);
        input.Skip((length + 3) & ~3);
    }
}

} // namespace

TIERenderOperation IEPSDOperation(uint32_t key)
{
    const auto found = std::ranges::find(BlendModes, key, &TBlendMode::Key);
    return found == std::end(BlendModes) ? ielNormal : found->Operation;
}

uint32_t IEPSDBlendKey(TIERenderOperation operation)
{
    const auto found = std::ranges::find(BlendModes, operation, &TBlendMode::Operation);
    return found == std::end(BlendModes) ? Key("norm") : found->Key;
}

TPSDLayersInfo IEReadPSDLayersInfo(TIEBufferedReadStream& input, const TPSDHeader& header)
{
    TPSDLayersInfo info;
    const int64_t sectionLength = ReadLength(input, header.IsLarge());
    info.SectionEnd = input.Position() + sectionLength;
    if (sectionLength == 0)
        return info;
    const int64_t layersLength = ReadLength(input, header.IsLarge());
    if (layersLength >= 2)
        ReadCount(input, layersLength, info);
    else if (header.Depth > 8)
        FindDeepLayers(input, header, info);
    return info;
}

bool IEHasUnreadPSDParts(
    TIEBufferedReadStream& input, const TPSDHeader& header, const TPSDLayersInfo& info, bool isOwnFile)
{
    TLayersReader reader(input, header, {});
    return info.Count > 0 && reader.ReadRecords(info) && reader.HasUnreadParts(isOwnFile);
}

TPSDContents IEReadPSDLayersContents(TIEBufferedReadStream& input, const TPSDHeader& header, const TPSDLayersInfo& info)
{
    TLayersReader reader(input, header, {});
    return info.Count > 0 && reader.ReadRecords(info) ? reader.Contents() : TPSDContents { .Layers = info.Count };
}

bool IEReadPSDLayers(TIEBufferedReadStream& input, const TPSDHeader& header, const TPSDLayersInfo& info,
    const TIOParams& params, const TProgressRec& progress, TIELayerList& layers)
{
    TLayersReader reader(input, header, progress);
    return info.Count == 0 || (reader.ReadRecords(info) && reader.ReadPixels(params.PSD_SelectLayer, layers));
}
