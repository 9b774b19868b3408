// The fourteen fonts that every PDF reader has (PDF Reference 1.4, section 5.5.1 and appendix D).
#pragma once

#include "imaging/drawing/Styles.h"

bool IEIsPDFStandardFont(const QString& name); // exactly so
// The one that stands for this font. Where none does: Helvetica with `fallback`, else no name.
QString IEPDFStandardFontName(const QString& name, TFontStyles style, bool fallback);

QByteArray IEToWinAnsi(const QString& text); // "?" for what Windows-1252 lacks
bool IEIsWinAnsi(const QString& text);
