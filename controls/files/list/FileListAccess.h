// What a screen reader learns of a file list: it is a table in the report style, else a list of names.
#pragma once

#include <QAccessible>

class QItemSelection;
class TFileList;

QAccessibleInterface* MakeAccessibleFileList(const QString& className, QObject* object); // a factory for QAccessible
void TellFocusedFile(TFileList& list);
void TellSelectedFiles(TFileList& list, const QItemSelection& selected, const QItemSelection& deselected);
