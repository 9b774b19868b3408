// The user's choices in mimeapps.list. Each type has a list of programs there, of which the first one counts: Viewer is
// put before the others and taken out again, so whatever was or has since become the default is never lost. A desktop
// counts only defaults that are associated with their type, so Viewer is added to those as well.
#pragma once

#include <QStringList>

void TakeDefaults(const QStringList& mimeTypes);
void GiveBackDefaults(const QStringList& mimeTypes);
