// PSD files for tests, put together by hand.
#pragma once

#include "platform/ByteReader.h"

#include <QByteArray>

#include <vector>

inline QByteArray BigEndian(uint64_t value, int bytes)
{
    QByteArray result(bytes, '\0');
    for (int i = bytes; i-- > 0; value >>= 8)
        result[i] = char(value);
    return result;
}

struct TTestLayer
{
    struct TChannel
    {
        int Id;
        QByteArray Data; // with its compression
    };
    int Left = 0, Top = 0, Right = 0, Bottom = 0;
    std::vector<TChannel> Channels;
    QByteArray Name = "Layer";
    QByteArray BlendKey = "norm";
    int Opacity = 255;
    int Flags = 0;
    int Section = 0; // 1 a group, 3 the end of one, which comes first
    QByteArray Mask; // its rectangle, outside value and flags
    QByteArray Ranges; // of shades that are blended
    QByteArray Block; // the key of a further one

    QByteArray Record(bool isLarge) const
    {
        QByteArray record;
        for (const int side : { Top, Left, Bottom, Right })
            record += BigEndian(uint64_t(side), 4);
        record += BigEndian(Channels.size(), 2);
        for (const TChannel& channel : Channels)
            record += BigEndian(uint64_t(channel.Id), 2) + BigEndian(uint64_t(channel.Data.size()), isLarge ? 8 : 4);
        QByteArray extra = BigEndian(uint64_t(Mask.size()), 4) + Mask;
        extra += BigEndian(uint64_t(Ranges.size()), 4) + Ranges;
        extra += char(Name.size()) + Name;
        while (extra.size() % 4)
            extra += '\0';
        if (Section)
            extra += "8BIMlsct" + BigEndian(4, 4) + BigEndian(uint64_t(Section), 4);
        if (!Block.isEmpty())
            extra += "8BIM" + Block + BigEndian(2, 4) + "ab";
        return record + "8BIM" + BlendKey + char(Opacity) + '\0' + char(Flags) + '\0'
            + BigEndian(uint64_t(extra.size()), 4) + extra;
    }
};

struct TTestPSD
{
    int Channels = 3, Columns = 2, Rows = 1, Depth = 8, Mode = 3;
    bool IsLarge = false;
    QByteArray ColorData, Resources, Merged;
    std::vector<TTestLayer> Layers;
    bool HasMergedAlpha = false;

    void AddResource(int id, const QByteArray& data, const QByteArray& name = {})
    {
        Resources += "8BIM" + BigEndian(uint64_t(id), 2) + char(name.size()) + name;
        if (name.size() % 2 == 0)
            Resources += '\0';
        Resources += BigEndian(uint64_t(data.size()), 4) + data;
        if (data.size() % 2)
            Resources += '\0';
    }

    QByteArray Bytes() const
    {
        const int length = IsLarge ? 8 : 4;
        QByteArray layers;
        if (!Layers.empty()) {
            QByteArray info = BigEndian(uint64_t(HasMergedAlpha ? -int(Layers.size()) : int(Layers.size())), 2);
            for (const TTestLayer& layer : Layers)
                info += layer.Record(IsLarge);
            for (const TTestLayer& layer : Layers)
                for (const TTestLayer::TChannel& channel : layer.Channels)
                    info += channel.Data;
            layers = BigEndian(uint64_t(info.size()), length) + info;
            if (Depth > 8) // behind a longer block of another kind
                layers = BigEndian(0, length) + BigEndian(0, 4) + "8BIMPatt" + BigEndian(5, 4) + "12345678" + "8BIMMt16"
                    + BigEndian(0, length) + "8BIMLr16" + layers;
            else
                layers += BigEndian(0, 4);
        }
        return "8BPS" + BigEndian(IsLarge ? 2 : 1, 2) + QByteArray(6, '\0') + BigEndian(uint64_t(Channels), 2)
            + BigEndian(uint64_t(Rows), 4) + BigEndian(uint64_t(Columns), 4) + BigEndian(uint64_t(Depth), 2)
            + BigEndian(uint64_t(Mode), 2) + BigEndian(uint64_t(ColorData.size()), 4) + ColorData
            + BigEndian(uint64_t(Resources.size()), 4) + Resources + BigEndian(uint64_t(layers.size()), length) + layers
            + Merged;
    }
};
