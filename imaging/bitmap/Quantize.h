// How an image with many colours becomes one with a palette; done by the colour quantizer.
#pragma once

class TIEBitmap;

// Fills `target`, an ie8p bitmap of the source's size, and its palette. The source is ie24RGB.
void IEReduceToPalette(const TIEBitmap& source, TIEBitmap& target);
