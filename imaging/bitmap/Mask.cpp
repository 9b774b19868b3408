#include "imaging/bitmap/Mask.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/NoMemory.h"
#include "imaging/bitmap/ThreadPool.h"

#include <QDataStream>
#include <QIODevice>
#include <QPainter>
#include <QPolygon>

#include <array>
#include <cmath>
#include <cstring>

namespace {

// The pixels from `x` on that have its weight end before the one answered.
int EndOfRun(const uint8_t* weights, int x, int width)
{
    const uint8_t weight = weights[x];
    const uint64_t eight = weight * 0x0101010101010101u;
    while (x + 8 <= width && std::memcmp(weights + x, &eight, 8) == 0)
        x += 8;
    while (x < width && weights[x] == weight)
        ++x;
    return x;
}

// The same in a row of a mask.
int ValueRunEnd(const TIEMask& mask, int x, int y)
{
    if (mask.BitsPerPixel() == 8)
        return EndOfRun(mask.Scanline(y), x, mask.Width());
    const int value = mask.GetPixel(x, y), bytes = mask.Width() / 8;
    while (x < mask.Width() && mask.GetPixel(x, y) == value) {
        const bool wholeByte = x % 8 == 0 && x / 8 < bytes && mask.Scanline(y)[x / 8] == value * 255;
        x = wholeByte ? 8 * EndOfRun(mask.Scanline(y), x / 8, bytes) : x + 1;
    }
    return x;
}

} // namespace

bool TIEMask::AllocateBits(int width, int height, int bitsPerPixel, int fill)
{
    if (width <= 0 || height <= 0 || (bitsPerPixel != 1 && bitsPerPixel != 8))
        return false;
    const size_t rowLen = (size_t(width) * size_t(bitsPerPixel) + 31) / 32 * 4;
    try {
        fBits.assign(rowLen * size_t(height), fill ? 255 : 0);
    } catch (const std::bad_alloc&) {
        return false;
    } catch (const std::length_error&) {
        return false;
    }
    fWidth = width;
    fHeight = height;
    fBitsPerPixel = bitsPerPixel;
    fRowLen = rowLen;
    fFull = fill != 0;
    fX1 = fY1 = 0;
    fX2 = fill ? width - 1 : -1;
    fY2 = fill ? height - 1 : -1;
    return true;
}

void TIEMask::Clear()
{
    *this = TIEMask();
}

void TIEMask::Empty()
{
    if (!fBits.empty())
        AllocateBits(fWidth, fHeight, fBitsPerPixel);
}

void TIEMask::SyncRect()
{
    QRect box;
    fFull = true;
    for (int y = 0; y < fHeight; ++y) {
        const int first = ValueRunEnd(*this, 0, y), value = GetPixel(0, y);
        fFull = fFull && first == fWidth && value == (fBitsPerPixel == 1 ? 1 : 255);
        if (value == 0 && first == fWidth)
            continue;
        const int step = 8 / fBitsPerPixel;
        int last = fWidth - 1;
        while (GetPixel(last, y) == 0)
            last -= last % step == step - 1 && Scanline(y)[last / step] == 0 ? step : 1;
        box |= QRect(QPoint(value ? 0 : first, y), QPoint(last, y));
    }
    box.getCoords(&fX1, &fY1, &fX2, &fY2);
}

int TIEMask::GetPixel(int x, int y) const
{
    if (x < 0 || y < 0 || x >= fWidth || y >= fHeight)
        return 0;
    const uint8_t* row = Scanline(y);
    return fBitsPerPixel == 8 ? row[x] : (row[x >> 3] >> (7 - (x & 7))) & 1;
}

const uint8_t* TIEMask::Weights(int row, std::vector<uint8_t>& spare) const
{
    if (fBitsPerPixel == 8)
        return Scanline(row);
    spare.resize(size_t(fWidth) + 8);
    const uint8_t* bits = Scanline(row);
    for (uint8_t *out = spare.data(), *end = out + fWidth; out < end; out += 8, ++bits)
        if (*bits == 0 || *bits == 255)
            std::memset(out, *bits, 8);
        else
            for (int i = 0; i < 8; ++i)
                out[i] = *bits & (0x80 >> i) ? 255 : 0;
    return spare.data();
}

