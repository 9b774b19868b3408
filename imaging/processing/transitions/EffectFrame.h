// What an effect is given to draw one frame of a transition.
#pragma once

#include <QImage>

#include <cstdint>
#include <functional>

// To the nearest, halves away from zero.
constexpr int MulDiv(int number, int numerator, int denominator)
{
    const int64_t product = int64_t(number) * numerator;
    const int half = denominator / 2;
    return int((product < 0 ? product - half : product + half) / denominator);
}

enum class TDirection : uint8_t { Horizontal, Vertical };
enum class TEdge : uint8_t { Near, Far }; // left or top; right or bottom

// The picture seen along one direction, so that an effect is written once for both.
struct TEffectAxis
{
    TDirection Direction;
    int Length;
    int Breadth;
    int Extent; // of the progress along it
    int CrossExtent;

    QPoint Point(int along, int across) const
    {
        return Direction == TDirection::Horizontal ? QPoint(along, across) : QPoint(across, along);
    }
    // The ends are excluded; one that lies before its beginning makes an empty rectangle.
    QRect Rect(int along, int alongEnd, int across, int acrossEnd) const
    {
        return { Point(along, across), Point(alongEnd - 1, acrossEnd - 1) };
    }
    int From(TEdge edge, int distance) const { return edge == TEdge::Near ? distance : Length - distance; }
};

// Three images of one size in Format_RGB32.
struct TEffectFrame
{
    // `display` holds the start frame already, and isn't `start` itself.
    TEffectFrame(QImage& display, const QImage& start, const QImage& image, int progress, uint32_t seed);

    TEffectAxis Axis(TDirection direction) const;
    QRgb* DisplayRow(int y) const { return reinterpret_cast<QRgb*>(fBits + y * fRowLen); }

    const QImage& Start;
    const QImage& Image; // the new picture
    int W, H;
    int X, Y; // the progress as a share of W and of H
    int Progress; // 1 to 99
    uint32_t Seed; // the same in all frames of one transition

private:
    uchar* fBits;
    qsizetype fRowLen;
};

inline const QRgb* PixelRow(const QImage& image, int y)
{
    return reinterpret_cast<const QRgb*>(image.constScanLine(y));
}

// Runs `work` over the rows of `area`, those of a large one on several threads. `end` is excluded.
void ForEffectRows(const QRect& area, const std::function<void(int first, int end)>& work);

// Numbers that follow from the seed and from their place in the row alone; nobody else's numbers are disturbed.
class TEffectRandom
{
public:
    explicit TEffectRandom(uint32_t seed)
        : fKey(Mixed(seed))
    { }
    // For what is to look different in every frame.
    static TEffectRandom OfFrame(const TEffectFrame& frame)
    {
        return TEffectRandom(Mixed(frame.Seed) + uint32_t(frame.Progress));
    }

    // From 0 to `count` - 1, for counts up to 65536.
    int At(uint32_t place, int count) const { return int((Mixed(fKey + place) >> 16) * uint32_t(count) >> 16); }
    int Random(int count) { return At(fPlace++, count); }

private:
    static uint32_t Mixed(uint32_t value)
    {
        value = (value ^ value >> 16) * 0x9E3779B1u;
        value = (value ^ value >> 15) * 0x85EBCA77u;
        return value ^ value >> 13;
    }

    uint32_t fKey;
    uint32_t fPlace = 0;
};
