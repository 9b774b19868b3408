#include "suite/application/SuiteApplication.h"

#include "tests/controls/files/Fixture.h"
#include "tests/support/Messages.h"

TEST(SuiteApplication, AnExceptionThatNobodyCatchesGivesAMessage)
{
    const auto run = [] {
        qApp->~QApplication(); // of the tests; this process never returns to them
        int argc = 1;
        char name[] = "Test";
        char* argv[] = { name, nullptr };
        TSuiteApplication application(argc, argv, "Test", "Test");
        TMessageCatcher messages;
        QTimer::singleShot(0, [] { throw std::runtime_error("The reason."); });
        std::_Exit(WaitFor([&] { return !messages.Texts.filter("The reason.").isEmpty(); }, 10000) ? 0 : 1);
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "The reason");
}
