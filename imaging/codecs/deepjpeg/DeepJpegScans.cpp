// The coded data of a scan.
#include "imaging/codecs/deepjpeg/DeepJpeg.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// T.81, table H.1.
template <int Predictor> int Predict(int left, int above, int corner)
{
    const int predictions[] = { 0, left, above, corner, left + above - corner, left + ((above - corner) >> 1),
        above + ((left - corner) >> 1), (left + above) >> 1 };
    return predictions[Predictor];
}

using TBlock = std::array<std::array<float, 8>, 8>;

constexpr std::array<uint8_t, 64> Zigzag = [] {
    std::array<uint8_t, 64> places = {};
    size_t next = 0;
    for (int diagonal = 0; diagonal < 15; ++diagonal)
        for (int i = std::max(0, diagonal - 7); i <= std::min(diagonal, 7); ++i)
            places[next++] = uint8_t(diagonal % 2 ? i * 8 + diagonal - i : (diagonal - i) * 8 + i);
    return places;
}();

// By frequency, then by position: T.81, A.3.3.
TBlock Cosines()
{
    TBlock cosines;
    for (size_t u = 0; u < 8; ++u)
        for (size_t x = 0; x < 8; ++x)
            cosines[u][x] =
                float(std::cos(double((2 * x + 1) * u) * std::numbers::pi / 16) * (u ? 0.5 : 0.125 * std::sqrt(8)));
    return cosines;
}

// The inverse transform of one block. Its rows are transformed as the coefficients come, since most are zero.
class TInverseDCT
{
public:
    explicit TInverseDCT(const TBlock& cosines)
        : fCosines(cosines)
    { }

    void Add(size_t zigzagIndex, float coefficient)
    {
        const size_t v = Zigzag[zigzagIndex] / 8, u = Zigzag[zigzagIndex] % 8;
        for (size_t x = 0; x < 8; ++x)
            fRows[v][x] += coefficient * fCosines[u][x];
        fRowsUsed = std::max(fRowsUsed, v + 1);
    }

    void Store(uint16_t* samples, size_t stride, int precision) const
    {
        const float highest = float((1 << precision) - 1);
        for (size_t y = 0; y < 8; ++y, samples += stride) {
            std::array<float, 8> row;
            row.fill(highest / 2 + 1); // the level shift, and a half for rounding
            for (size_t v = 0; v < fRowsUsed; ++v)
                for (size_t x = 0; x < 8; ++x)
                    row[x] += fCosines[v][y] * fRows[v][x];
            for (size_t x = 0; x < 8; ++x)
                samples[x] = uint16_t(std::min(std::max(row[x], 0.f), highest));
        }
    }

private:
    const TBlock& fCosines;
    TBlock fRows = {};
    size_t fRowsUsed = 0;
};

// Where a sample or block lies in its component, and where the first of its restart interval.
struct TUnitPlace
{
    int X, Y;
    int FirstX, FirstY;
    bool IsFirst() const { return X == FirstX && Y == FirstY; }
};

} // namespace

template <typename DecodeUnit> bool TDeepJpegDecoder::ForEachUnit(const TScan& scan, const DecodeUnit& decode)
{
    TJpegBitReader bits(fData.Data() + fData.Position(), fData.Data() + fData.Size());
    const int64_t interval = fRestartInterval ? fRestartInterval : INT64_MAX;
    const bool isInterleaved = scan.IsInterleaved();
    TComponent& only = *scan.Components[0];
    int64_t untilRestart = interval;
    int firstColumn = 0, firstRow = 0;
    fProgress.Start(scan.Rows);
    for (int row = 0; row < scan.Rows; ++row) {
        for (int column = 0; column < scan.Columns; ++column, --untilRestart) {
            if (untilRestart == 0) {
                bits.Restart();
                untilRestart = interval;
                firstColumn = column;
                firstRow = row;
            }
            if (!isInterleaved) {
                decode(bits, only, TUnitPlace { column, row, firstColumn, firstRow });
                continue;
            }
            for (TComponent* component : scan.Components)
                for (int y = 0, down = component->Down; y < down; ++y)
                    for (int x = 0, across = component->Across; x < across; ++x)
                        decode(bits, *component,
                            TUnitPlace { column * across + x, row * down + y, firstColumn * across, firstRow * down });
        }
        if (bits.Failed() || !fProgress.Step(row + 1))
            return false;
    }
    return fData.Seek(size_t(bits.NextMarker() - fData.Data()));
}

template <int Predictor> bool TDeepJpegDecoder::DecodeLossless(const TScan& scan)
{
    const int middle = 1 << (fFrame.Precision - scan.Components[0]->PointTransform - 1);
    return ForEachUnit(scan, [&](TJpegBitReader& bits, TComponent& component, const TUnitPlace& place) {
        uint16_t* sample = component.Samples.data() + size_t(place.Y) * component.Stride + size_t(place.X);
        int prediction;
        if (place.Y == place.FirstY)
            prediction = place.X == place.FirstX ? middle : sample[-1];
        else if (const uint16_t* above = sample - component.Stride; place.X == 0)
            prediction = *above;
        else
            prediction = Predict<Predictor>(sample[-1], *above, above[-1]);
        *sample = uint16_t(prediction + bits.Difference(fHuffman[0][size_t(component.DCTable)]));
    });
}

bool TDeepJpegDecoder::DecodeBlocks(const TScan& scan)
{
    static const TBlock cosines = Cosines();
    constexpr int SixteenZeros = 0xF0;
    return ForEachUnit(scan, [&](TJpegBitReader& bits, TComponent& component, const TUnitPlace& place) {
        const auto& steps = fQuantization[size_t(component.Quantization)];
        const int difference = bits.Difference(fHuffman[0][size_t(component.DCTable)]);
        component.LastDC = int16_t((place.IsFirst() ? 0 : component.LastDC) + difference);
        TInverseDCT block(cosines);
        block.Add(0, float(component.LastDC) * steps[0]);
        for (size_t index = 1; index < 64; ++index) {
            const int symbol = bits.Symbol(fHuffman[1][size_t(component.ACTable)]);
            if (!(symbol & 15) && symbol != SixteenZeros)
                break;
            index = std::min<size_t>(index + size_t(symbol >> 4), 63);
            block.Add(index, float(bits.Signed(symbol & 15)) * steps[index]);
        }
        block.Store(&component.Samples[(size_t(place.Y) * component.Stride + size_t(place.X)) * 8], component.Stride,
            fFrame.Precision);
    });
}

bool TDeepJpegDecoder::DecodeScan(const TScan& scan)
{
    using D = TDeepJpegDecoder;
    constexpr std::array ByPredictor = { &D::DecodeLossless<1>, &D::DecodeLossless<2>, &D::DecodeLossless<3>,
        &D::DecodeLossless<4>, &D::DecodeLossless<5>, &D::DecodeLossless<6>, &D::DecodeLossless<7> };
    if (!fFrame.IsLossless())
        return DecodeBlocks(scan);
    return scan.Predictor >= 1 && scan.Predictor <= 7 && (this->*ByPredictor[size_t(scan.Predictor - 1)])(scan);
}
