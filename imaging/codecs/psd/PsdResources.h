// The image resources of a file: resolution, metadata, colour profile, thumbnail.
#pragma once

#include "imaging/codecs/psd/PsdSavedChannels.h"

class TIOParams;

struct TPSDResourceInfo
{
    int TransparentIndex = -1; // into the palette
    bool IsOwnFile = false; // this library wrote it last
    std::vector<TPSDChannelInfo> Channels; // that follow the colours, as far as the file tells of them
};

TPSDResourceInfo IEReadPSDResources(QByteArrayView section, TIOParams& params);

// Without the section's length. `profile` is the image's, or empty.
QByteArray IEBuildPSDResources(TIOParams& params, const QByteArray& profile, const TPSDResourceInfo& info);
