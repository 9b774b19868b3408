// What a batch is to do, as a value: nothing that happens to the dialog or the documents changes a running one.
#pragma once

#include "editor/lossless/LosslessTransform.h"
#include "imaging/bitmap/Pixels.h"

#include <QStringList>

class TIOParams;
class TZidarUdProc;

enum TBatchMode : int { bmActions, bmActionsAndConverting, bmConverting };
enum TBatchSource : int { bsOpenedFiles, bsFolder, bsFavorites };

// A part of an action: one undo entry in a document. It runs on any thread.
struct TBatchStep
{
    QString Caption;
    std::function<void(TZidarUdProc&, TIOParams&)> Run = {};
    // Of one that clears metadata: for a JPEG document that isn't converted.
    std::function<void(const QString& path)> RunOnFile = {};

    bool ChangesPixels() const { return !RunOnFile; }
};

struct TBatchOutput
{
    QString Folder; // empty: that of each source
    QString Extension;
    bool KeepOriginalFile = false;
    int BatchIncNumbering = 1; // the first number to try before the name of a file that is kept
    std::function<void(TIOParams&)> SetCompression = {};
};

struct TBatchJob
{
    TBatchSource Source = bsFolder;
    QStringList Pictures; // the files of a folder or list
    std::vector<TBatchStep> Steps;
    std::optional<TBatchOutput> Output;
    std::optional<TLosslessOptions> Lossless; // stands alone
    bool CloseAfterTransform = false;
};
