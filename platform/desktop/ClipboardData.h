// What another program offers on the clipboard. It may not answer, and each question then holds the window for seconds:
// after the first, it isn't asked for a while.
#pragma once

#include <QByteArray>
#include <QImage>
#include <QStringList>

QStringList ClipboardFormats();
QByteArray ClipboardData(const QString& format);
QImage ClipboardImage(); // whatever the window system understands
