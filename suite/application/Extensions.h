// The extensions of the files that the programs list and offer: in capitals, without dot.
#pragma once

#include <QStringList>

const QStringList& ImageExtensions(); // "All Known Image Formats", which holds the next two
const QStringList& CameraRawExtensions();
const QStringList& SystemCodecExtensions(); // "WIC"
const QStringList& VideoExtensions();

bool HasJpegExtension(const QString& path);

QString PatternsOf(const QStringList& extensions, QChar separator); // "*.JPG|*.PNG"
QString ImageDialogFilter(); // of the open dialogs: all known formats, then each by itself
