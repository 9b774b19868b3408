// A folder of small files, and waiting for what happens in the background.
#pragma once

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QTemporaryDir>
#include <QThread>

#include <gtest/gtest.h>

#include <atomic>
#include <cstdio>
#include <fcntl.h>
#include <thread>

inline bool WaitFor(const std::function<bool()>& condition, int milliseconds = 60000)
{
    QElapsedTimer clock;
    for (clock.start(); !condition(); QThread::msleep(1)) { // what it waits for needs the processor
        if (clock.elapsed() > milliseconds)
            return false;
        QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
    }
    return true;
}

// Another program that exchanges two names all the time.
class TExchange
{
public:
    TExchange(const QString& one, const QString& other)
        : fThread([this, one = QFile::encodeName(one), other = QFile::encodeName(other)] {
            while (!fIsOver)
                renameat2(AT_FDCWD, one.constData(), AT_FDCWD, other.constData(), RENAME_EXCHANGE);
        })
    { }
    ~TExchange()
    {
        fIsOver = true;
        fThread.join();
    }

private:
    std::atomic<bool> fIsOver = false;
    std::thread fThread;
};

class TTestFolder
{
public:
    QString Path(const QString& name = {}) const { return name.isEmpty() ? fFolder.path() : fFolder.filePath(name); }

    QString Write(const QString& name, const QByteArray& content = "x") const
    {
        QDir().mkpath(QFileInfo(Path(name)).path());
        QFile file(Path(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
        return Path(name);
    }

    QString WritePicture(const QString& name, QSize size = { 400, 300 }, QColor color = Qt::red) const
    {
        QImage image(size, QImage::Format_RGB32);
        image.fill(color);
        EXPECT_TRUE(image.save(Path(name)));
        return Path(name);
    }

    QString MakeFolder(const QString& name) const
    {
        EXPECT_TRUE(QDir().mkpath(Path(name)));
        return Path(name);
    }

    QByteArray Read(const QString& name) const
    {
        QFile file(Path(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("(missing)");
    }

    QStringList Names(const QString& folder = {}) const
    {
        return QDir(Path(folder)).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot, QDir::Name);
    }

private:
    QTemporaryDir fFolder;
};
