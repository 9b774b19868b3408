#include "controls/files/transfer/FileOperations.h"

#include "controls/commands/FollowedFiles.h"
#include "controls/commands/InnerLoop.h"
#include "controls/commands/KeptNames.h"
#include "controls/commands/Messages.h"
#include "controls/commands/MovedFiles.h"
#include "controls/commands/Translate.h"
#include "controls/files/transfer/FileTransfer.h"
#include "controls/files/transfer/TransferWindow.h"
#include "platform/BriefWork.h"
#include "platform/FreeName.h"
#include "platform/MovingFiles.h"
#include "platform/OpenFolder.h"
#include "platform/Ticket.h"
#include "platform/desktop/ClipboardData.h"

#include <QApplication>
#include <QClipboard>
#include <QDrag>
#include <QDropEvent>
#include <QMenu>
#include <QMimeData>
#include <QPointer>
#include <QTimer>
#include <QUrl>

#include <cerrno>
#include <sys/stat.h>

namespace {

const QString AddressList = QStringLiteral("text/uri-list"), PlainText = QStringLiteral("text/plain");
// How desktops tell a cut from a copy.
const QString GnomeFiles = QStringLiteral("x-special/gnome-copied-files");
const QString MateFiles = QStringLiteral("x-special/mate-copied-files"); // the same under another name
const QString KdeCut = QStringLiteral("application/x-kde-cutselection");

// Some programs name this machine as the host. What another one names lies elsewhere, and a name with a null character
// would be cut there, and be another file.
QStringList LocalPaths(const QMimeData& data)
{
    const QStringList here = { {}, QStringLiteral("localhost"), QSysInfo::machineHostName().toLower() };
    QStringList paths;
    for (QUrl url : data.urls()) {
        const bool isHere = url.isLocalFile() && here.contains(url.host());
        url.setHost({});
        const QString path = isHere ? QDir::cleanPath(url.toLocalFile()) : QString();
        if (QDir::isAbsolutePath(path) && !path.contains(QChar::Null))
            paths.push_back(path);
    }
    return paths;
}

bool IsCut(const QMimeData& data)
{
    return data.data(GnomeFiles).startsWith("cut") || data.data(MateFiles).startsWith("cut")
        || data.data(KdeCut) == "1";
}

TFileTransfer::TKind KindOf(Qt::DropAction action)
{
    return action == Qt::MoveAction ? TFileTransfer::Move
        : action == Qt::LinkAction  ? TFileTransfer::Link
                                    : TFileTransfer::Copy;
}

Qt::DropAction AskForAction(QWidget& window, QPoint place)
{
    QMenu menu(&window);
    QAction* move = menu.addAction(QIcon::fromTheme(QStringLiteral("go-jump")), tr("&Move Here"));
    QAction* copy = menu.addAction(QIcon::fromTheme(QStringLiteral("edit-copy")), tr("&Copy Here"));
    QAction* link = menu.addAction(QIcon::fromTheme(QStringLiteral("edit-link")), tr("&Link Here"));
    menu.addSeparator();
    menu.addAction(QIcon::fromTheme(QStringLiteral("process-stop")), tr("C&ancel"));
    QAction* chosen = WaitForAnswer([&] { return menu.exec(place); });
    return chosen == move ? Qt::MoveAction
        : chosen == copy  ? Qt::CopyAction
        : chosen == link  ? Qt::LinkAction
                          : Qt::IgnoreAction;
}

std::function<Qt::DropAction()> DroppedHere; // waits for the end of the drag, which must hear at once

// On the clipboard or in a drag. The files aren't held open, so that their volume can be taken out.
class TChosenFiles : public QMimeData
{
public:
    TChosenFiles(const TFollowedFiles& files, const QStringList& formats, bool isCut = false)
        : Files(std::make_shared<const TFollowedFiles>(files))
        , fFormats(formats)
        , fIsCut(isCut)
    {
        fNames.Set(Files->Names());
    }

    const std::shared_ptr<const TFollowedFiles> Files;

