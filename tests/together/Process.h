// One of the suite's programs as a real process, whoever has started it. Each call waits until it can be done or has
// come true.
#pragma once

#include "tests/controls/files/Fixture.h"

#include <QLocalSocket>
#include <QThread>

#include <csignal>

class TProcess
{
public:
    TProcess(const QString& runtimeFolder, const QString& name)
        : fFolder(runtimeFolder)
        , fName(name)
    { }

    [[nodiscard]] bool HasWindow() const { return Await({ "window" }); }
    [[nodiscard]] bool Choose(const QString& commandOrButton) const { return Await({ "choose", commandOrButton }); }
    [[nodiscard]] bool Enter(const QString& field, const QString& text) const
    {
        return Await({ "enter", field, text });
    }
    [[nodiscard]] bool Says(const QString& text) const { return Await({ "says", text }); }
    [[nodiscard]] bool Shows(const QColor& color, int leastPixels = 5000) const
    {
        return Await({ "shows", color.name(), QString::number(leastPixels) });
    }
    [[nodiscard]] bool ChooseFile(const QString& path, const QString& button) const
    {
        return Enter("fileNameEdit", path) && Choose(button);
    }
    [[nodiscard]] bool End() const
    {
        const QStringList sockets = Sockets(); // they go before the process does
        for (const QString& socket : sockets)
            kill(ProcessOf(socket), SIGTERM);
        return Poll(
            [&] { return std::ranges::none_of(sockets, [this](const QString& socket) { return Lives(socket); }); });
    }

    bool Ask(const QStringList& words) const
    {
        for (const QString& name : Sockets()) {
            QLocalSocket socket;
            socket.connectToServer(fFolder + '/' + name);
            if (socket.waitForConnected() && socket.write(words.join('\t').toUtf8() + '\n') > 0
                && socket.waitForReadyRead(Patience) && socket.readAll() == "y")
                return true;
        }
        return false;
    }

private:
    static constexpr int Patience = 60000;

    static bool Poll(const std::function<bool()>& condition)
    {
        return WaitFor([&] { return condition() || (QThread::msleep(100), false); }, Patience);
    }
    static int ProcessOf(const QString& socket) { return socket.section('-', -1).toInt(); }

    bool Await(const QStringList& words) const
    {
        const bool isDone = Poll([&] { return Ask(words); });
        EXPECT_TRUE(isDone) << qPrintable(fName + ": " + words.join(' '));
        return isDone;
    }
    // A second start lives beside the first for a moment.
    QStringList Sockets() const
    {
        QStringList names = QDir(fFolder).entryList({ "probe-" + fName + "-*" }, QDir::System | QDir::Files);
        names.removeIf([this](const QString& name) { return !Lives(name); });
        return names;
    }
    bool Lives(const QString& socket) const
    {
        return QFile::symLinkTarget(QStringLiteral("/proc/%1/exe").arg(ProcessOf(socket))).endsWith(fName);
    }

    const QString fFolder, fName;
};
