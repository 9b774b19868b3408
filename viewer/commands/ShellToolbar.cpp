#include "viewer/commands/ShellToolbar.h"

#include "controls/commands/Commands.h"
#include "controls/commands/Messages.h"
#include "controls/files/browser/FolderBrowser.h"
#include "platform/Volumes.h"

#include <QDropEvent>
#include <QMimeData>
#include <QPainter>

namespace {

constexpr int LongestCaption = 140; // logical pixels

QString CaptionOf(const QString& folder)
{
    return folder == "/" ? folder : folder.section('/', -1);
}

QStringList FoldersIn(const QMimeData& data)
{
    QStringList folders;
    for (const QUrl& address : data.urls())
        if (IsFolderThere(address.toLocalFile()))
            folders += QDir::cleanPath(address.toLocalFile());
    return folders;
}

QByteArray RemoveCommandName(int index)
{
    return "RemoveShellButton" + QByteArray::number(index + 1);
}

} // namespace

TShellToolbar::TShellToolbar(TCommands& commands, TFolderBrowser& browser)
    : fCommands(commands)
    , fBrowser(browser)
{
    setObjectName("VirtualShellToolbar1");
    setAccessibleName(tr("Folder Buttons"));
    setToolTip(tr("Drag Here"));
    setAcceptDrops(true);
    setIconSize({ 16, 16 });
    setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    setContextMenuPolicy(Qt::PreventContextMenu);
    setMinimumSize(120, 28);
    AddCommands();
}

void TShellToolbar::AddCommands()
{
    const TCondition any = [this] { return !fFolders.isEmpty(); };
    fCommands.Add({
        { "AddShellToolBarButton", tr("Add &Button"), "bookmark-new", {},
            [this] { SetFolders(fFolders + QStringList(fBrowser.Folder())); },
            [this] { return fFolders.size() < MaxButtons; } },
        { "RemoveShellToolBarButtons", tr("&Remove Button"), "bookmark-remove", {},
            [this] { RemoveShellButtonAt(fFolders.size() - 1); }, any },
        { "RemoveAllButtons1", tr("&Remove All Buttons"), "", { Qt::CTRL | Qt::ALT | Qt::Key_R },
            [this] { SetFolders({}); }, any },
    });
    TCommandNames names;
    for (int index = 0; index < MaxButtons; ++index) {
        names += RemoveCommandName(index);
        fCommands.Add({ .Name = names.last(),
            .Text = QStringLiteral("%1.").arg(index + 1),
            .Run = [this, index] { RemoveShellButtonAt(index); },
            .Enabled = [this, index] { return index < fFolders.size(); } });
    }
    fCommands.AddMenu({ "PopupMenu2", {}, "",
        names << ""
              << "RemoveAllButtons1" });
}

void TShellToolbar::SetFolders(const QStringList& folders)
{
    fFolders = folders.mid(0, MaxButtons);
    qDeleteAll(actions());
    for (const QString& folder : std::as_const(fFolders)) {
        const QString caption = MenuText(fontMetrics().elidedText(CaptionOf(folder), Qt::ElideMiddle, LongestCaption));
        QAction* button =
            addAction(QIcon::fromTheme("folder"), caption, this, [this, folder] { fBrowser.BrowseTo(folder); });
        button->setIconText(caption);
        button->setToolTip(PlainToolTip(folder));
    }
    for (int index = 0; index < MaxButtons; ++index)
        fCommands[RemoveCommandName(index)].setText(
            QStringLiteral("%1. %2").arg(index + 1).arg(MenuText(CaptionOf(fFolders.value(index)))).trimmed());
    fCommands.UpdateSoon();
    update();
    Q_EMIT ButtonsChanged();
}

void TShellToolbar::RemoveShellButtonAt(qsizetype index)
{
    SetFolders(fFolders.mid(0, index) + fFolders.mid(index + 1));
}

void TShellToolbar::LoadFromFile(const QString& fileName)
{
    fStored = ReadFolderList(fileName);
    if (fStored)
        SetFolders(*fStored);
}

void TShellToolbar::SaveToFile(const QString& fileName)
{
    if (fStored != fFolders && WriteFolderList(fileName, fFolders)) // another computer may have changed it
        fStored = fFolders;
}

void TShellToolbar::paintEvent(QPaintEvent*)
{
    if (!fFolders.isEmpty())
        return;
    QPainter painter(this);
    const QColor faint = palette().placeholderText().color();
    painter.setPen(QPen(faint, 1, Qt::DotLine));
    painter.drawRect(rect().adjusted(4, 5, -6, -6));
    painter.drawText(rect(), Qt::AlignCenter, toolTip());
}

void TShellToolbar::dragEnterEvent(QDragEnterEvent* event)
{
    if (fFolders.size() == MaxButtons || FoldersIn(*event->mimeData()).isEmpty())
        return;
    event->setDropAction(Qt::CopyAction); // never a move: the folder stays where it is
    event->accept();
}

void TShellToolbar::dropEvent(QDropEvent* event)
{
    SetFolders(fFolders + FoldersIn(*event->mimeData()));
    event->setDropAction(Qt::CopyAction);
    event->accept();
}
