#include "viewer/commands/NavigationCommands.h"

#include "controls/commands/Commands.h"
#include "controls/commands/Messages.h"
#include "controls/commands/Translate.h"
#include "controls/files/tree/FolderTree.h"
#include "suite/launch/Launchers.h"
#include "viewer/browsing/BrowsingPanes.h"
#include "viewer/browsing/Preview.h"
#include "viewer/commands/NetworkDrives.h"

#include <QMenu>
#include <QMouseEvent>
#include <QToolButton>

namespace {

class TMenuOnShift : public QObject
{
public:
    explicit TMenuOnShift(QToolButton& button)
        : QObject(&button)
    {
        button.installEventFilter(this);
    }

    bool eventFilter(QObject* object, QEvent* event) override
    {
        if (event->type() != QEvent::MouseButtonPress)
            return false;
        auto* button = static_cast<QToolButton*>(object);
        const auto* press = static_cast<QMouseEvent*>(event);
        const bool asked = press->button() == Qt::LeftButton && press->modifiers() == Qt::ShiftModifier;
        if (asked && button->isEnabled())
            button->menu()->popup(press->globalPosition().toPoint());
        return asked;
    }
};

void KeepFilled(QMenu& menu, const std::function<void()>& fill)
{
    QObject::connect(&menu, &QMenu::aboutToShow, &menu, [&menu, fill] {
        menu.clear();
        fill();
    });
}

void SwitchFocus(TBrowsingPanes& panes)
{
    if (panes.ListHasFocus()) {
        panes.Tree().setFocus();
        return;
    }
    panes.FocusFiles();
    if (panes.SelectedCount() == 0)
        panes.ActiveList().SelectRow(0);
}

void Refresh(TBrowsingPanes& panes)
{
    if (panes.TreeHasFocus())
        panes.Tree().Refresh();
    constexpr int Moment = 300; // milliseconds, in which most folders are read. Others lie on a slow disk, or hold a
                                // link to a network folder that doesn't answer.
    if (!panes.ActiveList().Files()->FinishReading(Moment))
        ShowNote(
            *panes.window(), QObject::tr("This folder is still being read. New files appear when that has ended."));
    panes.ActiveList().Files()->PutInOrder();
    panes.ActiveList().RereadAndRefresh();
}

void OpenFileExplorerHere(TBrowsingPanes& panes, TPreview& preview)
{
    ShowInFileExplorer(panes, panes.ShownFolder());
    preview.Dismiss();
}

} // namespace

void AddNavigationCommands(TCommands& commands, TBrowsingPanes& panes, TPreview& preview)
{
    TFolderBrowser& browser = panes.Browser();
    TFolderHistory& history = browser.History();
    const auto canGoUp = std::make_shared<bool>(false); // asks the system, so not at every step through a list
    commands.Add({
        { "Back1", tr("Back"), "go-previous", { Qt::ALT | Qt::Key_Left }, [&] { history.Back(); },
            [&] { return history.CanGoBack(); } },
        { "Forward1", tr("Forward"), "go-next", { Qt::ALT | Qt::Key_Right }, [&] { history.Forward(); },
            [&] { return history.CanGoForward(); } },
        { "UpFolder1", tr("Up"), "go-up", { Qt::ALT | Qt::Key_Up }, [&] { browser.GoUp(); }, [=] { return *canGoUp; } },
        { "ClearList1", tr("Clear List..."), "edit-clear-history", {}, [&] { history.Clear(); },
            [&] { return history.Count() > 1; } },
        // The keys and buttons that mice and keyboards have for this
        { "BrowserBackward", tr("Backward"), "", { Qt::Key_Back },
            [&] { commands.Run(panes.OnThumbview() ? "Back1" : "PreviousImage1"); } },
        { "BrowserForward", tr("Forward"), "", { Qt::Key_Forward },
            [&] { commands.Run(panes.OnThumbview() ? "Forward1" : "NextImage1"); } },

        { "ModeSwitch1", tr("Preview or Thumbview"), "", { Qt::Key_F12 },
            [&] { panes.SetThumbview(!panes.OnThumbview()); } },
        { "ModeSwitch2", tr("Folders or Files"), "", { Qt::Key_F11 }, [&] { SwitchFocus(panes); },
            [&] { return !panes.IsExpanded(); } },
        { "Refresh1", tr("Refresh"), "view-refresh", { Qt::Key_F5 }, [&] { Refresh(panes); } },
        { "OpenFileExplorerHere1", tr("Open File Explorer Here"), "system-file-manager", {},
            [&] { OpenFileExplorerHere(panes, preview); } },
        { "MapNetworkDrive1", tr("Map Network Drive..."), "network-connect", {}, [&] { MapNetworkDrive(panes); } },
        { "DisconnectNetworkDrive1", tr("Disconnect Network Drive..."), "network-disconnect", {},
            [&] { DisconnectNetworkDrive(panes); } },
    });
    commands.RepeatWhileHeld({ "Back1", "Forward1", "UpFolder1", "BrowserBackward", "BrowserForward" });

    const auto rootChanged = [&browser, &commands, canGoUp] {
        *canGoUp = browser.CanGoUp();
        commands.Update();
    };
    QObject::connect(&browser, &TFolderBrowser::RootChanged, &commands, rootChanged);
    QObject::connect(&browser, &TFolderBrowser::RootFolderChanged, &commands, rootChanged);
    QObject::connect(&history, &TFolderHistory::Change, &commands, &TCommands::UpdateSoon);

    QMenu& menu = commands.AddMenu({ "PopupMenuMRU", {} });
    KeepFilled(menu, [&] {
        commands.Fill(menu, { "Cut1", "Copy1", "Paste1", "Delete1", "Rename1", "", "Properties1", "" });
        history.FillPopupMenu(menu, TFolderHistory::Backward);
        commands.Fill(menu, { "ClearList1" });
    });
}

void AddHistoryMenus(TCommands& commands, QToolBar& bar, TBrowsingPanes& panes)
{
    TFolderHistory& history = panes.Browser().History();
    for (const TFolderHistory::TDirection direction : { TFolderHistory::Backward, TFolderHistory::Ahead }) {
        const bool back = direction == TFolderHistory::Backward;
        QMenu& menu = commands.AddMenu({ back ? "PopupMenuBack" : "PopupMenuForward", {} });
        KeepFilled(menu, [&history, &menu, direction] { history.FillPopupMenu(menu, direction); });
        QToolButton& button = commands.Button(bar, back ? "Back1" : "Forward1");
        button.setMenu(&menu);
        button.setPopupMode(QToolButton::DelayedPopup);
        new TMenuOnShift(button);
    }
}
