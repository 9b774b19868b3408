#pragma once

#include <QString>

// The file of a contact sheet: sheet.png for page 0, then sheet_2.png and so on.
QString IENameOfSheet(const QString& fileName, int pageNo);
