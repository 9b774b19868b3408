// The commands of the Image menu that have no dialog of their own.
#pragma once

#include <QString>

class TEditorFrame;
class TZidarUdProc;

struct TProcessingOperation
{
    QString UndoCaption;
    void (*Run)(TZidarUdProc&);
};

TProcessingOperation ProcessingOperation(QByteArrayView command); // of one that asks nothing

void AddProcessingCommands(TEditorFrame& frame);
