// The picture that the program is started for: its decoding begins before the windows are made.
#pragma once

#include <QSize>
#include <QString>
#include <QStringList>

class TBigPicture;

QString StartPath(const QStringList& arguments); // the file or folder named; empty when there is none
bool StartsInFullView(); // and ends with it

void DecodeStartPicture(const QStringList& arguments);
void KeepPreviewSize(QSize screenPixels); // for the next start

void ApplyFullViewOptions(TBigPicture& fullView);
