#include "controls/imageview/DisplayPicture.h"

#include "controls/imageview/ViewGeometry.h"
#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/bitmap/Vectorise.h"
#include "imaging/processing/resample/Resample.h"
#include "imaging/processing/resample/ResampleLoops.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>

namespace {

constexpr int LastLevel = 16;
constexpr uint32_t Opaque = 0xFF000000;

// Each pixel of `dest` is the mean of two pixels of each row.
IE_VECTORISED
void HalveRows(const uint32_t* upper, const uint32_t* lower, uint32_t* dest, int count)
{
    constexpr uint32_t Even = 0x00FF00FF, Half = 0x00020002;
    for (int x = 0; x < count; ++x) {
        const uint32_t a = upper[2 * x], b = upper[2 * x + 1], c = lower[2 * x], d = lower[2 * x + 1];
        const uint32_t even = (a & Even) + (b & Even) + (c & Even) + (d & Even) + Half;
        const uint32_t odd = (a >> 8 & Even) + (b >> 8 & Even) + (c >> 8 & Even) + (d >> 8 & Even) + Half;
        dest[x] = (even >> 2 & Even) | (odd >> 2 & Even) << 8;
    }
}

void MultiplyWithAlpha(const uint8_t* alpha, uint32_t* pixels, int count)
{
    for (int x = 0; x < count; ++x)
        pixels[x] = qPremultiply((pixels[x] & ~Opaque) | uint32_t(alpha[x]) << 24);
}

// Sharp filters make more colour than there is alpha, which would wrap round when it is painted.
IE_VECTORISED
void LimitToAlpha(uint32_t* pixels, int count)
{
    for (int x = 0; x < count; ++x) {
        const uint32_t pixel = pixels[x], alpha = pixel >> 24;
        pixels[x] = alpha << 24 | std::min(pixel >> 16 & 255, alpha) << 16 | std::min(pixel >> 8 & 255, alpha) << 8
            | std::min(pixel & 255, alpha);
    }
}

int StripesFor(int64_t pixels)
{
    return IEGlobalSettings().ImageProcThreads(pixels);
}

} // namespace

struct TIEDisplayPicture::TLevel
{
    bool Allocate(QSize size)
    {
        Width = size_t(size.width());
        return Pixels.Allocate(Width * size_t(size.height()) * 4 + IEResampleSlack, ieMemory);
    }
    uint32_t* Row(int y) { return reinterpret_cast<uint32_t*>(Pixels.Data()) + size_t(y) * Width; }

    size_t Width = 0;
    TIEPixelStore Pixels;
};

TIEDisplayPicture::TIEDisplayPicture(const TIEBitmap& image)
    : fImage(&image)
    , fLevels(LastLevel + 1)
{ }

TIEDisplayPicture::TIEDisplayPicture(const TIEBitmap& part, QPoint corner, QSize whole)
    : TIEDisplayPicture(part)
{
    fCorner = corner;
    fWhole = whole;
}

TIEDisplayPicture::~TIEDisplayPicture() = default;

void TIEDisplayPicture::SetImage(const TIEBitmap& image)
{
    fImage = &image;
    Forget();
}

void TIEDisplayPicture::Forget()
{
    for (auto& level : fLevels)
        level.reset();
    fProjection.reset();
    fHasAlpha = -1;
}

void TIEDisplayPicture::Refresh(const QRect& rect)
{
    fProjection.reset();
    if (fHasAlpha == 0 && fImage->HasAlphaChannel(false)) {
        std::vector<uint8_t> alpha(size_t(fImage->Width()));
        for (int y = rect.top(); y <= rect.bottom() && !fHasAlpha; ++y) {
            fImage->CopyAlphaRow(y, alpha.data());
            fHasAlpha = std::ranges::min(std::span(alpha).subspan(size_t(rect.x()), size_t(rect.width()))) < 255;
        }
    }
    for (int level = 1; level <= LastLevel; ++level)
        if (fLevels[size_t(level)])
            Reduce(level,
                { QPoint(rect.left() >> level, rect.top() >> level),
                    QPoint(rect.right() >> level, rect.bottom() >> level) });
}

bool TIEDisplayPicture::HasAlpha() const
{
    if (fHasAlpha < 0)
        fHasAlpha = fImage->HasAlphaChannel(true);
    return fHasAlpha;
}

QSize TIEDisplayPicture::LevelSize(int level) const
{
    const int most = (1 << level) - 1;
    const QSize size = fWhole.isEmpty() ? QSize(fImage->Width(), fImage->Height()) : fWhole;
    return { (size.width() + most) >> level, (size.height() + most) >> level };
}

