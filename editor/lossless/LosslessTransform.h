// Turns, mirrors or cuts the photo of a JPEG file, as it is seen upright, without compressing it again. Works on any
// thread. A failure throws std::runtime_error with the reason, and leaves every file as it was.
#pragma once

#include "imaging/io/libjpeg/JpegEngine.h"
#include "platform/FileId.h"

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

    // The one behind a photo. It would show what was cut away, and tell what markers tell.
    bool KeepsFilm() const { return Transform != iejtCut && CopyMarkers == jcCopyAll; }
};

struct TLosslessResult
{
    QString Path;
    TFileStamp Written = {}; // what has that path then
    QSize Trimmed = {}; // of the width and height, where edges aren't whole blocks, which can't be moved

    QString Remark() const; // for the user, where something was cut off
};

// Whether the photo is already what it would become, as one that stands upright: then it is best left alone.
bool IsAsWanted(const QString& path, const TLosslessOptions& options);
QString LosslessResultPath(const QString& path, const TLosslessOptions& options);
TLosslessResult JpegLosslessTransformFile(const QString& path, const TLosslessOptions& options);
