// How a desktop knows Viewer: by the entry that its installation has put there, or by one of our own making where the
// programs lie elsewhere. Follows the Desktop Entry standard of freedesktop.org.
#pragma once

#include <QByteArrayList>

QByteArray ViewerEntry(); // the name of the one that counts
QByteArrayList FormerEntries(); // what earlier runs have made and counts no more
void WriteDesktopEntry(); // unless it is the installation's
void RemoveDesktopEntries(const QByteArray& butFor = {}); // of our own making
