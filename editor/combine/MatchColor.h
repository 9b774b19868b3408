#pragma once

class TEditorFrame;
class TIEBitmap;

// Gives each channel of `target` the mean and the deviation that it has in `source`. Both are of 24 bits.
void CorrectColor(TIEBitmap& target, const TIEBitmap& source);

void AddMatchColorCommand(TEditorFrame& frame); // "MatchColor1"
