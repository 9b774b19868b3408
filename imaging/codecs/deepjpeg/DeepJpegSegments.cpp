// The marker segments, ITU-T T.81 annex B.
#include "imaging/codecs/deepjpeg/DeepJpeg.h"
#include "imaging/io/streams/DecodingBudget.h"

#include <algorithm>

namespace {

constexpr uint8_t SOF0 = 0xC0, SOF1 = 0xC1, DHT = 0xC4, DAC = 0xCC, RST0 = 0xD0, SOI = 0xD8, EOI = 0xD9, SOS = 0xDA,
                  DQT = 0xDB, DRI = 0xDD, APP0 = 0xE0, APP14 = 0xEE;

int DivideUp(int dividend, int divisor)
{
    return (dividend + divisor - 1) / divisor;
}

} // namespace

TDeepJpegDecoder::TDeepJpegDecoder(QByteArrayView data, TProgressRec& progress)
    : fData(data, std::endian::big)
    , fProgress(progress)
{ }

bool TDeepJpegDecoder::ReadHeader()
{
    return (fData.BE<uint16_t>() == 0xFF00 + SOI && ReadSegmentsUpToScan() && fFrame.Process)
        || fProgress.AbortDamaged("its JPEG header can't be read");
}

bool TDeepJpegDecoder::ComponentsAreNamedRGB() const
{
    return std::ranges::equal(fComponents, std::string_view("RGB"), {}, &TComponent::Id);
}

// Stops behind the marker of the scan.
bool TDeepJpegDecoder::ReadSegmentsUpToScan()
{
    while (!fData.AtEnd()) {
        if (fData.Byte() != 0xFF)
            continue;
        uint8_t marker = fData.Byte();
        while (marker == 0xFF)
            marker = fData.Byte();
        if (marker == SOS || marker == EOI)
            return marker == SOS;
        if (marker <= 1 || (marker >= RST0 && marker <= SOI))
            continue;
        const TByteReader segment = fData.Next(fData.BE<uint16_t>() - size_t(2));
        if (segment.Failed() || !ReadSegment(marker, segment))
            return false;
    }
    return false;
}

bool TDeepJpegDecoder::ReadSegment(uint8_t marker, TByteReader segment)
{
    if (marker == DHT)
        return ReadHuffmanTables(segment);
    if (marker == DQT)
        return ReadQuantizationTables(segment);
    if ((marker & 0xF0) == SOF0 && marker != DAC)
        return ReadFrameHeader(marker, segment);
    if (marker == DRI)
        fRestartInterval = segment.BE<uint16_t>();
    else
        ReadApplicationSegment(marker, segment);
    return true;
}

bool TDeepJpegDecoder::ReadFrameHeader(uint8_t marker, TByteReader& segment)
{
    if (fFrame.Process)
        return false;
    fFrame.Process = marker;
    fFrame.Precision = segment.Byte();
    fFrame.Height = segment.BE<uint16_t>();
    fFrame.Width = segment.BE<uint16_t>();
    fComponents.resize(segment.Byte());
    for (TComponent& component : fComponents) {
        component.Id = segment.Byte();
        const int factors = segment.Byte();
        component.Across = factors >> 4;
        component.Down = factors & 15;
        component.Quantization = segment.Byte() & 3;
        if (component.Across < 1 || component.Across > 4 || component.Down < 1 || component.Down > 4)
            return false;
        fMostAcross = std::max(fMostAcross, component.Across);
        fMostDown = std::max(fMostDown, component.Down);
    }
    return !segment.Failed() && !fComponents.empty() && fFrame.Width > 0 && fFrame.Height > 0 && fFrame.Precision >= 2
        && fFrame.Precision <= 16;
}

bool TDeepJpegDecoder::ReadHuffmanTables(TByteReader& segment)
{
    while (segment.Left() > 17) {
        const size_t place = segment.Byte();
        if (place & ~size_t(0x13) || !fHuffman[place >> 4][place & 3].Read(segment))
            return false;
    }
    return true;
}

bool TDeepJpegDecoder::ReadQuantizationTables(TByteReader& segment)
{
    while (!segment.AtEnd()) {
        const size_t place = segment.Byte();
        for (float& step : fQuantization[place & 3])
            step = place >> 4 ? segment.BE<uint16_t>() : segment.Byte();
    }
    return !segment.Failed();
}

