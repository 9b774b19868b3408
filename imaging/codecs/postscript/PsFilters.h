// The codings that PostScript and PDF programs undo while they read.
#pragma once

#include <QByteArray>
#include <QByteArrayView>

// Runs and plain pieces of up to 128 bytes, then the mark of the end.
QByteArray IERunLengthEncode(QByteArrayView data);

// Printable characters in lines, then "~>" and a line break. Answers how many characters the data took, without those.
qint64 IEASCII85Encode(QByteArrayView data, QByteArray& output);
