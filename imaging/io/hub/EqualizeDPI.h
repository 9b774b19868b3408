#pragma once

class TIEBitmap;
class TIOParams;

// Makes the pixels of an image square whose horizontal and vertical resolutions differ (faxes, old scans): the shorter
// side is scaled. Resolutions further apart than 10 : 1 are taken for a mistake of the file, and nothing happens.
void IEEqualizeDPI(TIEBitmap& bitmap, TIOParams& params, bool filtered);
