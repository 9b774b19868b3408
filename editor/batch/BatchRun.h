// Runs a batch over the open documents or over files. A picture that fails doesn't end it.
#pragma once

#include "editor/batch/BatchJob.h"

class TEditorFrame;

struct TBatchReport
{
    QStringList Remarks; // a line for each picture that failed, lost something, or has another name than its own
    QStringList Written; // files
    QStringList Renewed; // those of them that are made of what they held before
};
TBatchReport RunBatch(TEditorFrame& frame, const TBatchJob& job);

void AddBatchCommand(TEditorFrame& frame);
