// Lossless and 12-bit JPEG streams, made the plainest way.
#pragma once

#include <QByteArray>

#include <bit>

struct TDeepJpegFile
{
    int Width = 9, Height = 6, Components = 1, Precision = 12;
    int Predictor = 1, PointTransform = 0;
    int RestartRows = 0;
    bool ScanForEach = false;

    int Sample(int x, int y, int component) const
    {
        const unsigned noise = unsigned(x * 7919 + y * 104729 + component * 31) * 2654435761u;
        return int(noise >> (32 - Precision)) >> PointTransform << PointTransform;
    }

    QByteArray Lossless() const
    {
        QByteArray file = Header('\xC3');
        if (RestartRows)
            file += Segment('\xDD', Word(RestartRows * Width));
        for (int first = 0, count = ScanForEach ? 1 : Components; first < Components; first += count) {
            file += ScanHeader(first, count, Predictor, 0);
            TBits bits;
            for (int y = 0; y < Height; ++y) {
                const bool restarts = RestartRows && y % RestartRows == 0;
                if (restarts && y > 0)
                    file += bits.Take() + '\xFF' + char(0xD0 + (y / RestartRows - 1) % 8);
                for (int x = 0; x < Width; ++x)
                    for (int c = first; c < first + count; ++c)
                        bits.Difference((Sample(x, y, c) >> PointTransform) - Prediction(x, y, c, restarts || y == 0));
            }
            file += bits.Take();
        }
        return file + "\xFF\xD9";
    }

    // One block with a mean level, and a coefficient for half a wave from left to right.
    QByteArray Block(int dc, int ac) const
    {
        TBits bits;
        bits.Difference(dc);
        bits.Difference(ac);
        bits.Difference(0); // the end of the block
        return Header('\xC1') + Segment('\xDB', '\0' + QByteArray(64, 8)) + Table('\x10') + ScanHeader(0, 1, 0, 63)
            + bits.Take() + "\xFF\xD9";
    }

private:
    struct TBits
    {
        QByteArray Digits;

        void Put(int value, int count)
        {
            while (count-- > 0)
                Digits += char('0' + (value >> count & 1));
        }
        void Difference(int difference)
        {
            const int value = int16_t(difference), category = int(std::bit_width(unsigned(std::abs(value))));
            Put(category, 5);
            Put(value < 0 ? value - 1 : value, category % 16);
        }
        QByteArray Take()
        {
            QByteArray bytes;
            for (qsizetype i = 0; i < Digits.size(); i += 8)
                bytes += char(Digits.mid(i, 8).leftJustified(8, '1').toInt(nullptr, 2));
            Digits.clear();
            return bytes.replace('\xFF', QByteArrayView("\xFF\0", 2));
        }
    };

    int Prediction(int x, int y, int component, bool isFirstRow) const
    {
        const auto at = [&](int left, int up) { return Sample(x - left, y - up, component) >> PointTransform; };
        if (isFirstRow)
            return x ? at(1, 0) : 1 << (Precision - PointTransform - 1);
        const int a = at(1, 0), b = at(0, 1), c = at(1, 1);
        const int predictions[] = { a, b, c, a + b - c, a + ((b - c) >> 1), b + ((a - c) >> 1), (a + b) / 2 };
        return x ? predictions[Predictor - 1] : b;
    }

    static QByteArray Word(qsizetype value) { return QByteArray(1, char(value >> 8)) + char(value); }
    static QByteArray Segment(char marker, const QByteArray& data)
    {
        return QByteArray("\xFF") + marker + Word(data.size() + 2) + data;
    }
    // The categories 0 to 16, each in five bits.
    static QByteArray Table(char place)
    {
        return Segment(
            '\xC4', place + QByteArray::fromHex("00000000110000000000000000000000000102030405060708090a0b0c0d0e0f10"));
    }
    QByteArray Header(char process) const
    {
        QByteArray frame = char(Precision) + Word(Height) + Word(Width) + char(Components);
        for (int c = 0; c < Components; ++c)
            frame += char(c + 1) + Word(0x1100);
        return "\xFF\xD8" + Segment(process, frame) + Table(2);
    }
    QByteArray ScanHeader(int first, int count, int start, int end) const
    {
        QByteArray scan(1, char(count));
        for (int c = first; c < first + count; ++c)
            scan += Word((c + 1) << 8 | 0x20);
        return Segment('\xDA', scan + char(start) + char(end) + char(PointTransform));
    }
};
