// GIF files made frame by frame, for what no writer would make.
#pragma once

#include "imaging/codecs/lzw/Lzw.h"
#include "imaging/io/registry/ParamTypes.h"

#include <QBuffer>
#include <QRect>

// Four colours for all frames: black, red, green, white.
class TGifFile
{
public:
    static constexpr int Transparent = 3; // the index, in frames that have transparency

    TGifFile(int width, int height)
    {
        fBytes = QByteArray("GIF89a").append(char(width)).append('\0').append(char(height)).append('\0');
        fBytes += QByteArray("\x91\x00\x00\x00\x00\x00\xFF\x00\x00\x00\xFF\x00\xFF\xFF\xFF", 15);
    }

    TGifFile& Bytes(const QByteArray& bytes)
    {
        fBytes += bytes;
        return *this;
    }

    TGifFile& Control(TIEGIFAction action, bool transparency, int delay = 0)
    {
        const QByteArray control("\x21\xF9\x04", 3);
        return Bytes(control + char(action << 2 | transparency) + char(delay) + '\0' + char(Transparent) + '\0');
    }

    TGifFile& Image(const QRect& area, const std::vector<uint8_t>& pixels)
    {
        fBytes += ',';
        for (const int value : { area.x(), area.y(), area.width(), area.height() })
            fBytes.append(char(value)).append('\0');
        fBytes += '\0';
        QBuffer codes;
        codes.open(QIODevice::WriteOnly);
        TIELZWEncoder encoder(codes, {}, ielzwGIF, 2);
        encoder.Encode(pixels);
        encoder.Finish();
        return Bytes(codes.data());
    }
    // One index everywhere.
    TGifFile& Frame(TIEGIFAction action, const QRect& area, uint8_t index)
    {
        const size_t count = size_t(area.width()) * size_t(area.height());
        return Control(action, true).Image(area, std::vector<uint8_t>(count, index));
    }

    QByteArray Done() const { return fBytes + ';'; }

private:
    QByteArray fBytes;
};
