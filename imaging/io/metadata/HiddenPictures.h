// Pictures within data that only its maker can read: previews in maker notes, thumbnails in texts.
#pragma once

#include <QByteArray>
#include <QString>

// Fills each JPEG stream with zeros, so that all else keeps its place. The end of one that was cut off is unknown: then
// all that follows it goes.
void IEBlankPictures(QByteArray& data);

// As data in base64 or in hexadecimal digits.
bool IEHoldsPicture(const QString& text);
