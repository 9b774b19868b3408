// How much of a picture a file has room for. What it lacks is only in the document, and lost when that is closed.
#pragma once

#include "imaging/io/registry/FormatRow.h"
#include "imaging/io/registry/ParamTypes.h"

#include <QStringList>

class TIEBitmap;
class TIEMultiBitmap;
class TIOParams;

class TFileRoom // by default for all
{
public:
    TFileRoom() = default;
    TFileRoom(int fileType, const TIOParams& record); // of the file, for which less may have been chosen
    // Of one that was just written with these options. Whoever works on a GIF file knows its colors and edges, and
    // isn't asked about them after each save: what the file that was opened had no room for either doesn't count, but
    // for colors that a gray picture has got since.
    TFileRoom(const QString& path, TIOParams& options, bool hasPages, const TFileRoom& opened);

    // In sentences, which name the format that keeps it: `betterFormat`, but for layers.
    QStringList Lacks(const TIEBitmap& picture, bool hasLayers, const QString& betterFormat = "PNG") const;
    // Where the file that they came from is still there, it has all of those that weren't edited.
    QStringList Lacks(const TIEMultiBitmap& pages, bool isSourceThere) const;

    bool Layers = true;

private:
    void Limit(int bits, bool isGray);
    QString LackOfColors(const QString& betterFormat) const;

    TIEAlphaHeld fAlpha = ieahFull;
    int fLargestSide = INT_MAX;
    int fColors = INT_MAX;
    bool fIsGray = false;
};

// A sentence where a file for which this was chosen isn't compressed as a fax, since it has colors; empty: it is.
QString LostCompression(TIOTIFFCompression chosen, const QString& path);

// A sentence that names the IPTC fields with no place among the texts of such a file; empty: there are none.
QString LostFields(const TIOParams& params, const QString& path);
