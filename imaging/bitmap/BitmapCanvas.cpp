// Copying parts, changing the canvas, and drawing one bitmap onto another.
#include "imaging/bitmap/Bitmap.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/NoMemory.h"
#include "imaging/bitmap/ThreadPool.h"

#include <QRect>

#include <cmath>
#include <cstring>
#include <vector>

namespace {

constexpr int PixelsPerCopy = 16; // so many are copied in the time that an operation takes for one

void CopyBits(uint8_t* out, int outX, const uint8_t* in, int inX, int count)
{
    for (int i = 0; i < count; ++i, ++outX, ++inX) {
        const uint8_t mask = uint8_t(0x80 >> (outX & 7));
        const bool set = in[inX >> 3] & (0x80 >> (inX & 7));
        out[outX >> 3] = uint8_t(set ? out[outX >> 3] | mask : out[outX >> 3] & ~mask);
    }
}

bool SamePalette(const TIEBitmap& a, const TIEBitmap& b)
{
    return a.PixelFormat() != ie8p
        || std::equal(a.Palette().begin(), a.Palette().begin() + a.PaletteUsed(), b.Palette().begin());
}

bool IsNear(TRGB a, TRGB b, int tolerance)
{
    return std::abs(a.r - b.r) <= tolerance && std::abs(a.g - b.g) <= tolerance && std::abs(a.b - b.b) <= tolerance;
}

} // namespace

void TIEBitmap::CopyRectTo(
    TIEBitmap& destination, int sourceX, int sourceY, int destX, int destY, int width, int height, bool copyAlpha) const
{
    const int left = std::max({ 0, -sourceX, -destX }), top = std::max({ 0, -sourceY, -destY });
    sourceX += left;
    destX += left;
    sourceY += top;
    destY += top;
    width = std::min({ width - left, fWidth - sourceX, destination.fWidth - destX });
    height = std::min({ height - top, fHeight - sourceY, destination.fHeight - destY });
    if (width <= 0 || height <= 0)
        return;
    if (destination.fFormat != fFormat || !SamePalette(*this, destination)) {
        TIEBitmap part(width, height, fFormat);
        if (part.IsEmpty())
            throw EIENoMemory();
        CopyPaletteTo(part);
        part.BlackValue = BlackValue;
        part.WhiteValue = WhiteValue;
        CopyRectTo(part, sourceX, sourceY, 0, 0, width, height, copyAlpha);
        if (destination.fFormat == ie8p) {
            if (!part.SetPixelFormat(ie8p))
                throw EIENoMemory();
            std::array<uint8_t, 256> index = {};
            for (int i = 0; i < part.fPaletteUsed; ++i)
                index[size_t(i)] = destination.PaletteIndexFor(part.fPalette[size_t(i)]);
            for (int y = 0; y < height; ++y)
                for (int x = 0; x < width; ++x)
                    part.Scanline(y)[x] = index[part.Scanline(y)[x]];
            destination.CopyPaletteTo(part);
        } else {
            if (!part.SetPixelFormat(destination.fFormat))
                throw EIENoMemory();
        }
        part.CopyRectTo(destination, 0, 0, destX, destY, width, height, copyAlpha);
        return;
    }
    TIEBitmap* const alpha = copyAlpha && fFormat != ie32RGB && fAlpha ? &destination.AlphaChannel() : nullptr;
    const size_t step = size_t(BitCount() / 8);
    const bool sameImage = this == &destination;
    const auto copyRow = [&](int y) {
        uint8_t* out = destination.Scanline(destY + y);
        const uint8_t* in = Scanline(sourceY + y);
        if (fFormat == ie1g)
            CopyBits(out, destX, in, sourceX, width);
        else if (fFormat == ie32RGB && !copyAlpha)
            for (int x = 0; x < width; ++x)
                std::memcpy(out + size_t(destX + x) * 4, in + size_t(sourceX + x) * 4, 3);
        else
            std::memmove(out + size_t(destX) * step, in + size_t(sourceX) * step, size_t(width) * step);
    };
    const int threads = sameImage ? 1 : IEGlobalSettings().ImageProcThreads(int64_t(width) * height / PixelsPerCopy);
    TIEThreadPool::RunStripes(height, threads, [&](int first, int end, int) {
        for (int i = first; i < end; ++i)
            copyRow(sameImage && destY > sourceY ? height - 1 - i : i); // never over rows still to be read
    });
    if (!copyAlpha || fFormat == ie32RGB)
        return;
    if (alpha) {
        fAlpha->CopyRectTo(*alpha, sourceX, sourceY, destX, destY, width, height, false);
        alpha->fFull = alpha->fFull && fAlpha->fFull;
    } else if (destination.fAlpha) {
        destination.AlphaFillRect(destX, destY, destX + width - 1, destY + height - 1, 255);
    }
}

bool TIEBitmap::Crop(int x1, int y1, int x2, int y2, TColor fillOutside)
{
    if (x1 > x2)
        std::swap(x1, x2);
    if (y1 > y2)
        std::swap(y1, y2);
    return Resize(-x1, -y1, x2 + 1 - fWidth, y2 + 1 - fHeight, fillOutside);
}

bool TIEBitmap::Resize(
    int width, int height, TColor background, int fillAlpha, TIEHAlign horizontal, TIEVAlign vertical)
{
    const int moreWidth = width - fWidth, moreHeight = height - fHeight;
    const int left = horizontal == iehLeft ? 0 : horizontal == iehCenter ? moreWidth / 2 : moreWidth;
    const int top = vertical == ievTop ? 0 : vertical == ievCenter ? moreHeight / 2 : moreHeight;
    return Resize(left, top, moreWidth - left, moreHeight - top, background, fillAlpha);
}

