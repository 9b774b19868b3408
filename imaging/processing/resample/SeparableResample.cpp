#include "imaging/processing/resample/SeparableResample.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/processing/pixels/WeighedRows.h"
#include "imaging/processing/resample/ResampleLoops.h"
#include "imaging/processing/resample/WideColumns.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

namespace {

// Four bytes a pixel are what the inner loop reads fastest.
void ReadColors(const TIEBitmap& source, int y, uint8_t* dest, std::vector<TRGB>& colors)
{
    const int width = source.Width();
    if (source.PixelFormat() == ie32RGB) {
        std::memcpy(dest, source.Scanline(y), size_t(width) * 4);
        return;
    }
    const TRGB* from = source.Scanline<TRGB>(y);
    if (source.PixelFormat() != ie24RGB) {
        colors.resize(size_t(width));
        source.CopyColorRow(y, colors.data());
        from = colors.data();
    }
    const auto* bytes = reinterpret_cast<const uint8_t*>(from);
    for (int x = 0; x < width - 1; ++x)
        std::memcpy(dest + x * 4, bytes + x * 3, 4);
    std::memcpy(dest + (width - 1) * 4, bytes + (width - 1) * 3, 3);
}

// `levels` has room for whole bytes of bits.
void ReadLevels(const TIEBitmap& source, int y, uint8_t* levels)
{
    if (source.PixelFormat() != ie1g) {
        std::memcpy(levels, source.Scanline(y), size_t(source.Width()));
        return;
    }
    static constexpr auto Expanded = [] {
        std::array<std::array<uint8_t, 8>, 256> table = {};
        for (size_t byte = 0; byte < 256; ++byte)
            for (size_t bit = 0; bit < 8; ++bit)
                table[byte][bit] = byte & (0x80 >> bit) ? 255 : 0;
        return table;
    }();
    const uint8_t* bits = source.Scanline(y);
    for (int i = 0; i < (source.Width() + 7) / 8; ++i)
        levels = std::copy_n(Expanded[bits[i]].begin(), 8, levels);
}

// Works through destination rows from the top and keeps the stretched source rows for as long as they are needed, so
// that the whole work stays in the processor's cache.
template <typename Sample, int Channels> class RowMaker
{
public:
    RowMaker(const TIEBitmap& source, const TIEResampleAxis& columns, const TIEResampleAxis& rows, int left, int right,
        const TIEWideColumns* wide = nullptr)
        : fSource(source)
        , fWide(wide)
        , fColumns(columns)
        , fRows(rows)
        , fLeft(left)
        , fRight(right)
        , fValues(size_t(right - left + 1) * Channels)
        , fStride(fValues + IEResampleSlack)
        , fInput(size_t(source.Width()) * (Channels > 1 ? 4 : 1) + IEResampleSlack)
        , fKept(fStride * size_t(rows.LongestRun()))
        , fKeptRows(size_t(rows.LongestRun()), -1)
        , fNeeded(size_t(rows.LongestRun()))
    { }

    void Make(int y, Sample* dest)
    {
        const auto& run = fRows[y];
        for (int i = 0; i < run.count; ++i)
            fNeeded[size_t(i)] = StretchedRow(run.first + i);
        IECombineRows(fNeeded.data(), fRows, run, dest, fValues);
    }

    size_t Values() const { return fValues; }

private:
    const Sample* StretchedRow(int y)
    {
        const size_t place = size_t(y) % fKeptRows.size();
        Sample* row = fKept.data() + place * fStride;
        if (fKeptRows[place] != y) {
            if constexpr (Channels == 4) {
                IEReadWeighedRow(fSource, y, fInput.data());
                IEStretchWeighedRow(fInput.data(), row, fColumns, fLeft, fRight);
            } else if constexpr (Channels == 3) {
                if (fWide)
                    fWide->Stretch(ColorsForWideColumns(y), row);
                else {
                    ReadColors(fSource, y, fInput.data(), fColors);
                    IEStretchColorRow(fInput.data(), row, fColumns, fLeft, fRight);
                }
            } else {
                ReadLevels(fSource, y, fInput.data());
                IEStretchGrayRow(fInput.data(), row, fColumns, fLeft, fRight);
            }
            fKeptRows[place] = y;
        }
        return row;
    }

    // The bitmap's own row where possible. Behind the last one there may be nothing to read.
    const uint8_t* ColorsForWideColumns(int y)
    {
        const TIEPixelFormat format = fSource.PixelFormat();
        if (format == ie24RGB || format == ie32RGB) {
            if (y + 1 < fSource.Height())
                return fSource.Scanline(y);
            std::memcpy(fInput.data(), fSource.Scanline(y), size_t(fSource.Width()) * size_t(fSource.BitCount() / 8));
            return fInput.data();
        }
        fSource.CopyColorRow(y, reinterpret_cast<TRGB*>(fInput.data()));
        return fInput.data();
    }

    const TIEBitmap& fSource;
    const TIEWideColumns* fWide;
    const TIEResampleAxis& fColumns;
    const TIEResampleAxis& fRows;
    int fLeft, fRight;
    size_t fValues; // of a destination row
    size_t fStride;
    std::vector<Sample> fInput;
    std::vector<TRGB> fColors;
    std::vector<Sample> fKept;
    std::vector<int> fKeptRows; // the source row at each place
    std::vector<const Sample*> fNeeded;
};

// Calls make(first, end, progress) for stripes of the rows of `area`.
template <typename Make>
void ShareRows(const TIEBitmap& source, const QRect& area, const TIEProgressEvent& onProgress, const Make& make)
{
    const int64_t pixels = std::max(int64_t(source.Width()) * source.Height(), int64_t(area.width()) * area.height());
    const int threads = IEGlobalSettings().ImageProcThreads(pixels);
    TIEThreadPool::RunStripes(area.height(), threads, [&](int first, int end, int stripe) {
        TProgressRec progress;
        if (stripe == 0)
            progress.OnProgress = onProgress;
        progress.Start(end - first);
        make(area.top() + first, area.top() + end, progress);
    });
}

} // namespace

