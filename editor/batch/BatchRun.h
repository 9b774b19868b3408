// Runs a batch over the open documents or over files. A picture that fails doesn't end it.
#pragma once

#include "editor/batch/BatchJob.h"

class TEditorFrame;

// Answers a line for each picture that failed, or was saved under another name than its own.
QStringList RunBatch(TEditorFrame& frame, const TBatchJob& job);

void AddBatchCommand(TEditorFrame& frame);