bool TIEBitmap::Resize(int addLeft, int addTop, int addRight, int addBottom, TColor background, int fillAlpha)
{
    const int64_t width = int64_t(fWidth) + addLeft + addRight, height = int64_t(fHeight) + addTop + addBottom;
    if (width < 1 || height < 1 || width > INT32_MAX || height > INT32_MAX)
        return false;
    TIEBitmap result;
    result.fLocation = fLocation;
    result.fMinFileSize = fMinFileSize;
    if (!result.Allocate(int(width), int(height), fFormat))
        return false;
    CopyPaletteTo(result);
    result.BlackValue = BlackValue;
    result.WhiteValue = WhiteValue;
    const int right = result.fWidth - 1, bottom = result.fHeight - 1;
    const auto fillMargin = [&](int breadth, int x1, int y1, int x2, int y2) {
        if (breadth <= 0)
            return;
        result.FillRect(x1, y1, x2, y2, background);
        if (fillAlpha < 255 || fAlpha)
            result.AlphaFillRect(x1, y1, x2, y2, fillAlpha);
    };
    if (addLeft > -fWidth && addTop > -fHeight)
        CopyRectTo(result, 0, 0, addLeft, addTop, fWidth, fHeight);
    fillMargin(addLeft, 0, 0, std::max(addLeft, 0) - 1, bottom);
    fillMargin(addTop, 0, 0, right, std::max(addTop, 0) - 1);
    fillMargin(addRight, result.fWidth - std::max(addRight, 0), 0, right, bottom);
    fillMargin(addBottom, 0, result.fHeight - std::max(addBottom, 0), right, bottom);
    SwitchTo(result);
    return true;
}

void TIEBitmap::GradientFillRect(int x1, int y1, int x2, int y2, TColor from, TColor to, int direction)
{
    const double angle = direction * M_PI / 8;
    const double dx = std::cos(angle), dy = -std::sin(angle);
    // The gradient runs over the rectangle's extent in its direction.
    const double centerX = (x1 + x2) / 2.0, centerY = (y1 + y2) / 2.0;
    const double half = std::abs(dx) * (x2 - x1) / 2.0 + std::abs(dy) * (y2 - y1) / 2.0;
    const TRGB a = TColor2TRGB(from), b = TColor2TRGB(to);
    if (x2 < x1 || y2 < y1)
        return;
    TIEBitmap part(x2 - x1 + 1, y2 - y1 + 1, ie24RGB);
    if (part.IsEmpty())
        throw EIENoMemory();
    for (int y = 0; y < part.fHeight; ++y) {
        TRGB* out = part.Scanline<TRGB>(y);
        for (int x = 0; x < part.fWidth; ++x) {
            const double along = (x1 + x - centerX) * dx + (y1 + y - centerY) * dy;
            const double t = half > 0 ? std::clamp((along / half + 1) / 2, 0.0, 1.0) : 0;
            auto mix = [t](int p, int q) { return uint8_t(std::lround(p + (q - p) * t)); };
            out[x] = { mix(a.b, b.b), mix(a.g, b.g), mix(a.r, b.r) };
        }
    }
    part.CopyRectTo(*this, 0, 0, x1, y1, part.fWidth, part.fHeight, false);
}

QRect TIEBitmap::AutoCrop(int tolerance, bool apply)
{
    if (IsEmpty())
        return {};
    std::vector<TRGB> row(static_cast<size_t>(fWidth));
    const bool useAlpha = HasAlphaChannel(true);
    const TRGB border = GetPixels(0, 0);
    std::vector<uint8_t> alpha(static_cast<size_t>(fWidth));
    QRect content;
    for (int y = 0; y < fHeight; ++y) {
        if (useAlpha)
            CopyAlphaRow(y, alpha.data());
        else
            CopyColorRow(y, row.data());
        auto isBorder = [&](int x) {
            return useAlpha ? alpha[size_t(x)] <= tolerance : IsNear(row[size_t(x)], border, tolerance);
        };
        int first = 0, last = fWidth - 1;
        while (first < fWidth && isBorder(first))
            ++first;
        if (first == fWidth)
            continue;
        while (isBorder(last))
            --last;
        content |= QRect(QPoint(first, y), QPoint(last, y));
    }
    if (content.isEmpty())
        return QRect(0, 0, fWidth, fHeight);
    if (apply && content != QRect(0, 0, fWidth, fHeight))
        Crop(content.left(), content.top(), content.right(), content.bottom());
    return content;
}

bool TIEBitmap::IsBlank() const
{
    const TRGB first = GetPixels(0, 0);
    std::vector<TRGB> row(static_cast<size_t>(fWidth));
    for (int y = 0; y < fHeight; ++y) {
        CopyColorRow(y, row.data());
        if (!std::all_of(row.begin(), row.end(), [first](TRGB c) { return c == first; }))
            return false;
    }
    return true;
}

bool TIEBitmap::IsGrayScale() const
{
    if (IEIsGrayFormat(fFormat))
        return true;
    std::vector<TRGB> row(static_cast<size_t>(fWidth));
    for (int y = 0; y < fHeight; ++y) {
        CopyColorRow(y, row.data());
        if (!std::all_of(row.begin(), row.end(), [](TRGB c) { return c.r == c.g && c.g == c.b; }))
            return false;
    }
    return true;
}
