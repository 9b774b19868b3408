// How a desktop knows Viewer. Follows the Desktop Entry standard of freedesktop.org.
#pragma once

#include <QStringList>

inline const QByteArray ViewerEntry = "Viewer.desktop";

void WriteDesktopEntry(const QString& executable, const QStringList& mimeTypes); // without types it is removed
