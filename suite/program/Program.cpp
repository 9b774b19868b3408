#include "suite/program/Program.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/commands/WorkBar.h"
#include "controls/dialogs/AviCodecDialog.h"
#include "controls/imageview/PictureLoader.h"
#include "controls/widgets/ProgressWindow.h"
#include "platform/EndOfProgram.h"
#include "platform/IniStore.h"
#include "platform/OpenFolder.h"
#include "platform/SettingsFolders.h"
#include "platform/TemporaryFile.h"
#include "platform/desktop/DesktopCommand.h"
#include "suite/application/PortableMode.h"
#include "suite/application/SingleInstance.h"
#include "suite/application/Styles.h"
#include "suite/application/SuiteApplication.h"
#include "suite/launch/CustomShows.h"
#include "suite/settings/SettingsSwap.h"

#include <QCloseEvent>
#include <QPointer>
#include <QSessionManager>
#include <QTimer>

#include <mutex>

namespace {

// The switch is for nobody else.
bool TakePortableSwitch(TSuiteApplication& application, bool mayHaveMore)
{
    const QStringList& arguments = application.Arguments();
    if (arguments.value(0) != PortableSwitch || (arguments.size() > 1 && !mayHaveMore))
        return false;
    application.RemoveFirstArgument();
    return true;
}

// All is saved. A thread that still reads from a dead network volume, or is deep in a decoder, must neither hold the
// process nor lose what it stands on.
void EndWithoutHangingThreads(const TSuiteApplication& application, int exitCode)
{
    constexpr int Patience = 1000; // milliseconds
    if (TBusyThread::AllEnd(Patience))
        return;
    delete application.findChild<TSingleInstance*>(); // else the system keeps its lock while a thread hangs
    std::_Exit(exitCode);
}

// In the order of the moves. The disk may be slow: each writing out serves all that have waited for it.
void FollowShows(const TFileMoves& moves)
{
    static std::mutex turn, lock;
    static TFileMoves waiting;
    const std::lock_guard adding(lock);
    const bool isNext = waiting.isEmpty();
    waiting += moves;
    if (isNext)
        RunWithProgress(nullptr, QObject::tr("Custom Show"), [](TWorker&) {
            const std::lock_guard mine(turn);
            std::unique_lock taking(lock);
            const TFileMoves taken = std::exchange(waiting, {});
            taking.unlock();
            TShowKeeper::FollowOwn(taken);
        });
}

// Work may have failed while the window closed.
void ExitWhenAnswered()
{
    constexpr int LookAgain = 50; // milliseconds
    if (TInnerLoop::IsOpen())
        QTimer::singleShot(LookAgain, &ExitWhenAnswered);
    else
        QCoreApplication::exit();
}

int RunForm(TSuiteApplication& application, const TProgram& program, const std::function<TProgramForm*()>& makeForm)
{
    CreateSettingsFolders();
    CompleteSettingsSwap();
    TTemporaryFile::RemoveLeftovers(TOpenFolder(QFile::encodeName(SettingsFolder())));
    AskUserForAVICodecs();
    SetStyle(program.Style());
    TSuiteApplication::setWindowIcon(QIcon(ProgramIconFile(program.Name)));
    TSuiteApplication::setDesktopFileName("torvane-" + program.Name.toLower());
    TSuiteApplication::setQuitOnLastWindowClosed(false); // the form may be hidden for a while
    if (program.Prepare)
        program.Prepare(application.Arguments());

    const std::unique_ptr<TProgramForm> form(makeForm());
    if (form->windowTitle().isEmpty()) // the desktop shows the program's name then, but screen readers say nothing
        form->setWindowTitle(TSuiteApplication::applicationDisplayName());
    QObject::connect(&application, &TSuiteApplication::ArgumentsArrived, form.get(), &TProgramForm::OpenAgain);
    QObject::connect(form.get(), &TProgramForm::Closing, &application, &TSuiteApplication::HoldOtherStarts);
    QObject::connect(&application, &TSuiteApplication::SessionEnding, form.get(), [&form] {
        form->SaveSettings();
        TIniStore::FlushAll();
    });
    QObject::connect(&application, &QGuiApplication::commitDataRequest, form.get(), &TProgramForm::AskForSession);
    QObject::connect(&application, &TSuiteApplication::SessionOver, form.get(), &TProgramForm::SessionOver);
    // Only the form knows whom to ask; a progress window would refuse, or stop its work. The form may be hidden.
    QObject::connect(&application, &TSuiteApplication::MustEnd, form.get(), [&form] {
        QCloseEvent close;
        QCoreApplication::sendEvent(form.get(), &close);
    });
    QObject::connect(form.get(), &TProgramForm::MustWait, &application, [&application] { application.EndSoon(); });
    // Also what ends after the form
    QObject::connect(&MovedFiles(), &TMovedFiles::MovedHere, &application, &FollowShows);
    QObject::connect( // with whatever other windows are open
        form.get(), &TProgramForm::Ended, &application, &ExitWhenAnswered, Qt::QueuedConnection);
    form->Start(application.Arguments());
    const int result = TSuiteApplication::exec();
    BeginEndOfProgram();
    PictureLoader().Forget();
    return result;
}

} // namespace