void TDeepJpegDecoder::ReadApplicationSegment(uint8_t marker, TByteReader& segment)
{
    const QByteArrayView name = segment.Bytes(5);
    if (marker == APP0 && name.startsWith("JFIF") && segment.Skip(2)) {
        const double scale = segment.Byte() == 2 ? 2.54 : 1;
        fFrame.DpiX = int(segment.BE<uint16_t>() * scale);
        fFrame.DpiY = int(segment.BE<uint16_t>() * scale);
        fFrame.IsYCbCr = true;
    } else if (marker == APP14 && name.startsWith("Adobe") && segment.Skip(6)) {
        fFrame.IsYCbCr = segment.Byte() != 0;
    }
}

bool TDeepJpegDecoder::ReadScanHeader(TScan& scan)
{
    TByteReader segment = fData.Next(fData.BE<uint16_t>() - size_t(2));
    for (int count = segment.Byte(); count > 0; --count) {
        const int id = segment.Byte(), tables = segment.Byte();
        const auto component = std::ranges::find_if(
            fComponents, [id](const TComponent& other) { return other.Id == id && !other.IsDecoded; });
        if (component == fComponents.end())
            return false;
        // Some writers define one table, and name another for each component.
        component->DCTable = fHuffman[0][tables >> 4 & 3].IsDefined() ? tables >> 4 & 3 : 0;
        component->ACTable = tables & 3;
        component->IsDecoded = true;
        scan.Components.push_back(&*component);
    }
    scan.Predictor = segment.Byte();
    segment.Skip(1);
    const int pointTransform = fFrame.IsLossless() ? segment.Byte() & 15 : 0;
    if (segment.Failed() || scan.Components.empty() || pointTransform >= fFrame.Precision)
        return false;
    for (TComponent* component : scan.Components)
        component->PointTransform = pointTransform;
    const TComponent& only = *scan.Components[0];
    scan.Columns = DivideUp(fFrame.Width * (scan.IsInterleaved() ? 1 : only.Across), fMostAcross * UnitSize());
    scan.Rows = DivideUp(fFrame.Height * (scan.IsInterleaved() ? 1 : only.Down), fMostDown * UnitSize());
    return true;
}

bool TDeepJpegDecoder::AllocateSamples()
{
    const int columns = DivideUp(fFrame.Width, fMostAcross * UnitSize()) * UnitSize();
    const int rows = DivideUp(fFrame.Height, fMostDown * UnitSize()) * UnitSize();
    double samples = 0;
    for (const TComponent& component : fComponents)
        samples += double(columns) * rows * component.Across * component.Down;
    if (!IEClaimDecoded(samples * sizeof(uint16_t), fProgress))
        return false;
    for (TComponent& component : fComponents) {
        component.Stride = size_t(columns * component.Across);
        component.Samples.resize(component.Stride * size_t(rows * component.Down));
    }
    return fHasSamples = true;
}

bool TDeepJpegDecoder::Decode()
{
    if (!fFrame.IsLossless() && fFrame.Process != SOF0 && fFrame.Process != SOF1)
        return fProgress.AbortUnsupported("progressive, hierarchical or arithmetic JPEG of more than 8 bits");
    if (!AllocateSamples())
        return false;
    do {
        TScan scan;
        if (!ReadScanHeader(scan) || !DecodeScan(scan))
            break;
        if (std::ranges::all_of(fComponents, &TComponent::IsDecoded))
            return true;
    } while (ReadSegmentsUpToScan());
    return fProgress.AbortDamaged("its JPEG data is faulty or cut off");
}

const uint16_t* TDeepJpegDecoder::Row(int index, int y)
{
    TComponent& component = fComponents[size_t(index)];
    const uint16_t* samples = &component.Samples[size_t(y * component.Down / fMostDown) * component.Stride];
    if (component.Across == fMostAcross && !component.PointTransform)
        return samples;
    component.FullRow.resize(size_t(fFrame.Width));
    for (int x = 0; x < fFrame.Width; ++x)
        component.FullRow[size_t(x)] =
            uint16_t(samples[x * component.Across / fMostAcross] << component.PointTransform);
    return component.FullRow.data();
}
