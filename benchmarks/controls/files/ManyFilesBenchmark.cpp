// A folder of 300,000 files that is listed, sorted by what only the pictures tell, and written to by another program.
// "pause" is the longest time that the window's thread worked without answering, in milliseconds; "left" are the
// megabytes that the program holds on to after it has gone on to another folder.
#include "controls/files/list/FileList.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

#include <thread>
#include <unistd.h>

namespace {

constexpr int FileCount = 300'000, Pictures = 30;

struct TWorld
{
    TWorld()
    {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        static int count = 1;
        static char name[] = "ManyFilesBenchmark";
        static char* arguments[] = { name, nullptr };
        new QApplication(count, arguments);
        for (int i = 0; i < Pictures; ++i) {
            QImage image(16 + i, 16, QImage::Format_RGB32);
            image.fill(Qt::gray);
            image.save(Folder.filePath(QStringLiteral("%1.jpg").arg(i)));
        }
        QDir().mkdir(Path());
        QDir().mkdir(Folder.filePath("empty"));
        for (int i = 0; i < FileCount; ++i)
            if (link(qPrintable(Folder.filePath(QStringLiteral("%1.jpg").arg(i % Pictures))), qPrintable(File(i))) != 0)
                qFatal("no link could be made");
    }

    QString Path() const { return Folder.filePath("many"); }
    QString File(int number) const { return Path() + QStringLiteral("/IMG_%1.jpg").arg(number, 6, 10, QChar('0')); }

    QTemporaryDir Folder;
};

double Megabytes()
{
    QFile file("/proc/self/statm");
    return file.open(QIODevice::ReadOnly) ? file.readAll().split(' ')[1].toDouble() * 4096 / 1e6 : 0;
}

double Worked()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

// Runs the window until the condition holds; answers the longest pause.
double RunUntil(const std::function<bool()>& done)
{
    double longest = 0;
    while (!done()) {
        const double before = Worked();
        QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
        longest = std::max(longest, Worked() - before);
    }
    return longest;
}

void ListSortAndFollow(benchmark::State& state)
{
    static const TWorld world;
    for (auto _ : state) {
        const double before = Megabytes();
        TFolderBrowser browser;
        TFileList list(elsReport);
        TFileList other(elsThumbnail);
        list.SetBrowser(&browser);
        other.SetBrowser(&browser);
        list.resize(1400, 900);
        list.show();
        TFileListModel& files = browser.Files();
        QElapsedTimer clock;
        clock.start();
        browser.BrowseTo(world.Path());
        state.counters["list pause"] = RunUntil([&] { return files.State() == fsReady; });
        state.counters["list seconds"] = double(clock.restart()) / 1e3;
        state.counters["held"] = Megabytes();
        list.SelectAll();

        files.SetOrder({ fcDimensions, Qt::AscendingOrder });
        state.counters["click pause"] = double(clock.nsecsElapsed()) / 1e6;
        state.counters["sort pause"] = RunUntil([&] { return clock.hasExpired(20'000); });

        files.SetOrder({ fcDateModified, Qt::DescendingOrder });
        RunUntil([&] { return !files.Sorting(); });
        std::atomic<bool> ending = false;
        std::thread writer([&] {
            for (int i = 0; !ending; ++i) {
                QFile file(world.Path() + QStringLiteral("/new%1.jpg").arg(i));
                if (file.open(QIODevice::WriteOnly))
                    file.write("new");
                if (i % 2)
                    unlink(qPrintable(world.File(i)));
                usleep(2000);
            }
        });
        clock.start();
        state.counters["write pause"] = RunUntil([&] { return clock.hasExpired(8'000); });
        ending = true;
        writer.join();
        state.counters["read again"] = RunUntil([&] { return clock.hasExpired(13'000); });

        browser.BrowseTo(world.Folder.filePath("empty"));
        state.counters["leave pause"] = RunUntil([&] { return clock.hasExpired(16'000); });
        state.counters["left"] = Megabytes() - before;
    }
}

BENCHMARK(ListSortAndFollow)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
