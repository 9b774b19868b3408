#include "editor/files/HandOver.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/commands/Occasion.h"
#include "controls/imageview/PictureLoader.h"
#include "editor/document/Frame.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/SettingsFolders.h"
#include "platform/TextFile.h"
#include "suite/application/PortableMode.h"
#include "suite/launch/PathList.h"

#include <QApplication>
#include <QDropEvent>
#include <QFileInfo>
#include <QMainWindow>
#include <QMdiArea>
#include <QMimeData>

namespace {

constexpr int RetryTime = 200; // milliseconds

QStringList ImagesAmong(QStringList paths)
{
    paths.removeIf([](const QString& path) { return !IsKnownImageFormat(path); });
    return paths;
}

QStringList DroppedFiles(const QDropEvent& event)
{
    QStringList paths;
    for (const QUrl& url : event.mimeData()->urls())
        if (url.isLocalFile())
            paths += url.toLocalFile();
    return paths;
}

} // namespace

THandOver::THandOver(TEditorFrame& frame)
    : QObject(&frame)
    , fFrame(frame)
{
    fTimer.setSingleShot(true);
    fTimer.callOnTimeout(this, &THandOver::OpenEditorFiles);
    fWatcher.addPath(SettingsFolder());
    connect(&fWatcher, &QFileSystemWatcher::directoryChanged, this, [this] {
        if (QFileInfo::exists(SettingsFile(EditorFilesList)))
            Open({});
    });
    frame.Window().setAcceptDrops(true);
    frame.Window().installEventFilter(this);
}

void THandOver::Open(const QStringList& paths)
{
    fWaiting += paths;
    fWaiting.removeAll(PortableSwitch);
    fTimer.start(0);
}

void THandOver::OpenEditorFiles()
{
    if (TInnerLoop::IsOpen() || !fFrame.IsIdle() || QApplication::activePopupWidget())
        return fTimer.start(RetryTime);
    if (!fFrame.Window().isVisible()) // closed: they are for the next start
        return;
    const TOccasion news(TOccasion::News); // they were chosen elsewhere, and somebody may be drawing here
    const QStringList listed = ClaimUnicodePathList(SettingsFile(EditorFilesList));
    const QStringList images = ImagesAmong(listed);
    if (images.size() < listed.size())
        ShowNote(fFrame.Window(), tr("Only pictures are taken from other programs. File \u203A Open opens films too."));
    QStringList files = images + std::exchange(fWaiting, {});
    files.removeDuplicates();
    files.removeIf([this](const QString& path) { return ShowOpenOne(path); });
    fFrame.OpenFiles(files);
}

// Many double-click a button. Of two windows with one photo, the other would hold a picture that is in no file any
// more.
bool THandOver::ShowOpenOne(const QString& path)
{
    const QList<TMDIChild*>& documents = fFrame.MDIChildren();
    const auto open = std::ranges::find_if(documents, [&](TMDIChild* document) { return document->IsAsIn(path); });
    if (open == documents.end())
        return false;
    fFrame.Activate(**open);
    return true;
}

bool THandOver::eventFilter(QObject*, QEvent* event)
{
    if (event->type() != QEvent::DragEnter && event->type() != QEvent::Drop)
        return false;
    auto& drop = static_cast<QDropEvent&>(*event);
    const QStringList files = DroppedFiles(drop);
    if (files.isEmpty())
        return false;
    drop.setDropAction(Qt::CopyAction); // its source must keep the files
    drop.accept();
    if (event->type() == QEvent::Drop)
        Open(files);
    return true;
}

void DecodeFirstFile(const QStringList& arguments)
{
    QStringList listed;
    IEReadTextFile(SettingsFile(EditorFilesList), listed);
    if (const QString first = (ImagesAmong(listed) + arguments).value(0); HasJpegExtension(first))
        PictureLoader().DecodeAhead({ { .Path = first, .RawInHalf = false } });
}
