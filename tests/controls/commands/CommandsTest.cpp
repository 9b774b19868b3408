#include "controls/commands/Commands.h"

#include "tests/support/Messages.h"

#include <QToolBar>
#include <QToolButton>
#include <QtTest>

TEST(Commands, ConditionsDecideAndKeysWorkWithoutAMenu)
{
    QWidget window;
    TCommands commands(window);
    bool grid = false;
    int runs = 0;
    commands.Add({
        { "Grid", "Grid", "", { Qt::CTRL | Qt::Key_G }, [&] { grid = !grid; }, Always, [&] { return grid; } },
        { "Snap", "Snap", "", { Qt::Key_F3 }, [&] { ++runs; }, [&] { return grid; } },
    });
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    commands.Run("Snap");
    QTest::keyClick(&window, Qt::Key_F3);
    EXPECT_EQ(runs, 0);
    QTest::keyClick(&window, Qt::Key_G, Qt::ControlModifier);
    EXPECT_TRUE(commands["Grid"].isChecked());
    QTest::keyClick(&window, Qt::Key_F3);
    EXPECT_EQ(runs, 1);

    EXPECT_THROW(commands.AddMenu({ "View", "View", "", { "Grid", "", "Snip" } }), std::logic_error);
    EXPECT_THROW(commands.Add({ "Grid", "Again" }), std::logic_error);
}

TEST(Commands, AHeldKeyRepeatsOnlySteps)
{
    QWidget window;
    TCommands commands(window);
    int deleted = 0, steps = 0;
    commands.Add({
        { "Delete", "Delete", "", { Qt::Key_Delete }, [&] { ++deleted; } },
        { "Next", "Next", "", { Qt::Key_Down }, [&] { ++steps; } },
    });
    commands.RepeatWhileHeld({ "Next" });
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    for (const bool repeated : { false, true, true }) {
        QTest::simulateEvent(&window, true, Qt::Key_Delete, Qt::NoModifier, {}, repeated);
        QTest::simulateEvent(&window, true, Qt::Key_Down, Qt::NoModifier, {}, repeated);
    }
    EXPECT_EQ(deleted, 1);
    EXPECT_EQ(steps, 3);
}

TEST(Commands, AStepWithoutAKeyRepeatsWhileItsButtonIsHeld)
{
    QWidget window;
    TCommands commands(window);
    int steps = 0;
    commands.Add({ { "Cut", "Cut" }, { "Up", "Up", "", {}, [&] { ++steps; } } });
    commands.RepeatWhileHeld({ "Up" });
    QToolBar* bar = MakeToolBar("Bar", "List");
    bar->setParent(&window);
    commands.Fill(*bar, { "Cut", "Up" });
    window.show();
    QTest::mousePress(&commands.Button(*bar, "Up"), Qt::LeftButton);
    EXPECT_TRUE(QTest::qWaitFor([&] { return steps > 2; }, 10'000));
    QTest::mouseRelease(&commands.Button(*bar, "Up"), Qt::LeftButton);
    EXPECT_FALSE(commands.Button(*bar, "Cut").autoRepeat());
}

TEST(Commands, AnExceptionEndsTheCommandWithItsReason)
{
    QWidget window;
    TCommands commands(window);
    commands.Add({ "Rotate", "&Rotate...", "", {}, [] { throw std::bad_alloc(); } });
    TMessageCatcher messages;
    commands.Run("Rotate");
    EXPECT_EQ(messages.Texts, QStringList("\"Rotate\" could not be done.\nThere is not enough memory."));
}

TEST(Commands, BarsAreUsedWithoutAMouse)
{
    QWidget window;
    TCommands commands(window);
    commands.Add(
        { { "Add", "A&dd to List", "list-add" }, { "Up", "Move &Up", "go-up" }, { "Cut", "Cu&t", "edit-cut" } });
    commands.AddMenu({ "Edit", "&Edit", "", { "Cut" } });
    QToolBar* bar = MakeToolBar("Bar", "List");
    bar->setParent(&window);
    commands.Fill(*bar, { "Add", "Up", "Cut" });
    commands.Button(*bar, "Add").setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    QToolButton amongFields(&window);
    amongFields.setDefaultAction(&commands["Cut"]);
    commands.Update();
    EXPECT_EQ(commands.Button(*bar, "Add").shortcut(), QKeySequence("Alt+D"));
    EXPECT_TRUE(commands.Button(*bar, "Up").shortcut().isEmpty()); // nobody sees its letter
    EXPECT_EQ(commands.Button(*bar, "Up").focusPolicy(), Qt::TabFocus);
    EXPECT_EQ(commands.Button(*bar, "Cut").focusPolicy(), Qt::NoFocus);
    EXPECT_EQ(amongFields.focusPolicy(), Qt::TabFocus);
    EXPECT_EQ(bar->accessibleName(), "List");
}