void TIEMask::SetPixel(int x, int y, int value)
{
    if (x < 0 || y < 0 || x >= fWidth || y >= fHeight)
        return;
    uint8_t* row = Scanline(y);
    if (fBitsPerPixel == 8) {
        row[x] = IELimit255(value);
        fFull = fFull && value >= 255;
    } else {
        const int bit = 0x80 >> (x & 7);
        row[x >> 3] = uint8_t(value ? row[x >> 3] | bit : row[x >> 3] & ~bit);
        fFull = fFull && value;
    }
    if (!value)
        return;
    if (IsEmpty()) {
        fX1 = fX2 = x;
        fY1 = fY2 = y;
        return;
    }
    fX1 = std::min(fX1, x);
    fX2 = std::max(fX2, x);
    fY1 = std::min(fY1, y);
    fY2 = std::max(fY2, y);
}

bool TIEMask::IsPointInside(int x, int y) const
{
    return IsEmpty() || GetPixel(x, y) > 0;
}

void TIEMask::DrawRectangle(const QRect& rectangle, int value)
{
    const QRect part = rectangle.isEmpty() ? QRect() : rectangle & QRect(0, 0, fWidth, fHeight);
    const int step = 8 / fBitsPerPixel, byte = step == 1 ? IELimit255(value) : value ? 255 : 0;
    for (int y = part.top(); y <= part.bottom(); ++y) {
        int x = part.left();
        do // the ends pixel by pixel, which keeps the box
            SetPixel(x++, y, value);
        while (x % step != 0 && x <= part.right());
        const int bytes = std::max(0, part.right() - x) / step;
        std::memset(Scanline(y) + x / step, byte, size_t(bytes));
        for (x += bytes * step; x <= part.right(); ++x)
            SetPixel(x, y, value);
    }
    if (!value || part.size() == QSize(fWidth, fHeight))
        SyncRect();
}

namespace {

// Of one row. The box is left to the caller where pixels are taken away.
void DrawRun(TIEMask& mask, int left, int end, int y, int value)
{
    if (value)
        mask.DrawRectangle({ left, y, end - left, 1 }, value);
    else
        for (int x = std::max(left, 0); x < std::min(end, mask.Width()); ++x)
            mask.SetPixel(x, y, 0);
}

} // namespace

// By way of an image, in bands that stay in the cache.
void TIEMask::DrawPolygon(const std::vector<QPoint>& points, int value)
{
    constexpr int BandPixels = 1 << 20;
    constexpr QRgb White = 0xFFFFFFFF;
    const QPolygon polygon(QList<QPoint>(points.begin(), points.end()));
    const QRect part = polygon.boundingRect().adjusted(-1, -1, 1, 1) & QRect(0, 0, fWidth, fHeight);
    if (part.isEmpty())
        return;
    QImage band(part.width(), std::clamp(BandPixels / part.width(), 1, part.height()), QImage::Format_RGB32);
    for (int top = part.top(); top <= part.bottom() && !band.isNull(); top += band.height()) {
        band.fill(Qt::black);
        QPainter painter(&band);
        painter.translate(-part.left(), -top);
        painter.setPen(Qt::white);
        painter.setBrush(Qt::white);
        painter.drawPolygon(polygon);
        for (int y = top; y < top + band.height() && y <= part.bottom(); ++y) {
            const auto *row = reinterpret_cast<const QRgb*>(band.constScanLine(y - top)), *end = row + part.width();
            for (const QRgb *run = row, *next; (run = std::find(run, end, White)) != end; run = next) {
                next = std::find_if(run, end, [](QRgb pixel) { return pixel != White; });
                DrawRun(*this, part.left() + int(run - row), part.left() + int(next - row), y, value);
            }
        }
    }
    if (!value)
        SyncRect();
}

// It touches all four sides of its bounds, however flat it is.
void TIEMask::DrawEllipse(const QRect& bounds, int value)
{
    const QRectF box = bounds;
    for (int y = std::max(bounds.top(), 0); y <= std::min(bounds.bottom(), fHeight - 1); ++y) {
        const double away = std::abs(y + 0.5 - box.center().y()), share = away < 1 ? 0 : 2 * away / box.height();
        const int inset =
            std::min(int(std::lround(box.width() / 2 * (1 - std::sqrt(1 - share * share)))), (bounds.width() - 1) / 2);
        DrawRun(*this, bounds.left() + inset, bounds.right() + 1 - inset, y, value);
    }
    if (!value)
        SyncRect();
}

void TIEMask::Negative()
{
    std::ranges::transform(fBits, fBits.begin(), std::bit_not<uint8_t>());
    SyncRect();
}

void TIEMask::Translate(int dx, int dy)
{
    const TIEMask source = *this;
    Empty();
    for (int y = source.fY1; y <= source.fY2; ++y)
        for (int x = source.fX1, end; x <= source.fX2; x = end) {
            end = ValueRunEnd(source, x, y);
            if (const int value = source.GetPixel(x, y))
                DrawRectangle({ x + dx, y + dy, end - x, 1 }, value);
        }
}

