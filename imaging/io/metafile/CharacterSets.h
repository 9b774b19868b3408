// From the bytes and glyphs of a metafile's texts to Unicode. Follows [MS-WMF] 2.1.1.5, CharacterSet.
#pragma once

#include "imaging/io/metafile/Objects.h"

bool IEIsSymbolFont(const TIEMetaFont& font);

// Sets the text. Its advances, one for each byte before, are one for each character then.
void IEDecodeMetaText(QByteArrayView bytes, const TIEMetaFont& font, TIEMetaText& text);

// Both keep the length.
QString IEFromSymbolFont(QString text, const TIEMetaFont& font);
QString IEFromGlyphIndices(QString glyphs); // by the order that most Latin TrueType fonts begin with
