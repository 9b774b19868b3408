// What the module "pdf" and the process that reads a document for it tell each other. While the process works on a
// request, it asks the program for parts of the file.
#pragma once

#include "modules/process/Messages.h"

#include <QSizeF>

enum TPdfRequest : uint8_t { OpenDocument, SizePage, DrawPage, CloseDocument }; // the last has no answer
enum TPdfReply : uint8_t { WantBytes, Answer };
