#include "imaging/codecs/psd/PsdChannels.h"
#include "imaging/codecs/psd/PsdCodec.h"
#include "imaging/codecs/psd/PsdLayers.h"
#include "imaging/codecs/psd/PsdResources.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/DecodingBudget.h"

#include <QIODevice>

namespace {

struct TPSDReaderContext
{
    TIEBufferedReadStream Stream;
    TIOParams& IOParams;
    TProgressRec& Progress;
    TPSDHeader Header = {};
    std::array<TRGB, 256> ColorMap = {};
    TPSDResourceInfo Resources = {};
    TPSDLayersInfo LayersInfo = {};
    std::vector<TPSDChannel> MergedChannels = {};

    bool ReadStart();
    bool ReadLayers(TIELayerList& layers);
    bool ReadMergedImage(TIEBitmap& bitmap);
    void ReadSavedChannels();
    void FinishColors(TIEBitmap& bitmap);
    bool HasMergedAlpha(const TPSDPixelKind& kind) const;

private:
    void ReadColorMap();
    void LocateMergedImage();
    void SetPalette(TIEBitmap& bitmap) const;
};

void TPSDReaderContext::ReadColorMap()
{
    constexpr uint32_t PaletteSize = 768;
    const auto length = Stream.BE<uint32_t>();
    if (length != PaletteSize) {
        Stream.Skip(length);
        return;
    }
    const QByteArray colors = Stream.Bytes(PaletteSize); // all reds, all greens, all blues
    for (size_t i = 0; i < ColorMap.size() && colors.size() == PaletteSize; ++i)
        ColorMap[i] = { uint8_t(colors[qsizetype(i) + 512]), uint8_t(colors[qsizetype(i) + 256]),
            uint8_t(colors[qsizetype(i)]) };
}

// Everything before the layers.
bool TPSDReaderContext::ReadStart()
{
    constexpr int DefaultDpi = 96;
    uint8_t bytes[TPSDHeader::Size];
    if (Stream.Read(bytes, sizeof bytes) != sizeof bytes || !Header.Read(bytes))
        return false;
    IOParams.ImageCount = 1;
    IOParams.Width = IOParams.OriginalWidth = Header.Columns;
    IOParams.Height = IOParams.OriginalHeight = Header.Rows;
    IOParams.BitsPerSample = Header.Depth;
    IOParams.SamplesPerPixel = Header.Channels;
    IOParams.DpiX = IOParams.DpiY = DefaultDpi;
    IOParams.PSD_HasMergedImage = true;
    IOParams.PSD_LargeDocumentFormat = Header.IsLarge();
    IOParams.PSD_SavedChannels.reset();
    IOParams.FreeInputICCProfile();
    ReadColorMap();
    IOParams.ColorMap.clear();
    if (Header.Mode == iepsdIndexed)
        IOParams.ColorMap.assign(ColorMap.begin(), ColorMap.end());
    Resources = IEReadPSDResources(Stream.Bytes(Stream.BE<uint32_t>()), IOParams);
    return true;
}

void TPSDReaderContext::SetPalette(TIEBitmap& bitmap) const
{
    if (bitmap.PixelFormat() != ie8p)
        return;
    bitmap.SetPalette(ColorMap);
    const int transparent = Resources.TransparentIndex;
    if (transparent < 0 || transparent > 255)
        return;
    std::vector<uint8_t> alpha(size_t(bitmap.Width()));
    for (int y = 0; y < bitmap.Height(); ++y) {
        const uint8_t* row = bitmap.Scanline(y);
        std::transform(row, row + bitmap.Width(), alpha.begin(),
            [transparent](uint8_t index) { return uint8_t(index == transparent ? 0 : 255); });
        bitmap.SetAlphaRow(y, alpha.data());
    }
}

bool TPSDReaderContext::ReadLayers(TIELayerList& layers)
{
    const bool isComplete = IEReadPSDLayers(Stream, Header, LayersInfo, IOParams, Progress, layers);
    for (const auto& layer : layers) {
        SetPalette(*layer->Bitmap());
        if (!layer->IsMask)
            FinishColors(*layer->Bitmap());
    }
    return isComplete;
}

// A further channel is a saved selection or an ink, unless the layers say that it is the transparency; without layers,
// unless nothing else is told of it.
bool TPSDReaderContext::HasMergedAlpha(const TPSDPixelKind& kind) const
{
    const std::vector<TPSDChannelInfo>& told = Resources.Channels;
    const int further = Header.Channels - kind.Colors;
    return kind.HasAlpha && further > 0
        && (LayersInfo.HasMergedAlpha
            || (LayersInfo.Count == 0 && (int(told.size()) < further || told.front().IsTransparency())));
}

// Once: all of it may have to be inflated.
void TPSDReaderContext::LocateMergedImage()
{
    if (!MergedChannels.empty())
        return;
    Stream.Seek(LayersInfo.SectionEnd);
    MergedChannels = IELocatePSDMergedImage(Stream, Header, Progress);
}

void TPSDReaderContext::ReadSavedChannels()
{
    const TPSDPixelKind* const kind = IEPSDPixelKind(Header);
    if (!kind || !IOParams.GetMetaData || !IEHasPSDSavedChannels(Header, kind->Colors, HasMergedAlpha(*kind)))
        return;
    LocateMergedImage();
    IOParams.PSD_SavedChannels =
        IETakePSDSavedChannels(Stream, Header, MergedChannels, Resources.Channels, kind->Colors, HasMergedAlpha(*kind));
}

// RGB files with transparency hold colours that are mixed with white.
template <typename T> void TakeWhiteOut(T* samples, int count, const uint8_t* alpha, int width)
{
    constexpr int White = std::numeric_limits<T>::max();
    for (int x = 0; x < width; ++x, samples += count)
        if (const int a = alpha[x]; a != 0 && a != 255)
            for (int i = 0; i < count; ++i)
                samples[i] = T(std::max<int64_t>(0, White - (int64_t(White - samples[i]) * 255 + a / 2) / a));
}

void TakeWhiteOut(TIEBitmap& bitmap, int y, const uint8_t* alpha)
{
    constexpr int Colors = 3;
    if (bitmap.PixelFormat() == ie48RGB)
        TakeWhiteOut(bitmap.Scanline<uint16_t>(y), Colors, alpha, bitmap.Width());
    else if (bitmap.PixelFormat() == ie24RGB)
        TakeWhiteOut(bitmap.Scanline<uint8_t>(y), Colors, alpha, bitmap.Width());
}

// False when it isn't all there.
bool TPSDReaderContext::ReadMergedImage(TIEBitmap& bitmap)
{
    const TPSDPixelKind* const kind = IEPSDPixelKind(Header);
    if (!kind)
        return Progress.AbortUnsupported("PSD of this colour mode and depth");
    if (!IEClaimDecoded(
            Header.Columns, Header.Rows, Header.Depth * std::min(Header.Channels, kind->Colors + 1), Progress))
        return false;
    LocateMergedImage();
    std::vector<TPSDChannel>& channels = MergedChannels;
    if (channels.size() < size_t(kind->Colors))
        return false;
    const bool hasAlpha = HasMergedAlpha(*kind);
    channels.resize(size_t(kind->Colors) + hasAlpha);
    bitmap.RemoveAlphaChannel();
    if (!bitmap.Allocate(Header.Columns, Header.Rows, kind->Format))
        return Header.Columns > 0 && Header.Rows > 0 && Progress.AbortNoMemory();
    if (hasAlpha)
        bitmap.AlphaChannel().SetFull(false);
    Progress.Start(Header.Rows);
    const bool isComplete = IEDecodePSDRows(
        Stream, channels, Header.Rows, [this](int rows) { return Progress.Step(rows); },
        [&](int y, const uint8_t* const* rows) {
            kind->Store(rows, bitmap.Scanline(y), Header.Columns);
            if (!hasAlpha)
                return;
            uint8_t* const alpha = bitmap.AlphaChannelOpt()->Scanline(y);
            IEStorePSDAlpha(rows[kind->Colors], Header.Depth, alpha, Header.Columns);
            if (LayersInfo.HasMergedAlpha)
                TakeWhiteOut(bitmap, y, alpha);
        });
    SetPalette(bitmap);
    return isComplete;
}

void TPSDReaderContext::FinishColors(TIEBitmap& bitmap)
{
    if (!IOParams.NativePixelFormat && bitmap.PixelFormat() != ie1g) {
        if (!IEClaimDecoded(bitmap.Width(), bitmap.Height(), std::max(24 - bitmap.BitCount(), 0), Progress))
            return;
        const bool areMixed = bitmap.PixelFormat() == ieCMYK || bitmap.PixelFormat() == ieCIELab;
        if (areMixed && IOParams.EnableCMS && IOParams.InputICCProfile_Assigned()
            && IOParams.InputICCProfile().ConvertBitmap(bitmap, ie24RGB, IOParams.OutputICCProfile()))
            return bitmap.ColorProfile.reset();
        bitmap.SetPixelFormat(ie24RGB);
    }
    IEFinishColors(bitmap, IOParams);
}

void ReadImage(TPSDReaderContext& context, TIEBitmap& bitmap, TIELayerList* wantedLayers)
{
    TIOParams& params = context.IOParams;
    if (params.GetThumbnail && params.EXIF_Bitmap) {
        bitmap.AssignEx(*params.EXIF_Bitmap);
        params.SetOrientationApplied(); // a thumbnail is kept upright
        return;
    }
    context.LayersInfo = IEReadPSDLayersInfo(context.Stream, context.Header);
    params.PSD_HasPremultipliedAlpha = context.LayersInfo.HasMergedAlpha;
    context.ReadSavedChannels();

    const bool mergeLayers = !params.PSD_HasMergedImage || !params.PSD_SelectLayer.isEmpty();
    params.PSD_LayersAreUnread = wantedLayers
        && IEHasUnreadPSDParts(context.Stream, context.Header, context.LayersInfo, context.Resources.IsOwnFile);
    if (params.PSD_LayersAreUnread && !mergeLayers)
        wantedLayers = nullptr;
    TIELayerList ownLayers;
    TIELayerList& layers = wantedLayers ? *wantedLayers : ownLayers;
    const bool replaceImage = wantedLayers || mergeLayers;
    const bool isComplete = !replaceImage || context.ReadLayers(layers);
    if (replaceImage && !layers.empty()) {
        if (!isComplete)
            context.Progress.AbortDamaged("a layer is incomplete");
        if (!wantedLayers && IEClaimDecoded(context.Header.Columns, context.Header.Rows, 32, context.Progress)) {
            TIEBitmap merged = IEMergeLayers(layers, context.Header.Columns, context.Header.Rows);
            bitmap.SwitchTo(merged);
            bitmap.ColorProfile = layers.front()->Bitmap()->ColorProfile;
        }
        return;
    }
    if (context.Progress.Aborted())
        return;
    if (!params.PSD_SelectLayer.isEmpty())
        context.Progress.Abort(QStringLiteral("The file has no layer of this name."));
    else if (!context.ReadMergedImage(bitmap))
        context.Progress.AbortDamaged("its pixels are incomplete");
    if (bitmap.IsEmpty())
        return;
    context.FinishColors(bitmap);
}

void Read(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly,
    TIELayerList* layers)
{
    constexpr int BufferSize = 65536;
    TPSDReaderContext context {
        .Stream = TIEBufferedReadStream(stream, BufferSize, true), .IOParams = params, .Progress = progress
    };
    if (!context.ReadStart())
        progress.AbortDamaged("its header can't be read");
    else if (!paramsOnly)
        ReadImage(context, bitmap, layers);
    const bool hasLayers = layers && !layers->empty(); // which stay as they are
    if (params.EnableAdjustOrientation && !paramsOnly && !hasLayers && !bitmap.IsEmpty())
        IETurnUpright(bitmap, params);
}

} // namespace

