// The suite's own record of which extensions it handles, under the registry's root of classes. Extensions are in
// lower case, with their dot.
#pragma once

#include <QString>

QString ProgramIdentifier(const QString& extension); // "Torvane.bmpfile"
QString DescriptionOf(const QString& extension); // "BMP file"

bool IsRegistered(const QString& extension);
void RegisterExtension(const QString& extension, const QString& executable);
void UnregisterExtension(const QString& extension);
void FlushClasses(); // all changes or none; throws std::runtime_error
