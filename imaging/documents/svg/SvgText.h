// Text elements: SVG 1.1, chapter 10, without single letters that are placed or turned, and without text on paths.
#pragma once

#include "imaging/documents/svg/SvgElements.h"

// Its runs of characters in the order of the document; each begins where the last one ends, unless it says otherwise.
std::vector<TIESVGTextPiece> IESVGSplitTextPieces(const TIESVGElement& text);
QPainterPath IESVGTextOutline(const TIESVGTextPiece& piece);