void TIEDisplayPicture::ReadRow(int y, int first, int end, uint32_t* dest) const
{
    const int count = end - first;
    y -= fCorner.y();
    first -= fCorner.x();
    if (fImage->PixelFormat() == ie32RGB) {
        std::memcpy(dest, fImage->Scanline<uint32_t>(y) + first, size_t(count) * 4);
    } else {
        std::vector<TRGB> converted;
        const TRGB* colors = fImage->Scanline<TRGB>(y) + first;
        if (fImage->PixelFormat() != ie24RGB) {
            converted.resize(size_t(fImage->Width()));
            fImage->CopyColorRow(y, converted.data());
            colors = converted.data() + first;
        }
        for (int x = 0; x < count; ++x)
            dest[x] = Opaque | uint32_t(colors[x].r) << 16 | uint32_t(colors[x].g) << 8 | colors[x].b;
    }
    if (HasAlpha()) {
        std::vector<uint8_t> alpha(size_t(fImage->Width()));
        fImage->CopyAlphaRow(y, alpha.data());
        MultiplyWithAlpha(alpha.data() + first, dest, count);
    } else if (fImage->PixelFormat() == ie32RGB) {
        for (int x = 0; x < count; ++x)
            dest[x] |= Opaque;
    }
}

const uint32_t* TIEDisplayPicture::Row(int level, int y, int first, int end, uint32_t* buffer) const
{
    if (level > 0)
        return fLevels[size_t(level)]->Row(y);
    ReadRow(y, first, end, buffer + first);
    return buffer;
}

// Makes rows of a reduced copy out of a finer one, halving as often as needed while the rows are still in the cache.
class TIEDisplayPicture::TReducer
{
public:
    // It makes the columns of level `to` from `first` to before `end`.
    TReducer(const TIEDisplayPicture& picture, int from, int to, int first, int end)
        : fPicture(picture)
        , fFrom(from)
        , fTo(to)
        , fFirst(first)
        , fEnd(end)
    {
        for (int level = from; level < to; ++level) // a pair of rows for each halving, and room for an odd width
            fRows.emplace_back(size_t(picture.LevelSize(level).width() + 1) * 2);
    }

    void Make(int level, int y, uint32_t* dest)
    {
        const QSize finer = fPicture.LevelSize(level - 1);
        const int shift = fTo - level + 1, first = fFirst << shift, end = std::min(fEnd << shift, finer.width());
        std::vector<uint32_t>& pair = fRows[size_t(level - 1 - fFrom)];
        uint32_t* rows[2] = { pair.data(), pair.data() + finer.width() + 1 };
        for (int i = 0; i < 2; ++i) {
            const int source = std::min(2 * y + i, finer.height() - 1);
            if (level - 1 > fFrom)
                Make(level - 1, source, rows[i]);
            else if (const uint32_t* row = fPicture.Row(fFrom, source, first, end, rows[i]); row != rows[i])
                std::memcpy(rows[i] + first, row + first, size_t(end - first) * 4);
            rows[i][end] = rows[i][end - 1];
        }
        HalveRows(rows[0] + first, rows[1] + first, dest + first / 2, (end - first + 1) / 2);
    }

private:
    const TIEDisplayPicture& fPicture;
    int fFrom, fTo, fFirst, fEnd;
    std::vector<std::vector<uint32_t>> fRows;
};

void TIEDisplayPicture::Reduce(int level, const QRect& rect)
{
    TReducer reducer(*this, FinerLevel(level - 1), level, rect.left(), rect.right() + 1);
    for (int y = rect.top(); y <= rect.bottom(); ++y)
        reducer.Make(level, y, fLevels[size_t(level)]->Row(y));
}

int TIEDisplayPicture::FinerLevel(int level) const
{
    while (level > 0 && !fLevels[size_t(level)])
        --level;
    return level;
}

int TIEDisplayPicture::MakeLevel(int level)
{
    const int from = FinerLevel(level);
    if (from == level)
        return level;
    auto made = std::make_unique<TLevel>();
    const QSize size = LevelSize(level), source = LevelSize(from);
    if (!made->Allocate(size))
        return from;
    TIEThreadPool::RunStripes(
        size.height(), StripesFor(int64_t(source.width()) * source.height()), [&](int first, int end, int) {
            TReducer reducer(*this, from, level, 0, size.width());
            for (int y = first; y < end; ++y)
                reducer.Make(level, y, made->Row(y));
        });
    fLevels[size_t(level)] = std::move(made);
    return level;
}

// Makes the scaled rows of a stripe from top to bottom and keeps the stretched source rows that it still needs.
class TIEDisplayPicture::TRowScaler
{
public:
    TRowScaler(const TIEDisplayPicture& picture, int level, const TIEResampleAxis& columns, int width,
        const TIEResampleAxis& rows)
        : fPicture(picture)
        , fLevel(level)
        , fColumns(columns)
        , fRows(rows)
        , fWidth(width)
        , fStride(size_t(width) + IEResampleSlack / 4)
        , fInput(level > 0 ? 0 : size_t(picture.LevelSize(0).width()) + IEResampleSlack / 4)
        , fKept(fStride * size_t(rows.LongestRun()))
        , fKeptRows(size_t(rows.LongestRun()), -1)
        , fNeeded(size_t(rows.LongestRun()))
    {
        fFirst = picture.LevelSize(level).width();
        for (int x = 0; x < width; ++x) {
            fFirst = std::min(fFirst, columns[x].first);
            fEnd = std::max(fEnd, columns[x].first + columns[x].count);
        }
    }

