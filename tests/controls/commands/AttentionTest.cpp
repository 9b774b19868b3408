#include "controls/commands/Attention.h"

#include "tests/controls/files/Fixture.h"

#include <QLineEdit>
#include <QListWidget>

TEST(Attention, WhatOpensByItselfWaitsForAPauseAndComesOneAfterTheOther)
{
    QString told;
    {
        const TOccasion input(TOccasion::Input);
        EXPECT_TRUE(IsAskedFor());
        const TOccasion news(TOccasion::News);
        EXPECT_FALSE(IsAskedFor());
        EXPECT_TRUE(IsInterrupting());
    }
    WhenPaused([&told] {
        told += "1";
        WaitFor([] { return false; }, 200); // as a dialog does
        told += "2";
    });
    WhenPaused([&told] { told += "3"; });
    EXPECT_FALSE(WaitFor([&] { return !told.isEmpty(); }, 200));
    EXPECT_TRUE(WaitFor([&] { return told == "123"; }));
    EXPECT_FALSE(IsPersonBusy());

    WhenPaused([&told] { told += "4"; });
    PauseNow();
    EXPECT_EQ(told, "1234");
}

TEST(Attention, WhoTypesANameIntoAListIsBusyHoweverLongItTakes)
{
    QListWidget list;
    QLineEdit name(list.viewport());
    NoteFocus(&name);
    EXPECT_TRUE(IsPersonBusy());
    NoteFocus(&list);
    EXPECT_FALSE(IsPersonBusy());
}

TEST(Attention, TheEndOfTheProgramHearsWhatWaitsForATypedName)
{
    QListWidget list;
    QLineEdit name(list.viewport());
    NoteFocus(&name);
    const TOccasion news(TOccasion::News);
    int times = 0;
    const std::function<void()> tell = [&] {
        if (++times < 5 && IsInterrupting())
            WhenPaused(tell);
    };
    WhenPaused(tell);
    PauseNow();
    EXPECT_EQ(times, 1);
    NoteFocus(nullptr);
}

TEST(Attention, AWindowThatSurprisesTakesNoKeysUntilAPause)
{
    TSurprise surprise;
    const QKeyEvent typed(QEvent::KeyPress, Qt::Key_A, Qt::NoModifier);
    const QEvent clicked(QEvent::MouseButtonPress);
    QWidget window;
    window.show();
    {
        const TOccasion command(TOccasion::Command);
        WaitFor([] { return false; }, 400); // a busy machine
        surprise.WindowOpens(window);
        EXPECT_FALSE(surprise.Takes(window, typed));
    }
    const TOccasion news(TOccasion::News);
    surprise.WindowOpens(window);
    for (int key = 0; key < 5; ++key) {
        EXPECT_TRUE(surprise.Takes(window, typed));
        WaitFor([] { return false; }, 143);
    }
    EXPECT_FALSE(surprise.Takes(QWidget(), typed));
    WaitFor([] { return false; }, 500);
    EXPECT_FALSE(surprise.Takes(window, typed));
    EXPECT_FALSE(surprise.Takes(window, typed));

    surprise.WindowOpens(window);
    EXPECT_TRUE(surprise.Takes(window, clicked));
    WaitFor([] { return false; }, 333);
    EXPECT_FALSE(surprise.Takes(window, clicked)); // whoever clicks on sees it by now

    const TOccasion answer(TOccasion::Input), next(TOccasion::Next);
    surprise.WindowOpens(window);
    EXPECT_TRUE(surprise.Takes(window, clicked)); // the second half of a double click
    WaitFor([] { return false; }, 300);
    EXPECT_FALSE(surprise.Takes(window, clicked));

    QMouseEvent click(QEvent::MouseButtonPress, {}, {}, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
    click.setTimestamp(1000);
    EXPECT_FALSE(surprise.Takes(window, click));
    surprise.WindowOpens(window);
    WaitFor([] { return false; }, 300); // a busy machine
    click.setTimestamp(1090);
    EXPECT_TRUE(surprise.Takes(window, click));
    click.setTimestamp(1333);
    EXPECT_FALSE(surprise.Takes(window, click));
}

TEST(Attention, WhatFollowsALongWaitIsNewsThoughSomebodyHasTypedOn)
{
    const TOccasion command(TOccasion::Command);
    {
        const TOccasion key(TOccasion::Input);
    }
    EXPECT_TRUE(IsAskedFor());
    TOccasion::HasWaited();
    EXPECT_FALSE(IsAskedFor());
}
