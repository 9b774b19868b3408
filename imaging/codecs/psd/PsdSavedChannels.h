// What a file's merged image has beside its colours and transparency: saved selections and spot colours. They aren't
// shown. A record keeps them as they were stored, and a file of a picture of the same shape gets them back.
#pragma once

#include "imaging/codecs/psd/PsdChannels.h"

#include <QString>

struct TPSDChannelInfo
{
    QString Name;
    QByteArray Display; // its kind, colour and opacity; empty: not told

    bool IsTransparency() const { return Name == NameOfTransparency; }
    static constexpr QStringView NameOfTransparency = u"Transparency";
};

struct TPSDSavedChannels
{
    int Width = 0, Height = 0, Depth = 8;
    std::vector<TPSDChannelInfo> Infos;
    std::vector<TPSDChannel> Rows; // one for each

    void MakeRow(size_t channel, int depth, int y, uint8_t* row) const; // for a file of 8 or 16 bits
};

// Whether there are any beside so many colours and the transparency.
bool IEHasPSDSavedChannels(const TPSDHeader& header, int colors, bool hasAlpha);

// Takes them from those of the merged image. `infos` are of the channels that follow the colours, with or without the
// transparency.
std::shared_ptr<const TPSDSavedChannels> IETakePSDSavedChannels(TIEBufferedReadStream& input, const TPSDHeader& header,
    std::span<TPSDChannel> merged, const std::vector<TPSDChannelInfo>& infos, int colors, bool hasAlpha);