    void Make(int y, uint32_t* dest)
    {
        const auto& run = fRows[y];
        for (int i = 0; i < run.count; ++i)
            fNeeded[size_t(i)] = reinterpret_cast<const uint8_t*>(Stretched(run.first + i));
        if (run.count == 1)
            std::memcpy(dest, fNeeded[0], size_t(fWidth) * 4);
        else
            IECombineRows(fNeeded.data(), fRows, run, reinterpret_cast<uint8_t*>(dest), size_t(fWidth) * 4);
        if (fPicture.HasAlpha())
            LimitToAlpha(dest, fWidth);
    }

private:
    const uint32_t* Stretched(int y)
    {
        const size_t place = size_t(y) % fKeptRows.size();
        uint32_t* row = fKept.data() + place * fStride;
        if (fKeptRows[place] != y) {
            const uint32_t* source = fPicture.Row(fLevel, y, fFirst, fEnd, fInput.data());
            IEStretchAlphaColorRow(
                reinterpret_cast<const uint8_t*>(source), reinterpret_cast<uint8_t*>(row), fColumns, 0, fWidth - 1);
            fKeptRows[place] = y;
        }
        return row;
    }

    const TIEDisplayPicture& fPicture;
    int fLevel;
    const TIEResampleAxis& fColumns;
    const TIEResampleAxis& fRows;
    int fWidth;
    int fFirst, fEnd = 0; // columns of the source that are needed
    size_t fStride;
    std::vector<uint32_t> fInput;
    std::vector<uint32_t> fKept;
    std::vector<int> fKeptRows; // the source row at each place
    std::vector<const uint8_t*> fNeeded;
};

void TIEDisplayPicture::Draw(
    QImage& target, QPoint place, const QRect& wanted, double scale, TResampleFilter filter, bool fast)
{
    const QRect area = wanted & target.rect().translated(wanted.topLeft() - place);
    place += area.topLeft() - wanted.topLeft();
    if (area.isEmpty())
        return;
    if (filter == rfProjectBW || filter == rfProjectWB) {
        if (scale < 1) {
            DrawProjection(target, place, area, scale, filter);
            return;
        }
        filter = rfNone;
    }
    int level = scale < 1 && filter != rfNone ? std::min(int(std::log2(1 / scale) + 1e-9), LastLevel) : 0;
    if (!fast && level > 0 && filter != rfFastLinear)
        --level;
    HasAlpha(); // found out once, before the threads ask
    level = MakeLevel(level);

    const double levelScale = scale * (1 << level);
    const QSize size = LevelSize(level);
    uchar* const bits = target.bits();
    const auto row = [&](int y) {
        return reinterpret_cast<uint32_t*>(bits + qsizetype(place.y() + y) * target.bytesPerLine()) + place.x();
    };
    const int stripes = StripesFor(int64_t(area.width()) * area.height());
    if (levelScale == 1 && QRect({}, size).contains(area)) {
        TIEThreadPool::RunStripes(area.height(), stripes, [&](int first, int end, int) {
            std::vector<uint32_t> buffer(level > 0 ? 0 : size_t(size.width()));
            for (int y = first; y < end; ++y) {
                const uint32_t* pixels =
                    Row(level, area.top() + y, area.left(), area.right() + 1, buffer.data()) + area.left();
                std::memcpy(row(y), pixels, size_t(area.width()) * 4);
            }
        });
        return;
    }
    if (levelScale == 1)
        filter = rfNone;
    const TIEResampleAxis columns =
        TIEResampleAxis::Shown(size.width(), levelScale, area.left(), area.right() + 1, filter);
    const TIEResampleAxis rows =
        TIEResampleAxis::Shown(size.height(), levelScale, area.top(), area.bottom() + 1, filter);
    TIEThreadPool::RunStripes(area.height(), stripes, [&](int first, int end, int) {
        TRowScaler scaler(*this, level, columns, area.width(), rows);
        for (int y = first; y < end; ++y)
            scaler.Make(y, row(y));
    });
}

// Needs every pixel of the image and keeps its result, which is small.
void TIEDisplayPicture::DrawProjection(
    QImage& target, QPoint place, const QRect& area, double scale, TResampleFilter filter)
{
    const double key = filter == rfProjectBW ? scale : -scale;
    if (!fProjection || fProjectionScale != key) {
        const QSize size = IEShownSize({ fImage->Width(), fImage->Height() }, scale);
        fProjection = std::make_unique<TIEBitmap>(size.width(), size.height(), ie1g);
        IEResampleBitmapInto(*fImage, *fProjection, filter);
        fProjectionScale = key;
    }
    TIEDisplayPicture(*fProjection).Draw(target, place, area, 1, rfNone, true);
}
