// The picture that the program is started for: its decoding begins before the windows are made.
#pragma once

#include <QSize>
#include <QString>
#include <QStringList>

QString StartPath(const QStringList& arguments); // the file or folder named, whether it exists or not
bool StartsInFullView(); // and ends with it

void DecodeStartPicture(const QStringList& arguments);
void KeepPreviewSize(QSize screenPixels); // for the next start
