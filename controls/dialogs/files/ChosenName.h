// A file dialog goes by the name that was typed or clicked last, whatever happens to the files in its list.
#pragma once

#include <QStringList>

class QFileDialog;

QString WithoutSpacesAtEnd(QString name); // which nobody means, and which would hide its extension
void KeepChosenName(QFileDialog& dialog); // when it is shown
QStringList WaitForFiles(QFileDialog& dialog); // those that were agreed to. None: cancelled