    QStringList formats() const override { return fFormats; }

protected:
    QVariant retrieveData(const QString& format, QMetaType) const override
    {
        if (format == KdeCut)
            return QByteArray(fIsCut ? "1" : "0");
        const QStringList paths = Files->Names();
        if (format == PlainText)
            return paths.join(QLatin1Char('\n'));
        QVariantList urls;
        QByteArray gnome = fIsCut ? "cut" : "copy";
        for (const QString& path : paths) {
            const QUrl url = QUrl::fromLocalFile(path);
            urls.push_back(url);
            gnome += '\n' + url.toEncoded();
        }
        return format == AddressList                      ? QVariant(urls)
            : format == GnomeFiles || format == MateFiles ? QVariant(gnome)
                                                          : QVariant();
    }

private:
    TKeptNames fNames;
    const QStringList fFormats;
    const bool fIsCut;
};

std::shared_ptr<const TFollowedFiles> FilesIn(const QMimeData& data)
{
    const auto* const ours = dynamic_cast<const TChosenFiles*>(&data);
    return ours ? ours->Files : std::make_shared<const TFollowedFiles>(LocalPaths(data));
}

// The numbers of those on the clipboard that are to be moved.
QSet<quint64>& CutFiles()
{
    static QSet<quint64> files;
    [[maybe_unused]] static const auto following = QObject::connect(
        QApplication::clipboard(), &QClipboard::dataChanged, QApplication::clipboard(), [] { files.clear(); });
    return files;
}

void PutOnClipboard(const TFollowedFiles& files, bool cut)
{
    QApplication::clipboard()->setMimeData(
        new TChosenFiles(files, { AddressList, PlainText, GnomeFiles, MateFiles, KdeCut }, cut));
    if (cut)
        for (const TFile& file : files.Chosen())
            CutFiles() += file.Id.Number;
}

// "The folder "Trip" holds 12 items. ..." for all folders among them; empty when there is none.
QString FoldersText(const QList<TFile>& files)
{
    QStringList names;
    std::vector<TOpenFolder::TItem> inside;
    for (const TFile& chosen : files) {
        if (chosen.Id.Exists() && !chosen.Id.IsFolder) // the disk needn't be asked
            continue;
        if (const QFileInfo file(chosen.Path); file.isDir() && !file.isSymLink()) {
            names += file.fileName();
            std::ignore = TOpenFolder(QFile::encodeName(chosen.Path)).Read(inside); // also names in an old encoding
        }
    }
    const size_t items = inside.size();
    if (names.isEmpty())
        return {};
    const QString count = items == 1 ? tr("1 item") : tr("%1 items").arg(items);
    return (names.size() == 1 ? tr("The folder \"%1\" holds %2").arg(names[0], count)
                              : tr("%1 folders among them hold %2").arg(names.size()).arg(count))
        + tr(", counting those that the list doesn't show.");
}

} // namespace

int GiveName(const QByteArray& from, const QByteArray& to, const TFileId& id)
{
    const auto move = [&id](const QByteArray& name, const QByteArray& newName) {
        const int error = MoveWithoutReplacing(name, newName, id);
        if (error == 0)
            MovedFiles().Tell({ { QFile::decodeName(name), QFile::decodeName(newName) } });
        return error;
    };
    if (QFile::decodeName(from).compare(QFile::decodeName(to), Qt::CaseInsensitive) != 0)
        return move(from, to);
    // Where case doesn't matter, the new spelling finds the file itself. So that steps aside before anybody asks: of a
    // Windows share, Linux would go on believing the answer.
    QByteArray aside;
    int error = EEXIST;
    while (error == EEXIST)
        error = move(from, aside = FreeName(from));
    if (error != 0)
        return error;
    error = move(aside, to);
    if (error != 0)
        move(aside, from);
    return error;
}

QString RenameFile(const TFile& file, const QString& newName, const QByteArray& foreignName)
{
    const QString& path = file.Path;
    if (newName.trimmed().isEmpty() || newName == QLatin1String(".") || newName == QLatin1String(".."))
        return tr("Please type a name.");
    if (newName.contains(QLatin1Char('/')) || newName.contains(QChar::Null))
        return tr("A name can't contain \"/\".");
    if (!foreignName.isEmpty() && newName.contains(QChar::ReplacementCharacter))
        return tr("Please replace every \"%1\" in the name.").arg(QChar(QChar::ReplacementCharacter));
    const QByteArray folder = QFile::encodeName(path.left(path.lastIndexOf(QLatin1Char('/')) + 1));
    const QByteArray from = foreignName.isEmpty() ? QFile::encodeName(path) : folder + foreignName;
    const QByteArray to = folder + QFile::encodeName(newName);
    const int error = GiveName(from, to, file.Id);
    if (error == 0)
        return {};
    if (error == ESTALE || (error == ENOENT && !file.IsThere()))
        return WhyMissing(path);
    if (error == EEXIST)
        return tr("There is already a file or folder named \"%1\".").arg(newName);
    return tr("\"%1\" could not be renamed: %2.").arg(path, WhyNotNamed(QFile::decodeName(to), error));
}

QString MakeNewFolder(const QString& parent, QString& made)
{
    for (int number = 1;; ++number) {
        QString name = number == 1 ? tr("New Folder") : tr("New Folder %1").arg(number);
        made = parent + (parent.endsWith(QLatin1Char('/')) ? QString() : QStringLiteral("/")) + name;
        if (mkdir(QFile::encodeName(made).constData(), 0777) == 0)
            return {};
        if (errno != EEXIST)
            return tr("No folder could be made in \"%1\": %2.").arg(parent, qt_error_string(errno));
    }
}

