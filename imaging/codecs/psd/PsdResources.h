// The image resources of a file: resolution, metadata, colour profile, thumbnail.
#pragma once

#include <QByteArray>

class TIOParams;

struct TPSDResourceInfo
{
    int TransparentIndex = -1; // into the palette
};

TPSDResourceInfo IEReadPSDResources(QByteArrayView section, TIOParams& params);

// Without the section's length. `transparentIndex` is -1 where none is; `profile` is the image's, or empty.
QByteArray IEBuildPSDResources(TIOParams& params, const QByteArray& profile, int transparentIndex);
