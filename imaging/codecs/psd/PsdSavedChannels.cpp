#include "imaging/codecs/psd/PsdSavedChannels.h"

#include "imaging/codecs/psd/PsdChannelWriter.h"

void TPSDSavedChannels::MakeRow(size_t channel, int depth, int y, uint8_t* row) const
{
    if (depth == Depth) {
        IEDecodePSDRow(Rows[channel], y, row);
        return;
    }
    std::vector<uint8_t> stored(Rows[channel].RowBytes);
    std::vector<uint8_t> values(stored.size());
    IEDecodePSDRow(Rows[channel], y, stored.data());
    IEStorePSDAlpha(stored.data(), Depth, values.data(), Width);
    IEMakePSDPlaneRow(values.data(), Width, depth, row);
}

bool IEHasPSDSavedChannels(const TPSDHeader& header, int colors, bool hasAlpha)
{
    return header.Channels > colors + hasAlpha && header.Depth >= 8 && header.Mode != iepsdMultichannel;
}

std::shared_ptr<const TPSDSavedChannels> IETakePSDSavedChannels(TIEBufferedReadStream& input, const TPSDHeader& header,
    std::span<TPSDChannel> merged, const std::vector<TPSDChannelInfo>& infos, int colors, bool hasAlpha)
{
    if (merged.size() != size_t(header.Channels))
        return nullptr;
    TPSDSavedChannels saved { header.Columns, header.Rows, header.Depth, {}, {} };
    const int firstTold = std::max(colors, header.Channels - int(infos.size()));
    for (int i = colors + hasAlpha; i < header.Channels; ++i) {
        const auto told = size_t(i - firstTold);
        saved.Infos.push_back(i >= firstTold && told < infos.size() ? infos[told] : TPSDChannelInfo());
        IEKeepPSDChannel(input, header.Rows, merged[size_t(i)]);
        saved.Rows.push_back(std::move(merged[size_t(i)]));
    }
    return std::make_shared<TPSDSavedChannels>(std::move(saved));
}
