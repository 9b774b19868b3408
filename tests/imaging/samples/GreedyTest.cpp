// The files of greedy/ are tiny, and claim gigabytes.
#include "imaging/io/multiframe/MultiFrameIO.h"

#include <QDir>

#include <gtest/gtest.h>

TEST(GreedyFiles, AreRefusedByTheBudget)
{
    const QDir folder(qEnvironmentVariable("SAMPLE_IMAGES") + "/greedy");
    if (!folder.exists())
        GTEST_SKIP() << "SAMPLE_IMAGES names no folder with such files";
    for (const QFileInfo& file : folder.entryInfoList(QDir::Files)) {
        TZidarUdMIO io;
        EXPECT_FALSE(io.LoadFromFileAuto(file.filePath())) << qPrintable(file.fileName());
        EXPECT_EQ(io.Failure().Kind, iefkOverBudget) << qPrintable(file.fileName() + ": " + io.Error());
    }
}