bool IsPSDStream(QIODevice& stream)
{
    uint8_t bytes[TPSDHeader::Size];
    return stream.peek(reinterpret_cast<char*>(bytes), sizeof bytes) == sizeof bytes && TPSDHeader().Read(bytes);
}

TPSDContents IEReadPSDContents(QIODevice& stream)
{
    TIOParams params;
    TProgressRec progress;
    TPSDReaderContext context { .Stream = TIEBufferedReadStream(stream), .IOParams = params, .Progress = progress };
    if (!context.ReadStart())
        return {};
    context.LayersInfo = IEReadPSDLayersInfo(context.Stream, context.Header);
    TPSDContents contents = IEReadPSDLayersContents(context.Stream, context.Header, context.LayersInfo);
    contents.HasInks = context.Header.Mode == iepsdCMYK;
    const TPSDPixelKind* const kind = IEPSDPixelKind(context.Header);
    contents.HasSavedSelections = kind && context.Header.Channels > kind->Colors + context.HasMergedAlpha(*kind);
    return contents;
}

void ReadPSDStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    Read(stream, bitmap, params, progress, paramsOnly, nullptr);
}

void ReadPSDLayers(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, TIELayerList& layers)
{
    const TIEBudgetScope budget(stream, progress);
    Read(stream, bitmap, params, progress, false, &layers);
}
