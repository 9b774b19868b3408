// The files of greedy/ and hostile/ are small, and claim gigabytes or hours.
#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/view/View.h"

#include <QDir>

#include <gtest/gtest.h>

#include <sys/times.h>
#include <unistd.h>

namespace {

bool IsPDF(const QFileInfo& file)
{
    return file.suffix() == u"pdf";
}

// Of the processor, also in processes that have ended since: others use it too, and then all takes longer.
int SecondsOfWork()
{
    tms ticks;
    times(&ticks);
    return int((ticks.tms_utime + ticks.tms_stime + ticks.tms_cutime + ticks.tms_cstime) / sysconf(_SC_CLK_TCK));
}

// Through the hub of many frames, and through that of a view with layers. PDF files are drawn as thumbnails, which are
// given up sooner.
template <typename Check> void ForEachFile(const char* folderName, const Check& check)
{
    const QDir folder(qEnvironmentVariable("SAMPLE_IMAGES") + folderName);
    if (!folder.exists())
        GTEST_SKIP() << "SAMPLE_IMAGES names no folder with such files";
    for (const QFileInfo& file : folder.entryInfoList(QDir::Files)) {
        SCOPED_TRACE(qPrintable(file.fileName()));
        const int before = SecondsOfWork();
        if (!IsPDF(file)) {
            TZidarUdMIO io;
            check(file, io.LoadFromFileAuto(file.filePath()), io.Failure());
        }
        TIEView view;
        view.IO().Params().AutoScaleImport = IsPDF(file);
        const bool isLoaded = view.IO().LoadFromFileAuto(file.filePath());
        if (!isLoaded || view.IO().Params().ImageCount < 2) // the first of many frames may be sound
            check(file, isLoaded, view.IO().Failure());
        EXPECT_LT(SecondsOfWork() - before, 60); // a PDF page may take 30
    }
}

} // namespace

TEST(GreedyFiles, AreRefusedByTheBudget)
{
    ForEachFile("/greedy", [](const QFileInfo&, bool isLoaded, const TIEFailure& failure) {
        EXPECT_FALSE(isLoaded);
        EXPECT_EQ(failure.Kind, iefkOverBudget) << qPrintable(failure.Reason);
    });
}

TEST(HostileFiles, EndSoonInLittleMemory)
{
    ForEachFile("/hostile", [](const QFileInfo& file, bool isLoaded, const TIEFailure& failure) {
        const bool isDamaged = IsPDF(file) || file.suffix() == u"j2k" || file.suffix() == u"jp2";
        EXPECT_FALSE(isLoaded);
        EXPECT_EQ(failure.Kind, isDamaged ? iefkDamaged : iefkOverBudget) << qPrintable(failure.Reason);
    });
}