void IEResampleColors(const TIEBitmap& source, TIEBitmap& target, const TIEResampleAxis& columns,
    const TIEResampleAxis& rows, const QRect& area, const TIEProgressEvent& onProgress)
{
    const TIEWideColumns wide(
        columns, area.left(), area.right(), source.Width(), source.PixelFormat() == ie32RGB ? 4 : 3);
    ShareRows(source, area, onProgress, [&](int first, int end, TProgressRec& progress) {
        RowMaker<uint8_t, 3> maker(source, columns, rows, area.left(), area.right(), wide.Usable() ? &wide : nullptr);
        for (int y = first; y < end; ++y) {
            maker.Make(y, target.Scanline(y) + size_t(area.left()) * 3);
            TIEThreadPool::EndIfStopped();
            progress.Step(y - first + 1);
        }
    });
}

void IEResampleGray(const TIEBitmap& source, TIEBitmap& target, const TIEResampleAxis& columns,
    const TIEResampleAxis& rows, const QRect& area, const TIEProgressEvent& onProgress)
{
    ShareRows(source, area, onProgress, [&](int first, int end, TProgressRec& progress) {
        RowMaker<uint8_t, 1> maker(source, columns, rows, area.left(), area.right());
        std::vector<uint8_t> levels(source.PixelFormat() == ie1g ? maker.Values() : 0);
        for (int y = first; y < end; ++y) {
            if (levels.empty()) {
                maker.Make(y, target.Scanline(y) + area.left());
            } else {
                maker.Make(y, levels.data());
                std::ranges::transform(levels, target.Scanline<TRGB>(y) + area.left(), [](uint8_t level) {
                    return TRGB { level, level, level };
                });
            }
            TIEThreadPool::EndIfStopped();
            progress.Step(y - first + 1);
        }
    });
}

void IEResampleWeighed(const TIEBitmap& source, TIEBitmap& target, TIEBitmap* alpha, const TIEResampleAxis& columns,
    const TIEResampleAxis& rows, const QRect& area, const TIEProgressEvent& onProgress)
{
    ShareRows(source, area, onProgress, [&](int first, int end, TProgressRec& progress) {
        RowMaker<float, 4> maker(source, columns, rows, area.left(), area.right());
        std::vector<float> row(maker.Values());
        for (int y = first; y < end; ++y) {
            maker.Make(y, row.data());
            IEWriteWeighedRow(row.data(), target, y, area.left(), area.width());
            for (int x = 0; alpha && x < area.width(); ++x)
                alpha->Scanline(y)[area.left() + x] = IELimit255(int(row[size_t(4 * x + 3)] * 255 + 0.5F));
            TIEThreadPool::EndIfStopped();
            progress.Step(y - first + 1);
        }
    });
}