std::optional<QString> RenameInTurn(
    QObject& asker, const TFile& file, const TRename& rename, const std::function<void(const QString& problem)>& late)
{
    const auto work = [file, rename, moves = MovedFiles().Count(), ticket = TTicket({ file }, TTicket::Moves)] {
        ticket.Wait();
        return rename(NewFile(file, MovedFiles().Since(moves)));
    };
    const std::optional<QString> problem = RunBriefly(asker, work, late);
    if (QWidget* const window = QApplication::activeWindow(); window && !problem)
        ShowNote(*window, tr("The new name follows: the drive is still busy."));
    return problem;
}

bool DeleteFiles(QWidget* window, const QList<TFile>& files, bool permanently, std::function<void()> done)
{
    if (files.isEmpty())
        return false;
    const auto chosen = std::make_shared<const TFollowedFiles>(files);
    const QStringList& paths = chosen->Given();
    const QString what =
        paths.size() == 1 ? '"' + paths[0].section('/', -1) + '"' : tr("these %1 items").arg(paths.size());
    const QString folders = RunBriefly(
        *window, [files] { return FoldersText(files); },
        [](const QString&) {}).value_or(tr("Their volume doesn't answer yet. There may be folders among them."));
    if (permanently) {
        const auto decide = PrepareDeletion(window, chosen, std::move(done));
        const bool agreed = Confirm(window, tr("Delete"), tr("Delete %1 for good?").arg(what),
            (folders + '\n' + tr("This can't be undone.")).trimmed(), tr("&Delete"));
        decide(agreed);
        return agreed;
    }
    const bool agreed = folders.isEmpty()
        || Confirm(window, tr("Delete"), tr("Move %1 to the trash?").arg(what), folders, tr("&Move to Trash"));
    if (agreed)
        StartTransfer(window, TFileTransfer::Trash, chosen, {}, std::move(done));
    return agreed;
}

QMimeData* MakeDragData(const QList<TFile>& files)
{
    return new TChosenFiles(TFollowedFiles(files), { AddressList });
}

void PutFilesOnClipboard(const QList<TFile>& files, bool cut)
{
    if (!files.isEmpty())
        PutOnClipboard(TFollowedFiles(files), cut);
}

bool IsCut(const TFileId& file)
{
    return CutFiles().contains(file.Number);
}

void PasteFiles(QWidget* window, const QString& folder)
{
    const QMimeData* data = QApplication::clipboard()->mimeData();
    QMimeData answers; // of another program, which may not give any
    if (!dynamic_cast<const TChosenFiles*>(data)) {
        for (const QString& format : { AddressList, GnomeFiles, MateFiles, KdeCut })
            answers.setData(format, ClipboardData(format));
        data = &answers;
    }
    const auto files = FilesIn(*data);
    if (files->Given().isEmpty())
        return;
    if (!IsCut(*data))
        return StartTransfer(window, TFileTransfer::Copy, files, folder);
    QApplication::clipboard()->clear(); // what was moved can't be moved again
    StartTransfer(window, TFileTransfer::Move, files, folder, {}, [](const TFollowedFiles& undone) {
        constexpr int Moment = 200; // milliseconds, after which Wayland, too, knows that it was cleared
        QTimer::singleShot(Moment, qApp, [undone] {
            if (ClipboardFormats().isEmpty()) // nobody has copied anything since
                PutOnClipboard(undone, true);
        });
    });
}

Qt::DropAction DragFiles(QDrag& drag, Qt::DropActions actions)
{
    const TInnerLoop dragging;
    const Qt::DropAction action = drag.exec(actions, Qt::CopyAction);
    return DroppedHere ? std::exchange(DroppedHere, {})() : action;
}

void AcceptFiles(QWidget* window, QDropEvent& event, const QString& folder)
{
    const auto dropped =
        folder.isEmpty() ? std::make_shared<const TFollowedFiles>(QStringList()) : FilesIn(*event.mimeData());
    const bool isChosen = event.modifiers() & (Qt::ShiftModifier | Qt::ControlModifier);
    const auto transfer = [=, window = QPointer(window), target = TFollowedFiles({ folder }),
                              given = isChosen ? event.proposedAction() : Qt::IgnoreAction,
                              place = window->mapToGlobal(event.position().toPoint())] {
        const Qt::DropAction action = !window || dropped->Paths().isEmpty() ? Qt::IgnoreAction
            : isChosen                                                      ? given
                                                                            : AskForAction(*window, place);
        if (const QString now = target.Paths().value(0); action != Qt::IgnoreAction && now.isEmpty())
            ShowWarning(window, tr("Drop"), tr("This folder is gone, and another one has its name now."), folder);
        else if (action != Qt::IgnoreAction)
            StartTransfer(window, KindOf(action), dropped, now);
        return action;
    };
    if (event.source())
        DroppedHere = transfer;
    else
        QMetaObject::invokeMethod(window, transfer, Qt::QueuedConnection);
    event.setDropAction(Qt::CopyAction); // another program has nothing left to do
    event.accept();
}
