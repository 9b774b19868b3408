// What a file holds, and what of that would be lost where another one is written in its place. Whoever replaces files
// asks here, by whatever road. Any thread may ask.
#pragma once

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/PictureChange.h"

#include <QStringList>

#include <map>
#include <optional>

class QWidget;
class TIEBitmap;
class TIEMultiBitmap;
class TIOParams;

struct TColorDepth
{
    TColorDepth() = default;
    explicit TColorDepth(const TIEBitmap& picture);
    explicit TColorDepth(const TIOParams& record); // of a file
    QStringList Losses(const TColorDepth& by) const; // in sentences, where that takes its place; none: nothing is lost

    int Bits = 8; // for each color. Fewer count as 8
    bool HasInks = false; // the four of printers (CMYK)
};

// Pages that take the place of others in a file, by the numbers of those.
using TReplacingPages = std::map<int, TColorDepth>;
TReplacingPages EditedPages(const TIEMultiBitmap& pages); // the others go over as they are in their file

// What is written: the file's own picture as it has become since it was read, or another one.
struct TReplacingPicture
{
    TIEPictureChange Change = [] {
        TIEPictureChange change;
        change.Replaced();
        return change;
    }();
    bool HasWrittenFile = false; // the same that is replaced now, which so holds no more than was seen
    std::optional<TReplacingPages> Pages = {}; // of a TIFF file, whose others are copied; not told: all are replaced
    bool KeepsFilm = false; // the one behind a photo goes along
    bool KeepsProfile = !IEGlobalSettings().EnableCMS; // else its colors have become sRGB
};

struct TFileContents
{
    int Layers = 0, Pages = 0; // or frames
    TColorDepth Colors;
    QStringList LossesOfPages; // in sentences: of the colors of those whose place others take
    QStringList Drawings; // and texts, which would become pixels
    QStringList Others; // beside the picture

    QStringList Losses(const TFileContents& by) const; // as above
    QStringList FurtherLosses(const TFileContents& by) const; // of drawings and others
};

// But for what the new picture keeps.
TFileContents ContentsOfFile(const QString& path, const TReplacingPicture& by = {});
int FramesIn(const QString& path); // or pages, also those of an animated PNG, of which only the first picture is read

// Before many files are replaced: reads them beside the window, and asks once for all that would lose something beside
// their pictures. True also where none does. What is copied, or written by a road that keeps such things, doesn't
// belong among the paths.
[[nodiscard]] bool MayLoseFurtherContents(
    QWidget* window, const QString& title, const QStringList& paths, const TReplacingPicture& by = {});
