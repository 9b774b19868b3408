#include "suite/launch/Launchers.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/Failure.h"
#include "platform/IniStore.h"
#include "platform/SettingsFolders.h"
#include "platform/desktop/FileManager.h"
#include "platform/desktop/Processes.h"
#include "suite/application/Activation.h"
#include "suite/finder/TargetPaths.h"
#include "suite/launch/CustomShows.h"
#include "suite/launch/PathList.h"

#include <QFileInfo>
#include <QGuiApplication>
#include <QMessageBox>
#include <QProcess>

namespace {

void HandOver(QWidget* window, const QString& program, const QStringList& paths,
    const std::function<void(const QStringList& paths)>& write)
{
    if (!IsProgramInstalled(program))
        return;
    const QStringList listed = ListablePaths(window, program, paths);
    if (listed.isEmpty() && !paths.isEmpty())
        return;
    write(listed);
    StartProgram(program);
}

auto QueueIn(const QString& list)
{
    return [list](const QStringList& paths) { QueuePaths(SettingsFile(list), paths); };
}

void SetCarrowbyFolder(const QString& folder)
{
    TIniStore& store = TIniStore::ForFile(SettingsFile("Carrowby.ini"));
    const QString append = store.ReadString(u"Carrowby Options", u"AppendToCurrentFolders_Down", "FALSE");
    if (append != "TRUE" && append != "FALSE")
        return;
    const QString before = append == "TRUE" ? store.ReadString(u"Carrowby", u"Folder") : QString();
    store.WriteString(u"Carrowby", u"Folder", (before.isEmpty() ? before : before + ';') + LocationOfFolder(folder));
    if (!store.Flush())
        Fail(store.Error());
}

} // namespace

QString& ProgramsFolder()
{
    static QString folder = ExecutableFolder();
    return folder;
}

QString ProgramPath(const QString& name)
{
    return ProgramsFolder() + '/' + name;
}

bool IsProgramInstalled(const QString& name)
{
    return QFileInfo(ProgramPath(name)).isFile();
}

void StartProgram(const QString& name, const QStringList& arguments)
{
    if (IsProgramInstalled(name))
        StartDetached(ProgramPath(name), arguments, LeaveOfDesktop());
}

void StartEditor(QWidget* window, const QStringList& paths)
{
    constexpr int Many = 30;
    if (paths.size() >= Many && IsProgramInstalled("Editor")
        && !Confirm(window, "Editor", QObject::tr("Open all of these files in Editor at once?"),
            QObject::tr("Selected files: %1").arg(paths.size()), QObject::tr("&Open")))
        return;
    HandOver(window, "Editor", paths, QueueIn(EditorFilesList));
}

void StartPanoptraViewer(QWidget* window, const QStringList& paths)
{
    HandOver(window, "PanoptraViewer", paths, QueueIn(PanoptraViewerFilesList));
}

void StartCarrowby(QWidget* window, const QString& folder)
{
    if (!IsProgramInstalled("Carrowby") || ListablePaths(window, "Carrowby", { folder }).isEmpty())
        return;
    SetCarrowbyFolder(folder);
    PutCustomShowAside(); // it would be shown in place of the folders
    StartProgram("Carrowby");
}

void StartCarrowbyWithFiles(QWidget* window, QStringList paths)
{
    paths.removeIf([](const QString& path) { return !IsKnownImageFormat(path); });
    if (paths.isEmpty())
        ShowInformation(window, "Carrowby", QObject::tr("There is no picture among the selected files."));
    else
        HandOver(window, "Carrowby", paths, HandOverFoundImages);
}

void ShowInFileExplorer(QWidget& window, const QString& folder)
{
    ExploreFolder(folder, &window, [&window] {
        ShowWarning(&window, QObject::tr("Open File Explorer Here"),
            QObject::tr("The desktop has no file manager to open the folder with."));
    });
}

void StartSearch(const QString& folder)
{
    StartProgram("Search", { folder });
}

void StartKestrane(QWidget& window)
{
    if (!IsProgramInstalled("Kestrane"))
        return;
    const QString program = QGuiApplication::applicationDisplayName().remove("Torvane ");
    if (WaitForAnswer([&] {
            return QMessageBox::question(&window, "Kestrane", QObject::tr("Start Kestrane and close %1?").arg(program),
                QMessageBox::Yes | QMessageBox::No, QMessageBox::No);
        })
        != QMessageBox::Yes)
        return;
    if (window.close()) // unless its unsaved work keeps it
        StartProgram("Kestrane");
}

void StartDetached(const QString& path, const QStringList& arguments, const QByteArray& leave)
{
    QProcess program;
    program.setProgram(path);
    program.setArguments(arguments);
    if (!leave.isEmpty()) {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(ActivationToken, leave);
        program.setProcessEnvironment(environment);
    }
    if (program.startDetached())
        return;
    const QString reason = QFileInfo::exists(path) ? QObject::tr("%1 is not a program that can be started.")
                                                   : QObject::tr("The program %1 is missing.");
    Fail(reason.arg(path));
}

void OpenDocument(QWidget& window, const QString& pathOrAddress)
{
    OpenWithDesktop(pathOrAddress, &window, [&window, pathOrAddress] {
        ShowWarning(&window, QObject::tr("Open"), QObject::tr("The desktop could not open this."), pathOrAddress);
    });
}
