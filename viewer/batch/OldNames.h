// Names that aren't UTF-8, as old systems and archives have left them. Nothing opens a file by such a name.
#pragma once

#include "platform/FileId.h"

#include <QList>

class QWidget;

// Asks whether such names are to be written anew, and answers the files as they are called then. None: the answer was
// no.
QList<TFile> WithReadableNames(QWidget* window, QList<TFile> files);
