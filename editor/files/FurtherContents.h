// What a file holds beside its picture, and would lose where another is written in its place. Whoever replaces files
// asks here, by whatever road. Any thread may ask.
#pragma once

#include "imaging/bitmap/PictureChange.h"

#include <QStringList>

#include <optional>
#include <vector>

class QWidget;

// What is written: the file's own picture as it has become since it was read, or another one.
struct TReplacingPicture
{
    TIEPictureChange Change = [] {
        TIEPictureChange change;
        change.Replaced();
        return change;
    }();
    bool HasWrittenFile = false; // the same that is replaced now, which so holds no more than was seen
    std::optional<std::vector<int>> Pages = {}; // of a TIFF file that are written anew, not copied; not told: all
    bool KeepsFilm = false; // the one behind a photo goes along
};

struct TFurtherContents // for the user
{
    QStringList Drawings; // and texts, which would become pixels
    QStringList Others;

    TFurtherContents Without(const TFurtherContents& kept) const;
    QStringList Losses() const; // sentences; none: nothing is lost
};

TFurtherContents FurtherContentsOf(const QString& path, const TReplacingPicture& by = {});

// Before many files are replaced: reads them beside the window, and asks once for all that would lose something. True
// also where none does. What is copied, or written by a road that keeps such things, doesn't belong among the paths.
[[nodiscard]] bool MayLoseFurtherContents(
    QWidget* window, const QString& title, const QStringList& paths, const TReplacingPicture& by = {});
