// What is lost where a picture goes into another file, or replaces one.
#pragma once

#include <QString>

class TIEBitmap;
class TIOParams;
class TZidarUdIO;

int ColorDepth(const TIEBitmap& picture); // in bits for each colour. Fewer than 8 count as 8
int ColorDepthOfFile(const QString& path); // 0: there is no such picture
bool HoldsInks(const QString& path); // the four of printers (CMYK)
// Loads the picture with its 16 bits or inks, where the file to come has room for them. False: load it as usual.
[[nodiscard]] bool LoadAsStored(TZidarUdIO& io, const QString& path, int typeToSave);
int FramesIn(const QString& path); // or pages, also those of an animated PNG, of which only the first picture is read

// A sentence that names the IPTC fields with no place among the texts of such a file; empty: there are none.
QString LostFields(const TIOParams& params, const QString& path);