namespace {

template <typename Channel> void BlendRow(uint8_t* out, const uint8_t* in, int weight, int bytes)
{
    auto* to = reinterpret_cast<Channel*>(out);
    const auto* from = reinterpret_cast<const Channel*>(in);
    for (size_t i = 0; i < size_t(bytes) / sizeof(Channel); ++i) {
        if constexpr (std::is_floating_point_v<Channel>)
            to[i] += (from[i] - to[i]) * Channel(weight) / 255;
        else
            to[i] = Channel((to[i] * (255 - weight) + from[i] * weight + 127) / 255);
    }
}

// The palette keeps the colours of these pixels only, which leaves room for others; the rest of the pixels get any.
template <typename Keeps> void KeepColors(TIEBitmap& bitmap, const Keeps& keeps)
{
    constexpr int None = -1;
    std::array<int, 256> places;
    places.fill(None);
    std::vector<TRGB> colors;
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x) {
            uint8_t& index = bitmap.Scanline(y)[x];
            int& place = places[index];
            if (place == None && keeps(x, y)) {
                place = int(colors.size());
                colors.push_back(bitmap.Palette()[index]);
            }
            index = uint8_t(std::max(place, 0));
        }
    bitmap.SetPalette(colors);
}

// Of the two pixels that are mixed, the one that shows more counts for more, so that hidden colours stay out: what were
// the weights of all become those of the colours, and `before` the new alpha.
void WeighByAlpha(uint8_t* before, const uint8_t* after, uint8_t* weights, int width)
{
    for (int x = 0; x < width; ++x) {
        const int kept = before[x] * (255 - weights[x]), added = after[x] * weights[x], all = kept + added;
        if (before[x] != after[x] && all > 0)
            weights[x] = uint8_t((added * 255 + all / 2) / all);
        before[x] = uint8_t((all + 127) / 255);
    }
}

// Pixels of the same weight. The highest chooses them wholly, so that opaque stays opaque.
void CopyChosen(
    TIEBitmap& destination, int x, int y, const TIEBitmap& source, int sourceX, int sourceY, int weight, int width)
{
    const int step = destination.BitCount() / 8, bytes = width * step;
    uint8_t* out = destination.Scanline(y) + ptrdiff_t(x) * step;
    const uint8_t* in = source.Scanline(sourceY) + ptrdiff_t(sourceX) * step;
    const TIEPixelFormat format = destination.PixelFormat();
    if (format == ie1g || format == ie8p || format == ieCIELab) { // can't be mixed: taken from half way on
        if (weight >= 128)
            source.CopyRectTo(destination, sourceX, sourceY, x, y, width, 1, false);
    } else if (weight == 255) {
        std::memmove(out, in, size_t(bytes));
    } else if (format == ie32f) {
        BlendRow<float>(out, in, weight, bytes);
    } else if (format == ie16g || format == ie48RGB) {
        BlendRow<uint16_t>(out, in, weight, bytes);
    } else {
        BlendRow<uint8_t>(out, in, weight, bytes);
    }
}

} // namespace

