#include "suite/application/SuiteApplication.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "imaging/bitmap/QtThreads.h"
#include "platform/BackgroundWork.h"
#include "platform/EndOfProgram.h"
#include "suite/application/Activation.h"
#include "suite/application/Composing.h"
#include "suite/application/ControlNames.h"
#include "suite/application/Devices.h"
#include "suite/application/ModalWindows.h"
#include "suite/application/ShownControls.h"
#include "suite/application/SingleInstance.h"

#include <QDir>
#include <QKeyEvent>
#include <QSocketNotifier>
#include <QTimer>
#include <QUrl>
#include <QWidget>

#include <csignal>
#include <fcntl.h>
#include <thread>
#include <unistd.h>

namespace {

int SignalPipe[2] = { -1, -1 };

void OnEndSignal(int)
{
    const char any = 0;
    [[maybe_unused]] const auto written = write(SignalPipe[1], &any, 1);
}

QStringList AbsoluteArguments(const QStringList& arguments)
{
    QStringList absolute;
    for (const QString& argument : arguments.mid(1)) {
        const QUrl address(argument);
        if (address.isLocalFile())
            absolute += address.toLocalFile();
        else if (!QFileInfo(argument).isAbsolute() && QFileInfo::exists(argument))
            absolute += QDir::cleanPath(QDir().absoluteFilePath(argument));
        else
            absolute += argument;
    }
    return absolute;
}

// While there is room for them. Nobody waits for that.
void StartPaintingThreads()
{
    const auto start = [busy = std::make_shared<TBusyThread>()] {
        try {
            IEStartThreadsOfQt();
        } catch (const std::exception&) { }
    };
    try {
        std::thread(start).detach();
    } catch (const std::system_error&) { }
}

// Of the person at the desktop
bool IsInput(const QEvent& event)
{
    static constexpr QEvent::Type Types[] = { QEvent::KeyPress, QEvent::ShortcutOverride, QEvent::MouseButtonPress,
        QEvent::MouseButtonRelease, QEvent::MouseButtonDblClick, QEvent::Wheel, QEvent::TouchBegin, QEvent::Drop };
    const bool drags =
        event.type() == QEvent::MouseMove && static_cast<const QMouseEvent&>(event).buttons() != Qt::NoButton;
    return event.spontaneous() && (drags || std::ranges::find(Types, event.type()) != std::end(Types));
}

} // namespace

TSuiteApplication::TSuiteApplication(int& argc, char** argv, const QString& name, const QString& title)
    : QApplication(argc, argv)
    , fArguments(AbsoluteArguments(arguments()))
{
    setApplicationName(name);
    setApplicationDisplayName(title);
    setDesktopFileName(name);
    connect(this, &QGuiApplication::commitDataRequest, this, &TSuiteApplication::SessionEnding);
    PrepareActivation();
    KeepModalWindowsInSight(*this);
    KeepComposedText(*this);
    SurviveDevices(*this);
    EndCleanlyOnSignals();
    NameControlsForReaders();
    StartPaintingThreads();
}

TSuiteApplication::~TSuiteApplication() = default;

bool TSuiteApplication::BecomeFirstInstance(const QString& name)
{
    fInstance = new TSingleInstance(name, this);
    connect(fInstance, &TSingleInstance::ArgumentsArrived, this, &TSuiteApplication::ArgumentsArrived);
    connect(fInstance, &TSingleInstance::OtherStartWaits, this, [] {
        if (QWidget* question = activeModalWidget())
            BringToFront(*question);
    });
    return fInstance->CheckPreviousInstance(fArguments);
}

void TSuiteApplication::HoldOtherStarts(bool on)
{
    fIsClosing = on;
    if (fInstance)
        fInstance->Hold(on);
}

