#include "suite/application/SuiteApplication.h"

#include "controls/commands/InnerLoop.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Messages.h"

#include <csignal>

namespace {

// In a process of its own, which never returns to the tests.
void ExpectGood(const std::function<bool()>& isGood)
{
    const auto run = [&] {
        qApp->~QApplication(); // of the tests
        int argc = 1;
        char name[] = "Test";
        char* argv[] = { name, nullptr };
        const TSuiteApplication application(argc, argv, "Test", "Test");
        std::_Exit(isGood() ? 0 : 1);
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

} // namespace

TEST(SuiteApplication, AnExceptionThatNobodyCatchesGivesAMessage)
{
    ExpectGood([] {
        TMessageCatcher messages;
        QTimer::singleShot(0, [] { throw std::runtime_error("The reason."); });
        return WaitFor([&] { return !messages.Texts.filter("The reason.").isEmpty(); });
    });
}

TEST(SuiteApplication, EndsWhenWorkAndQuestionsHaveReturned)
{
    ExpectGood([] {
        QWidget window;
        window.show();
        QObject::connect(static_cast<TSuiteApplication*>(qApp), &TSuiteApplication::MustEnd, &window, [&] {
            window.close();
            TSuiteApplication::exit();
        });
        bool hasStayed = false, isCancelled = false;
        QTimer::singleShot(0, [&] {
            auto work = std::make_unique<TInnerLoop>();
            std::raise(SIGTERM);
            hasStayed = !WaitFor([&] { return !window.isVisible(); }, 500);
            work.reset();
            QMessageBox question(QMessageBox::Question, "Save", "Save it?", QMessageBox::Save | QMessageBox::Cancel);
            QMenu menu;
            menu.addAction("Move Here");
            isCancelled = !WaitForAnswer([&] { return menu.exec({}); })
                && WaitForAnswer(question) == QMessageBox::Cancel && window.isVisible();
        });
        TSuiteApplication::exec();
        return hasStayed && isCancelled && !window.isVisible();
    });
}
