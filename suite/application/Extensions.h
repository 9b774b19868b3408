// The extensions of the files that the programs list and offer: in capitals, without dot.
#pragma once

#include <QStringList>

const QStringList& ImageExtensions(); // "All Known Image Formats"
QStringList ExtensionsOf(std::initializer_list<int> fileTypes, bool forSaving = false);

bool HasJpegExtension(const QString& path);

QString PatternsOf(const QStringList& extensions, QChar separator); // "*.JPG|*.PNG"
QString ImageDialogFilter(); // of the open dialogs: all known formats, then each by itself
// Its entries stand in the order of PlaceToSave; behind them, that of a picture's own type which has no place there.
QString SaveDialogFilter(int ownType);
