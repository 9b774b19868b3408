#include "controls/files/browser/FolderBrowser.h"

#include "platform/Volumes.h"

#include <QStandardPaths>

namespace {

QString ParentOf(const QString& folder)
{
    qsizetype slash = folder.lastIndexOf(QLatin1Char('/'));
    return folder == QLatin1String("/") ? QString() : slash == 0 ? QStringLiteral("/") : folder.left(slash);
}

QString CleanPath(const QString& path)
{
    QString clean = path;
    if (clean == QLatin1String("~") || clean.startsWith(QLatin1String("~/")))
        clean.replace(0, 1, QDir::homePath());
    return QDir::cleanPath(QDir().absoluteFilePath(clean));
}

} // namespace

TFolderBrowser::TFolderBrowser(QObject* parent)
    : QObject(parent)
{
    connect(&fHistory, &TFolderHistory::BrowseRequested, this, [this](const QString& folder) {
        if (Answers(folder))
            Show(folder, {});
    });
    connect(&MovedFiles(), &TMovedFiles::Moved, &fHistory, &TFolderHistory::Follow);
    connect(
        &fFiles, &TFileListModel::FolderMoved, this, [this] { TellFolder(Folder()); },
        Qt::QueuedConnection); // when whoever renamed it is done with that
}

bool TFolderBrowser::BrowseTo(const QString& path)
{
    if (path.isEmpty())
        return false;
    QString target = CleanPath(path);
    if (!Answers(target))
        return false;
    QFileInfo info(target);
    if (info.isDir())
        return Show(target, {});
    if (info.exists() || info.isSymLink())
        return Show(ParentOf(target), target);
    Q_EMIT BrowseFailed(target, tr("There is no file or folder \"%1\".").arg(target));
    return false;
}

bool TFolderBrowser::Answers(const QString& path)
{
    const bool answers = VolumeAnswers(path);
    if (!answers)
        Q_EMIT BrowseFailed(path, NoAnswerText(path));
    return answers;
}

bool TFolderBrowser::Show(const QString& folder, const QString& file)
{
    if (folder != Folder()) {
        Q_EMIT RootChanging(folder);
        fFiles.SetFolder(folder, file);
        TellFolder(folder);
    } else if (!file.isEmpty() && fFiles.RowOf(file) < 0) {
        fFiles.Adopt(file);
    }
    if (!file.isEmpty())
        Q_EMIT FileChosen(file);
    return true;
}

void TFolderBrowser::TellFolder(const QString& folder)
{
    fName.Set({ folder });
    fHistory.Add(folder);
    Q_EMIT RootChanged(folder);
}

void TFolderBrowser::AskFolderSize(const QString& folder)
{
    if (folder == Folder() && fFiles.State() == fsReady && fFiles.FilesSize() >= 0) {
        Q_EMIT FolderSizeKnown(folder, fFiles.FilesSize());
        return;
    }
    TFolderRequest request;
    request.Folder = folder;
    request.Filter = TFileFilter(QString()); // only the sum is wanted
    request.InBatches = false;
    fSizeReader.OnBatch = [this, folder](TFolderBatch&& batch) { Q_EMIT FolderSizeKnown(folder, batch.FilesSize); };
    fSizeReader.Start(request);
}

void TFolderBrowser::SetRootFolder(TRootFolder root)
{
    if (fRootFolder == root)
        return;
    fRootFolder = root;
    Q_EMIT RootFolderChanged();
}

QString TFolderBrowser::DesktopFolder()
{
    QString desktop = QStandardPaths::writableLocation(QStandardPaths::DesktopLocation);
    return IsFolderThere(desktop) ? QDir::cleanPath(desktop) : QDir::homePath();
}

bool TFolderBrowser::CanGoUp() const
{
    QString folder = Folder();
    if (folder.isEmpty() || folder == QLatin1String("/"))
        return false;
    return fRootFolder == rfDrives ? VolumeOf(folder).Path != folder : folder != DesktopFolder();
}

bool TFolderBrowser::GoUp()
{
    if (!CanGoUp())
        return false;
    QString from = Folder();
    QString to = ParentOf(from);
    while (!IsFolderThere(to)) // the folder and those around it may be gone
        to = ParentOf(to);
    return Show(to, from);
}
