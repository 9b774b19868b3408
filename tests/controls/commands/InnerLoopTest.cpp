#include "controls/commands/InnerLoop.h"

#include "tests/controls/files/Fixture.h"
#include "tests/support/Messages.h"

#include <QSocketNotifier>

#include <thread>
#include <unistd.h>

#ifdef SUITE_SANITIZE
TEST(InnerLoop, NobodyAsksWithinASocketsEventOrAHalfDoneClose)
{
    struct TAsking : QWidget
    {
        explicit TAsking(bool first)
            : IsFirst(first)
        { }
        void closeEvent(QCloseEvent*) override
        {
            const auto first = IsFirst ? std::make_unique<TAskingClose>() : nullptr;
            QMessageBox question;
            WaitForAnswer(question);
        }
        const bool IsFirst;
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    TMessageCatcher messages;
    TAsking(true).close();
    EXPECT_EQ(messages.Texts.size(), 1);
    EXPECT_DEATH(TAsking(false).close(), "beneath");

    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    QSocketNotifier arrived(ends[0], QSocketNotifier::Read);
    QObject::connect(&arrived, &QSocketNotifier::activated, [] {
        QMessageBox question;
        WaitForAnswer(question);
    });
    const auto receive = [&] {
        ASSERT_EQ(write(ends[1], "x", 1), 1);
        WaitFor([] { return false; }, 1000);
    };
    EXPECT_DEATH(receive(), "beneath");
}

TEST(InnerLoop, WorkAsksNothing)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto ask = [] { std::thread([] { WaitForAnswer([] { return 0; }); }).join(); };
    EXPECT_DEATH(ask(), "before it begins");
}
#endif

TEST(InnerLoop, ADialogThatStaysHoldsTheEndOnlyWhenTheUserWantsIt)
{
    struct TBusy : QDialog
    {
        void reject() override
        {
            const TAskingClose asking;
            if (Question)
                WaitForAnswer(*Question);
            else if (--Work == 0)
                QDialog::reject();
        }
        int Work = 3;
        QMessageBox* Question = nullptr;
    };
    TBusy dialog;
    QList<bool> ends;
    QTimer ending;
    QObject::connect(&ending, &QTimer::timeout, [&] { ends += TInnerLoop::EndInnermost(); });
    ending.start(5);
    WaitForAnswer(dialog);
    EXPECT_EQ(ends, QList<bool>(3, true));

    ending.stop();
    TMessageCatcher messages;
    QMessageBox question;
    dialog.Question = &question;
    QTimer::singleShot(0, [&] {
        EXPECT_FALSE(TInnerLoop::EndInnermost());
        dialog.done(0);
    });
    WaitForAnswer(dialog);
    EXPECT_EQ(messages.Texts.size(), 1);
}
