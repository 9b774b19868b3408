#include "platform/BriefWork.h"

#include <gtest/gtest.h>

#ifdef TESTS_WITH_WINDOWS
#include "controls/commands/InnerLoop.h"
#include "tests/support/Messages.h"

struct TestApplication : QApplication
{
    using QApplication::QApplication;

    bool notify(QObject* receiver, QEvent* event) override
    {
        const auto rule = TInnerLoop::Handling(*event);
        return QApplication::notify(receiver, event);
    }
};

// What a test leaves unread would be told in the next one's window.
struct TBarReader : testing::EmptyTestEventListener
{
    void OnTestEnd(const testing::TestInfo&) override
    {
        const TMessageCatcher reader;
        while (!IsBarRead())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
};
#else
#include <QGuiApplication>
using TestApplication = QGuiApplication;
#endif

#include <QStandardPaths>
#include <QTemporaryDir>

#include <filesystem>

#ifdef SUITE_SANITIZE
// A library of the HEIF encoder keeps some memory until the process ends, Qt PDF with each document that it refuses.
// GLib frees what it keeps of a thread as that ends, which may be just when leaks are looked for.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libx265\nleak:libQt6Pdf\nleak:libglib-2.0";
}
#endif

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("LC_ALL", "C.UTF-8"); // tests read what people are told
    const QTemporaryDir own; // test programs run side by side, and would hear and change what others do
    const QByteArray folder = QFile::encodeName(own.path());
    for (const char* use : { "HOME", "XDG_RUNTIME_DIR", "TMPDIR" })
        qputenv(use, folder);
    QStandardPaths::setTestModeEnabled(true);
    MomentForDisk = 60000;
    TestApplication application(argc, argv);
    testing::InitGoogleTest(&argc, argv);
#ifdef TESTS_WITH_WINDOWS
    testing::UnitTest::GetInstance()->listeners().Append(new TBarReader);
#endif
    const int result = RUN_ALL_TESTS();
    std::error_code any;
    std::filesystem::remove_all(folder.constData(), any); // also what Qt can't name
    return result;
}
