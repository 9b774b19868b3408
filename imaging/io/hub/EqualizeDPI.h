#pragma once

#include <QSize>

class TIEBitmap;
class TIOParams;

// Makes the pixels of an image square whose horizontal and vertical resolutions plainly differ (faxes, old scans): the
// shorter side is scaled.
QSize IEEqualizedSize(QSize size, QSize resolution);
bool IEMayBeEqualized(QSize size); // no fax is larger; a small file can state any size
void IEEqualizeDPI(TIEBitmap& bitmap, TIOParams& params, bool filtered);