// The windows are closed as by the user, so that settings are kept.
void TSuiteApplication::EndCleanlyOnSignals()
{
    if (pipe2(SignalPipe, O_CLOEXEC | O_NONBLOCK) != 0)
        return;
    auto* notifier = new QSocketNotifier(SignalPipe[0], QSocketNotifier::Read, this);
    connect(notifier, &QSocketNotifier::activated, this, [this] {
        char any = 0;
        [[maybe_unused]] const auto taken = read(SignalPipe[0], &any, 1);
        Q_EMIT SessionEnding();
        EndSoon();
    });
    for (const int number : { SIGTERM, SIGINT, SIGHUP })
        std::signal(number, OnEndSignal);
}

void TSuiteApplication::EndSoon(int milliseconds)
{
    QTimer::singleShot(milliseconds, this, &TSuiteApplication::End);
}

void TSuiteApplication::End()
{
    constexpr int Pause = 200; // milliseconds
    if (fIsClosing) // else it would take the open question for answered
        return;
    if (!TInnerLoop::IsOpen())
        Q_EMIT MustEnd();
    else if (TInnerLoop::EndInnermost())
        EndSoon(Pause);
}

// The session may end the program at any time.
bool TSuiteApplication::event(QEvent* event)
{
    if (event->type() != QEvent::Quit)
        return QApplication::event(event);
    event->ignore();
    Q_EMIT SessionOver();
    EndSoon();
    return true;
}

bool TSuiteApplication::notify(QObject* receiver, QEvent* event)
{
    const auto rule = TInnerLoop::Handling(*event);
    std::optional<TOccasion> occasion;
    if (IsInput(*event))
        occasion.emplace(TOccasion::Command);
    else if (event->type() == QEvent::MetaCall || event->type() == QEvent::Timer) // so work and other programs tell
        occasion.emplace(TOccasion::News);
    try {
        if (const std::unique_ptr<QKeyEvent> repeated = fHeldKey.Marked(*event)) {
            const bool handled = notify(receiver, repeated.get());
            event->setAccepted(repeated->isAccepted());
            return handled;
        }
        if (event->type() == QEvent::Show && !event->spontaneous())
            PrepareControl(*receiver);
        auto* const pressed = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
        if (fHeldKey.IsDone(*receiver, *event) || (pressed && HandleOrdinaryKey(*receiver, *pressed)))
            return true;
        if (event->type() == QEvent::ShortcutOverride && IsShiftedDigit(*static_cast<QKeyEvent*>(event))) {
            event->accept();
            return true;
        }
        const bool handled = QApplication::notify(receiver, event);
        if (pressed && !pressed->isAccepted() && receiver == focusObject())
            pressed->setAccepted(HandleDigit(*pressed));
        return handled;
    } catch (...) {
        ReportSoon(ReasonOf(std::current_exception()));
        return true;
    }
}

// Not from within the event, which may be a painting; and one message for a fault that repeats itself.
void TSuiteApplication::ReportSoon(const QString& reason)
{
    qWarning("%s", qUtf8Printable(reason));
    if (fReporting.exchange(true))
        return;
    const auto report = [this, reason] {
        fReporting = false;
        ShowWarning(activeWindow(), tr("Error"), tr("Something went wrong. The program goes on."), reason);
    };
    QMetaObject::invokeMethod(this, report, Qt::QueuedConnection);
}

void TSuiteApplication::BringToFront(QWidget& window)
{
    const bool onlyMarksIt = qEnvironmentVariableIsSet("SWAYSOCK"); // Sway does so with all windows that come up
    const bool isAllowed = !platformName().startsWith("wayland") || applicationState() == Qt::ApplicationActive
        || (qEnvironmentVariableIsSet(ActivationToken) && !onlyMarksIt);
    if (!isAllowed && !activeModalWidget())
        window.hide(); // a new window comes up by itself, an old one only if the program in use has given leave
    if (window.isMinimized())
        window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    if (!window.isVisible()) // else newer versions of Qt select the text in its field, and the next key replaces it
        window.show();
    window.raise();
    Activate(*window.windowHandle());
}
