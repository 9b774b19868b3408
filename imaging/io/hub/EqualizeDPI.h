#pragma once

#include <QSize>

class TIEBitmap;
class TIOParams;

// Makes the pixels of an image square whose horizontal and vertical resolutions plainly differ (faxes, old scans): the
// shorter side is scaled.
QSize IEEqualizedSize(QSize size, QSize resolution);
void IEEqualizeDPI(TIEBitmap& bitmap, TIOParams& params, bool filtered);
