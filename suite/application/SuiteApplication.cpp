#include "suite/application/SuiteApplication.h"

#include "suite/application/SingleInstance.h"

#include <QDir>
#include <QSocketNotifier>
#include <QUrl>
#include <QWidget>

#include <csignal>
#include <fcntl.h>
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

} // namespace

TSuiteApplication::TSuiteApplication(
    int& argc, char** argv, const QString& name, const QString& title, const QString& instanceName)
    : QApplication(argc, argv)
    , fArguments(AbsoluteArguments(arguments()))
    , fInstance(new TSingleInstance(instanceName, this))
{
    setApplicationName(name);
    setApplicationDisplayName(title);
    setDesktopFileName(name);
    fIsFirst = fInstance->CheckPreviousInstance(fArguments);
    connect(fInstance, &TSingleInstance::ArgumentsArrived, this, &TSuiteApplication::ArgumentsArrived);
    EndCleanlyOnSignals();
}

TSuiteApplication::~TSuiteApplication() = default;

void TSuiteApplication::ReleaseInstance()
{
    fInstance->Release();
}

// The windows are closed as by the user, so that settings are kept.
void TSuiteApplication::EndCleanlyOnSignals()
{
    if (pipe2(SignalPipe, O_CLOEXEC | O_NONBLOCK) != 0)
        return;
    auto* notifier = new QSocketNotifier(SignalPipe[0], QSocketNotifier::Read, this);
    connect(notifier, &QSocketNotifier::activated, this, [notifier] {
        notifier->setEnabled(false);
        closeAllWindows();
        quit();
    });
    for (const int number : { SIGTERM, SIGINT, SIGHUP })
        std::signal(number, OnEndSignal);
}

void TSuiteApplication::BringToFront(QWidget& window)
{
    if (window.isMinimized())
        window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.show();
    window.raise();
    window.activateWindow();
}
