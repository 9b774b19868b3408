// The tools that ask before they act.
#include "editor/main/MainForm.h"

#include "editor/adjustments/AutoEnhance.h"
#include "editor/adjustments/Channels.h"
#include "editor/adjustments/Curves.h"
#include "editor/adjustments/SmallDialogs.h"
#include "editor/batch/BatchRun.h"
#include "editor/capture/CaptureCommands.h"
#include "editor/combine/MatchColor.h"
#include "editor/combine/MergeCommands.h"
#include "editor/frames/FrameMask.h"
#include "editor/geometry/GeometryCommands.h"
#include "editor/lossless/LosslessCommands.h"

void TMainForm::AddDialogs()
{
    for (const auto add : { AddGeometryCommands, AddMergeCommands, AddMatchColorCommand, AddAutoEnhanceCommand,
             AddSmallDialogCommands, AddChannelCommands, AddCurvesCommand, AddFrameMaskCommand, AddLosslessCommands,
             AddCaptureCommands, AddBatchCommand })
        add(fFrame);
}
