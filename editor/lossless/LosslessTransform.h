// Turns, mirrors or cuts a JPEG file without compressing it again. Works on any thread. A failure throws
// std::runtime_error with the reason, and leaves every file as it was.
#pragma once

#include "imaging/io/libjpeg/JpegEngine.h"

#include <QRect>

class QIODevice;

struct TLosslessOptions
{
    std::optional<TIEJpegTransform> Transform = iejtNone; // nothing: as the file's EXIF orientation says
    QRect Cut = {}; // what iejtCut keeps
    TIEJpegCopyMarkers CopyMarkers = jcCopyAll;
    bool Grayscale = false;
    bool UpdateEXIF = false; // a new thumbnail and, unless it is cut, orientation 1
    bool KeepOriginal = true;
    bool KeepModified = false;
    bool OnlyNewFile = false; // fails where the result's name is taken
};

QString LosslessResultPath(const QString& path, const TLosslessOptions& options);
void JpegLosslessTransformStream(QIODevice& source, QIODevice& destination, const TLosslessOptions& options);
QString JpegLosslessTransformFile(const QString& path, const TLosslessOptions& options); // answers the result's path
