// The installed fonts that stand in for those a metafile names. All measures are in ems, y downwards from the baseline.
#pragma once

#include "imaging/io/metafile/Objects.h"

#include <QFont>

#include <map>

struct TIEMetaGlyph
{
    QPainterPath Outline;
    double Advance = 0;
};

struct TIEMetaFace
{
    QFont Font;
    double Ascent, Descent, AverageWidth; // those of the font that was named, where they are known
    std::map<QString, TIEMetaGlyph> Glyphs = {};

    const TIEMetaGlyph& Glyph(const QString& characters);
};

class TIEMetaFonts
{
public:
    TIEMetaFace& FaceOf(const TIEMetaFont& font);

private:
    std::map<std::tuple<QString, bool, bool>, TIEMetaFace> fFaces; // by family, bold and italic
};
