// The options of a format, with the image beside what saving will make of it.
#pragma once

#include "controls/dialogs/formats/SaveSample.h"

#include <QFont>

#include <optional>

class QWidget;

constexpr int IEM_ALL_IMAGES = -7;
constexpr int IEM_SELECTED_IMAGES = -9;

struct TParamsDialogOptions
{
    int FileType = 0; // none: the user chooses among the formats that have options
    bool SimplifiedParamsDialogs = true; // without the options that few people need
    bool ShowApplyButton = false;
    std::function<bool()> OnDoPreviews = {}; // answering true takes the dialog's place
    bool LockPreview = true; // the result follows every change; else it waits for a button
    std::optional<QFont> PreviewFont = {}; // none: that of all dialogs
};

// True after OK: the record then has the options chosen.
bool DoPreviews(QWidget* window, TZidarUdIO& io, const TParamsDialogOptions& options = {});
bool DoPreviews(QWidget* window, TZidarUdMIO& io, int idx, const TParamsDialogOptions& options = {});
bool DoPreviews(QWidget* window, const TSaveSample& sample, const TParamsDialogOptions& options);
