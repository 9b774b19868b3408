// The programs whose settings can be kept as profiles.
#pragma once

#include <QStringList>

struct TProfiledProgram
{
    QString Caption;
    QString Name; // of its file, of its folder of profiles, and the start of its controls' names
    QStringList Files; // the first is its main settings file
    QStringList AlsoReset = {};
};

inline const TProfiledProgram ProfiledPrograms[] = {
    { "Viewer", "Viewer",
        { "Viewer.ini", "ViewerMRU.cfg", "ViewerToolBarSettings.cfg", "ViewerWindowColumnStates.ini" } },
    { "Carrowby", "Carrowby", { "Carrowby.ini", "CarrowbyProgramConfigs.ini", "CustomShow.txt" } },
    { "Editor", "Editor", { "Editor.ini" } },
    { "Search", "Search", { "Search.ini" }, { "SearchColumnStates.ini" } },
    { "Panoptra Viewer", "PanoptraViewer", { "PanoptraViewer.ini" } },
};
