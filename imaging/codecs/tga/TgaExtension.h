// What version 2 of TGA keeps behind the image: who made it, when, and how it is to be shown.
#pragma once

class QByteArray;
class TIEBufferedReadStream;
class TIOParams;

// Fills the record's fields; with their defaults where the file doesn't tell.
void IEReadTGAExtension(TIEBufferedReadStream& input, TIOParams& params);

// The extension area and the footer, for a place `position` bytes from the image's beginning.
QByteArray IEMakeTGAExtension(const TIOParams& params, unsigned position);
