#include "platform/BriefWork.h"

#include <gtest/gtest.h>

#ifdef TESTS_WITH_WINDOWS
#include "controls/commands/InnerLoop.h"

#include <QApplication>

struct TestApplication : QApplication
{
    using QApplication::QApplication;

    bool notify(QObject* receiver, QEvent* event) override
    {
        const auto rule = TInnerLoop::Handling(*event);
        return QApplication::notify(receiver, event);
    }
};
#else
#include <QGuiApplication>
using TestApplication = QGuiApplication;
#endif

#include <QStandardPaths>
#include <QTemporaryDir>

#ifdef SUITE_SANITIZE
// A library of the HEIF encoder keeps some memory until the process ends, Qt PDF with each document that it refuses.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libx265\nleak:libQt6Pdf";
}
#endif

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QTemporaryDir home; // test programs run side by side, and would take each other's settings and lists
    qputenv("HOME", QFile::encodeName(home.path()));
    QStandardPaths::setTestModeEnabled(true);
    MomentForDisk = 60000;
    TestApplication application(argc, argv);
    ::testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
