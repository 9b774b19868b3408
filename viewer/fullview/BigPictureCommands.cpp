// Commands, menus and bars of the full view.
#include "viewer/fullview/BigPicture.h"

#include "controls/commands/Messages.h"
#include "controls/commands/StatusPanel.h"
#include "suite/launch/Help.h"
#include "suite/launch/LaunchCommands.h"
#include "suite/marks/MarkCommands.h"
#include "suite/marks/MarkPainting.h"
#include "suite/picture/PictureCommands.h"
#include "suite/picture/PictureView.h"
#include "suite/picture/ZoomCommands.h"
#include "suite/wallpaper/WallpaperForm.h"
#include "viewer/options/Options.h"
#include "viewer/video/VideoForm.h"

#include <QGuiApplication>
#include <QStatusBar>
#include <QToolBar>
#include <QToolButton>

void TBigPicture::MakeCommands()
{
    AddPictureCommands(fCommands, *fPicture,
        { [this](int direction) { Step(direction); }, Always, { Qt::Key_Backspace, Qt::Key_Back, Qt::Key_PageUp },
            { Qt::Key_Space, Qt::Key_Forward, Qt::Key_PageDown } });

    const TCondition shown = [this] { return !fPicture->IsEmpty(); };
    const TCondition monitors = [] { return QGuiApplication::screens().size() > 1; };
    fCommands.Add({
        { "Close1", tr("Close"), "window-close", { Qt::Key_Escape, Qt::Key_Return, Qt::Key_Enter }, [this] { close(); },
            Always, {}, Always, tr("Esc to Close Window") },
        { "TellOfDelete", tr("Delete"), "", { Qt::Key_Delete },
            [this] { ShowNote(*this, tr("Press Esc first: pictures are deleted in the list.")); } },
        { "ShrinkToFit1", tr("&Shrink To Fit"), "", { Qt::CTRL | Qt::Key_S }, [this] { ShrinkToFit2Click(); }, shown,
            [this] { return !fOriginalSize; }, Always, {}, "Size" },
        { "OriginalSize1", tr("&Original Size"), "", { Qt::CTRL | Qt::Key_O }, [this] { OriginalSize2Click(); }, shown,
            [this] { return fOriginalSize; }, Always, {}, "Size" },
        // One key leads in and out.
        { "FullScreenView1", tr("Full Screen View"), "view-fullscreen", { Qt::CTRL | Qt::Key_F },
            [this] { FullScreenView1Click(); }, shown, {}, [this] { return !fFullScreenView; } },
        { "Unhide1", tr("&Normal View"), "view-restore", { Qt::CTRL | Qt::Key_F }, [this] { Unhide1Click(); }, Always,
            {}, [this] { return fFullScreenView; } },
        { "N1stMonitor1", tr("1st Monitor"), "", { Qt::CTRL | Qt::Key_1 }, [this] { GoToMonitor(0); }, monitors, {},
            Always, tr("Switches Window to 1st Monitor") },
        { "N2ndMonitor1", tr("2nd Monitor"), "", { Qt::CTRL | Qt::Key_2 }, [this] { GoToMonitor(1); }, monitors, {},
            Always, tr("Switches Window to 2nd Monitor") },
    });
    const TCommandNames modes = { "ShrinkToFit1", "OriginalSize1", "", "Unhide1", "FullScreenView1" };
    fCommands.AddMenu(
        { "ChangeMode1", tr("Change Mode"), "", modes, [this, shown] { return shown() || fFullScreenView; } });
    fCommands.AddMenu(
        { "ChangeWindowModeButton", {}, "view-fullscreen", modes, shown, Always, tr("Change Window Mode") });
    fCommands
        .AddMenu({ "Goto1", tr("Go To"), "video-display", { "N1stMonitor1", "N2ndMonitor1" }, monitors, Always,
            tr("Switch Between Two Monitors") })
        .setToolTipsVisible(true);

    fCommands.Add({ "AddToFavorites1", tr("Add To Favorites"), "list-add", { Qt::CTRL | Qt::Key_D },
        [this] { AddToFavorites1Click(); },
        [this] { return IsImageSelected() && !InFavorites() && !fMultipage.IsShown(); } });
    fMultipage.Allowed = [this, shown] { return shown() && !InFavorites(); };
    AddVideoCommands(fCommands, *this);
    AddLaunchCommands(fCommands, *this, { "Editor1" });
    AddWallpaperCommands(fCommands, *this, shown);
    AddHelpCommand(fCommands);
    TCheckOption& showMarks = Options().General.ShowRatingandColorLabels;
    AddMarkCommands(fCommands, *this, showMarks, [this] { return fPicture->HasPicture() && !InFavorites(); });
    ShowMarksOn(*fPicture, showMarks, [this] { return IsVideoSelected(); });
}

void TBigPicture::MakeMenusAndBars()
{
    fCommands.AddMenu({ "PopupMenu1", {}, "",
        PictureMenus
            + TCommandNames { "ChangeMode1", "Goto1", "", "SetWallpaper1", "ImageInfo1", "MultipageView1",
                "AddToFavorites1", "RatingColorLabels1", "Video1", "Editor1", "", "Close1" } });
    fCommands.SetPopupMenu(*fPicture, "PopupMenu1");

    addToolBar(fBar);
    fCommands.Fill(*fBar,
        TCommandNames { "Close1", "" } + PictureBar
            + TCommandNames { "", "ChangeWindowModeButton", "Goto1", "", "SetWallpaper1", "ImageInfo1",
                "MultipageView1", "Editor1" });
    for (const char* name : { "Close1", "ChangeWindowModeButton", "Goto1" })
        fCommands.Button(*fBar, name).setToolButtonStyle(Qt::ToolButtonTextBesideIcon);

    fPosition = AddStatusPanel(*statusBar(), 150, 0, tr("Position - %1:%2").arg(9999).arg(9999));
    fPosition->SetText(tr("Position:"));
    TStatusPanel* zoom = AddStatusPanel(*statusBar(), 110, 0, tr("Zoom: %1 %").arg(TZoomCommands::HighestZoom));
    zoom->SetText(tr("Zoom: 100%"));
    connect(&fPicture->ZoomCommands(), &TZoomCommands::ZoomChanged, zoom,
        [zoom](int percent) { zoom->SetText(tr("Zoom: %1 %").arg(percent)); });
    fFileText = AddStatusPanel(*statusBar(), 300, 1);
}
