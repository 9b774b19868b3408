// The changes of a record's EXIF group in the directories that it was read from. What the record makes of the
// directories as they are is compared with what it holds now, and only the tags that differ are touched.
#pragma once

#include <QByteArray>

#include <optional>

class TIOParams;
struct TTIFFDirectory;

// The block that the record was read from, with its changes. Nothing when there is none, or no room for them.
// For pixels that are written anew:
std::optional<QByteArray> IEEditExifBlock(const TIOParams& params, qsizetype maximumSize, bool withThumbnail);
// For a file that keeps its pixels and has `blockOfFile` now. What a reader turned upright isn't turned there. A new
// thumbnail that finds no room is left out, the old one never.
std::optional<QByteArray> IEEditExifBlockOfFile(
    const TIOParams& params, const QByteArray& blockOfFile, qsizetype maximumSize);

// The block without all pictures but the thumbnail, and without what tells of pixels that aren't in it. Maker notes
// keep their place. Empty when that can't be done.
QByteArray IEExifBlockWithoutPictures(const QByteArray& block);

// A page of a TIFF file. What the record neither has nor has read stays.
void IEEditExifOfPage(TTIFFDirectory& page, const TIOParams& params);
