// How much of a picture a file has room for. What it lacks is only in the document, and lost when that is closed.
#pragma once

#include "imaging/io/registry/FormatRow.h"

#include <QStringList>

class TIEBitmap;
class TIOParams;

struct TFileRoom // by default for all
{
    TFileRoom() = default;
    explicit TFileRoom(int fileType);
    TFileRoom(int fileType, const TIOParams& record); // of the file, for which less may have been chosen

    void Limit(TIEPixelFormat chosen); // that was written; what the file says may have room for more
    // Whoever works on a GIF file knows its colors and edges, and isn't asked about them after each save.
    void PassOver(const TFileRoom& own);
    // In sentences, which name the format that keeps it: `betterFormat`, but for layers.
    QStringList Lacks(const TIEBitmap& picture, bool hasLayers, const QString& betterFormat) const;
    QString LackOfColors(const QString& betterFormat) const;
    bool HasFewerColorsThan(const TFileRoom& other) const;

    bool Layers = true;
    TIEAlphaHeld Alpha = ieahFull;
    int LargestSide = INT_MAX;
    int Colors = INT_MAX;
    bool IsGray = false;

private:
    void Limit(int bits, bool isGray);
};

// A sentence that names the IPTC fields with no place among the texts of such a file; empty: there are none.
QString LostFields(const TIOParams& params, const QString& path);
