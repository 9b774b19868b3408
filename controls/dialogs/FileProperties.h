// The properties of files and folders: the desktop's window for them, else one of our own.
#pragma once

#include <QStringList>

class QWidget;

void ShowProperties(QWidget& window, const QStringList& paths); // returns at once