void TIEMask::CopyIEBitmap(TIEBitmap& destination, const TIEBitmap& source, bool destinationOnlyMask,
    bool sourceOnlyMask, bool useAlphaChannel) const
{
    if (destination.PixelFormat() != source.PixelFormat()) {
        TIEBitmap converted = source;
        if (!converted.SetPixelFormat(destination.PixelFormat()))
            throw EIENoMemory();
        CopyIEBitmap(destination, converted, destinationOnlyMask, sourceOnlyMask, useAlphaChannel);
        return;
    }
    if (IsEmpty()) {
        source.CopyRectTo(destination, 0, 0, 0, 0, source.Width(), source.Height(), useAlphaChannel);
        return;
    }
    const QPoint out = destinationOnlyMask ? QPoint() : QPoint(fX1, fY1);
    const QPoint in = sourceOnlyMask ? QPoint() : QPoint(fX1, fY1);
    const int width = std::min({ fX2 - fX1 + 1, destination.Width() - out.x(), source.Width() - in.x() });
    const int height = std::min({ fY2 - fY1 + 1, destination.Height() - out.y(), source.Height() - in.y() });
    if (width <= 0 || height <= 0)
        return;
    const bool inPixels = destination.PixelFormat() == ie32RGB;
    const bool withAlpha = inPixels ? destination.HasAlphaChannel(true) || source.HasAlphaChannel(true)
                                    : useAlphaChannel && (source.AlphaChannelOpt() || destination.AlphaChannelOpt());
    if (withAlpha && !inPixels)
        destination.AlphaChannel().SetFull(false); // and not made by several threads
    TIEBitmap chosen; // where colours that vanish have to make room for new ones
    if (destination.PixelFormat() == ie8p && destination.PaletteUsed() == 256
        && !std::ranges::equal(destination.Palette(), source.Palette())) {
        const QRect box({}, QSize(width, height));
        const auto chooses = [&](QPoint place) {
            return box.contains(place) && GetPixel(fX1 + place.x(), fY1 + place.y()) >= (fBitsPerPixel == 1 ? 1 : 128);
        };
        chosen.AssignEx(source);
        KeepColors(chosen, [&](int x, int y) { return chooses(QPoint(x, y) - in); });
        KeepColors(destination, [&](int x, int y) { return !chooses(QPoint(x, y) - out); });
    }
    const TIEBitmap& picture = chosen.IsEmpty() ? source : chosen;
    // A palette may gain entries while it is written.
    const bool alone = destination.PixelFormat() == ie8p || &destination == &source;
    const int threads = alone ? 1 : IEGlobalSettings().ImageProcThreads(int64_t(width) * height);
    TIEThreadPool::RunStripes(height, threads, [&](int first, int end, int) {
        std::vector<uint8_t> expanded, before(size_t(destination.Width())), after, shares;
        after.resize(size_t(source.Width()));
        for (int y = first; y < end; ++y) {
            const uint8_t* weights = Weights(fY1 + y, expanded) + fX1;
            if (withAlpha) {
                destination.CopyAlphaRow(out.y() + y, before.data());
                source.CopyAlphaRow(in.y() + y, after.data());
                shares.assign(weights, weights + width);
                WeighByAlpha(before.data() + out.x(), after.data() + in.x(), shares.data(), width);
                if (destination.PixelFormat() != ie8p)
                    weights = shares.data();
            }
            for (int x = 0, next; x < width; x = next) {
                next = EndOfRun(weights, x, width);
                if (weights[x] != 0)
                    CopyChosen(
                        destination, out.x() + x, out.y() + y, picture, in.x() + x, in.y() + y, weights[x], next - x);
            }
            if (withAlpha)
                destination.SetAlphaRow(out.y() + y, before.data());
        }
    });
}

void TIEMask::CopyFromAlpha(const TIEBitmap& alpha)
{
    if (!AllocateBits(alpha.Width(), alpha.Height(), 8))
        return;
    for (int y = 0; y < fHeight; ++y)
        std::memcpy(Scanline(y), alpha.Scanline(y), size_t(fWidth));
    SyncRect();
}

void TIEMask::CopyToAlpha(TIEBitmap& alpha) const
{
    if (!alpha.Allocate(fWidth, fHeight, ie8g))
        return;
    for (int y = 0; y < fHeight; ++y)
        for (int x = 0; x < fWidth; ++x)
            alpha.Scanline(y)[x] = uint8_t(GetPixel(x, y) * (fBitsPerPixel == 1 ? 255 : 1));
    alpha.SetFull(fFull);
}

void TIEMask::CombineWithAlpha(const TIEBitmap& alpha, int x, int y)
{
    for (int row = 0; row < alpha.Height(); ++row)
        for (int column = 0; column < alpha.Width(); ++column)
            if (const int value = GetPixel(x + column, y + row)) {
                const int level = alpha.Scanline(row)[column];
                SetPixel(x + column, y + row, fBitsPerPixel == 1 ? level >= 128 : value * level / 255);
            }
    SyncRect();
}

void TIEMask::SaveToStream(QIODevice& stream) const
{
    QDataStream data(&stream);
    data.setByteOrder(QDataStream::LittleEndian);
    data << qint32(fWidth) << qint32(fHeight) << qint32(fBitsPerPixel) << quint8(fFull);
    data.writeRawData(reinterpret_cast<const char*>(fBits.data()), int(fBits.size()));
}

bool TIEMask::LoadFromStream(QIODevice& stream)
{
    QDataStream data(&stream);
    data.setByteOrder(QDataStream::LittleEndian);
    qint32 width = 0, height = 0, bits = 0;
    quint8 full = 0;
    data >> width >> height >> bits >> full;
    TIEMask loaded;
    const bool sized = data.status() == QDataStream::Ok && (bits == 1 || bits == 8) && width >= 0 && height >= 0
        && qint64(width) * height / 8 * bits <= stream.size();
    if (!sized)
        return false;
    if (width > 0 && height > 0) {
        if (!loaded.AllocateBits(width, height, bits))
            return false;
        const int size = int(loaded.fBits.size());
        if (data.readRawData(reinterpret_cast<char*>(loaded.fBits.data()), size) != size)
            return false;
        loaded.SyncRect();
    }
    *this = std::move(loaded);
    return true;
}
