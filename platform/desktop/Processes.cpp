#include "platform/desktop/Processes.h"

#include <QProcess>

void StartAndWatch(const QString& program, const QStringList& arguments, QObject* context,
    const std::function<void()>& failed, const std::function<void()>& done)
{
    auto* process = new QProcess; // without an owner, whose end would kill it
    process->setProcessChannelMode(QProcess::ForwardedChannels);
    process->setStandardInputFile(QProcess::nullDevice());
    QObject::connect(process, &QProcess::stateChanged, process, [process](QProcess::ProcessState state) {
        if (state == QProcess::NotRunning)
            process->deleteLater();
    });
    QObject::connect(
        process, &QProcess::errorOccurred, context,
        [failed](QProcess::ProcessError error) {
            if (error == QProcess::FailedToStart)
                failed();
        },
        Qt::QueuedConnection);
    QObject::connect(
        process, &QProcess::finished, context,
        [failed, done](int code, QProcess::ExitStatus status) {
            if (status == QProcess::NormalExit)
                code != 0 ? failed() : done();
        },
        Qt::QueuedConnection);
    process->start(program, arguments);
}

void OpenWithDesktop(const QString& pathOrAddress, QObject* context, const std::function<void()>& failed)
{
    StartAndWatch("xdg-open", { pathOrAddress }, context, failed);
}

std::optional<QString> RunTool(const QString& program, const QStringList& arguments)
{
    constexpr int Patience = 5000; // milliseconds
    QProcess process;
    process.start(program, arguments, QIODevice::ReadOnly);
    if (!process.waitForFinished(Patience) || process.exitStatus() != QProcess::NormalExit || process.exitCode() != 0)
        return {};
    return QString::fromUtf8(process.readAllStandardOutput());
}