void TProgramForm::OpenAgain(const QStringList&)
{
    TSuiteApplication::BringToFront(*this);
}

bool TProgramForm::FormCloseQuery()
{
    constexpr int LookAgain = 100; // milliseconds
    if (!LongWorkRunning())
        return true;
    bool hasEnded = false; // meanwhile, and nothing is left to ask
    QTimer look;
    look.callOnTimeout([&hasEnded, question = QPointer<QWidget>()]() mutable {
        if (!question)
            question = QApplication::activeModalWidget();
        if (question && !LongWorkRunning() && question == QApplication::activeModalWidget()) // not what work tells last
            hasEnded = question->close();
    });
    look.start(LookAgain);
    return Confirm(
               this, tr("Close"), tr("Work on files is still going on. Stop it and close?"), {}, tr("&Stop and Close"))
        || hasEnded;
}

bool TProgramForm::HasUnsavedWork() const
{
    return LongWorkRunning();
}

void TProgramForm::AskForSession(QSessionManager& session)
{
    const TAskingClose asking;
    const auto isAllowed = [&session] { // waits until other programs have been answered
        const TInnerLoop waiting;
        return session.allowsInteraction();
    };
    fMayEnd = false;
    if (!isAllowed())
        return;
    const bool isBusy = TInnerLoop::IsOpen(); // with a document, perhaps
    fMayEnd = !isBusy && FormCloseQuery();
    if (isBusy ? HasUnsavedWork() : !fMayEnd)
        session.cancel();
}

void TProgramForm::closeEvent(QCloseEvent* event)
{
    const TAskingClose asking;
    event->setAccepted(!TInnerLoop::IsOpen());
    if (!event->isAccepted()) // what lies beneath must return first
        return MustWait();
    Q_EMIT Closing(fClosing = true);
    if (!fSessionOver)
        TellUnseenNews();
    event->setAccepted((fSessionOver && fMayEnd) || FormCloseQuery());
    if (!event->isAccepted())
        return Closing(fClosing = false);
    RunGuarded(this, tr("Save Settings"), [this] { SaveSettings(); });
    const bool wasVisible = isVisible();
    hide(); // other programs that end may keep it waiting
    if (QString error; !TIniStore::FlushAll(&error) && wasVisible)
        ShowWarning(this, tr("Settings"), tr("The settings could not be saved."), error);
    Q_EMIT Ended();
}

int RunProgram(int argc, char* argv[], const TProgram& program, const std::function<TProgramForm*()>& makeForm)
{
    const bool multi = argc > 1 && !program.MultiSwitch.isEmpty() && program.MultiSwitch == argv[1];
    TSuiteApplication application(argc, argv, program.Name, program.Title);
    int result = EXIT_FAILURE;
    const auto end = qScopeGuard([&] { EndWithoutHangingThreads(application, result); });
    TPortableMode portable;
    if (!portable.Start(TakePortableSwitch(application, program.PortableWithFurtherArguments)))
        return EXIT_SUCCESS;
    if (!multi && !application.BecomeFirstInstance(program.InstanceName)) {
        if (application.findChild<TSingleInstance*>()->IsOnOtherScreen())
            ShowInformation(nullptr, program.Title,
                QObject::tr("%1 is open on another screen where you are logged in. What you start here appears there.")
                    .arg(program.Title));
        return EXIT_SUCCESS;
    }

    RunGuarded(nullptr, QObject::tr("Start"), [&] { result = RunForm(application, program, makeForm); });
    FinishQuietWork();
    TIniStore::FlushAll();
    if (multi) // the ordinary instance, if one runs, comes to the front
        TSingleInstance(program.InstanceName).CheckPreviousInstance({ program.MultiSwitch });
    return result;
}
