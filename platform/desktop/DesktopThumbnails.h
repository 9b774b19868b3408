// The thumbnails that desktops share, after the freedesktop.org Thumbnail Managing Standard.
#pragma once

#include <QImage>

// One that is about as large as the box, or larger, and shows the file as it is now. Else null.
QImage DesktopThumbnail(const QString& path, QSize box);
