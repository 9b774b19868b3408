#include "controls/widgets/PropertyGrid.h"

#include "tests/controls/files/Fixture.h"

#include <QAccessible>
#include <QClipboard>
#include <QLineEdit>
#include <QTabWidget>
#include <QtTest>

TEST(PropertyGrid, WhatIsTypedAfterAClickLandsInTheChosenCell)
{
    TPropertyGrid grid("Grid", "Name");
    grid.SetLabels({ "a", "b", "c" });
    grid.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&grid));
    const auto click = [&](int row, int column = 1) {
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, grid.visualItemRect(grid.item(row, column)).center());
    };
    const auto type = [&](const QString& text) {
        for (const QChar letter : text)
            QTest::sendKeyEvent(
                QTest::Click, QApplication::focusWidget(), Qt::Key(letter.toUpper().unicode()), letter, {});
    };
    const int pause = QApplication::doubleClickInterval() + 100;
    click(0);
    click(0);
    type("first");
    QTest::qWait(pause);
    type("x");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    EXPECT_TRUE(WaitFor([&] { return grid.Value(0) == "firstx"; })) << grid.Value(0).toStdString();

    click(1);
    QTest::qWait(pause);
    click(1);
    QTest::keyClick(&grid, Qt::Key_Down);
    QTest::qWait(pause);
    EXPECT_EQ(grid.findChild<QLineEdit*>(), nullptr);
    type("third");
    grid.EndEditing();
    EXPECT_EQ(grid.Value(2), "third");
    EXPECT_EQ(grid.Value(1), "");

    click(1, 0);
    type("second");
    grid.EndEditing();
    EXPECT_EQ(grid.Value(1), "second") << "on its name, too";

    QGuiApplication::clipboard()->setText("pasted");
    for (const int column : { 0, 1 }) {
        click(column, column);
        QTest::keyClick(&grid, Qt::Key_V, Qt::ControlModifier);
        grid.EndEditing();
        EXPECT_EQ(grid.Value(column), "pasted");
        click(column, column);
        grid.SetEditable(column, column == 1);
        QTest::keyClick(&grid, Qt::Key_Delete);
        EXPECT_EQ(grid.Value(column), column == 1 ? "" : "pasted");
    }

    click(1);
    QTest::qWait(pause);
    click(1);
    EXPECT_TRUE(WaitFor([&] { return grid.findChild<QLineEdit*>() != nullptr; }));
}

TEST(PropertyGrid, WhatIsBeingTypedStaysWhenTheGridIsFilledAgain)
{
    TPropertyGrid grid("Grid", "Name");
    grid.SetLabels({ "a" });
    grid.SetValue(0, "old");
    grid.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&grid));
    grid.setCurrentCell(0, 1);
    QTest::keyClicks(&grid, "t");
    QTest::keyClicks(QApplication::focusWidget(), "yped");
    grid.SetStoredValue(0, "newer");
    grid.SetEditable(0, true);
    grid.EndEditing();
    EXPECT_EQ(grid.Value(0), "typed");
    EXPECT_TRUE(grid.IsEdited(0));
}

TEST(PropertyGrid, WhatIsComposedOpensACellWithoutBreakingOff)
{
    TPropertyGrid grid("Grid", "Name");
    grid.SetLabels({ "a", "b" });
    grid.SetValue(0, "old");
    grid.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&grid));
    const auto compose = [](const QString& whole, const QString& open) {
        QInputMethodEvent event(open, {});
        event.setCommitString(whole);
        QApplication::sendEvent(QApplication::focusWidget(), &event);
    };
    grid.setCurrentCell(0, 0); // on its name: it is the value that is meant
    EXPECT_TRUE(grid.testAttribute(Qt::WA_InputMethodEnabled));
    compose({}, "여");
    compose("여", {});
    compose({}, "행");
    EXPECT_EQ(QApplication::focusWidget(), &grid) << "another would get a new beginning";
    compose("행", {});
    QTest::keyClick(QApplication::focusWidget(), '2');
    compose({}, "일");
    compose("일", {});
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    EXPECT_TRUE(WaitFor([&] { return grid.Value(0) == "여행2일"; })) << grid.Value(0).toStdString();

    grid.setCurrentCell(1, 1);
    compose({}, "´");
    compose("Á", {});
    grid.setCurrentCell(0, 1);
    EXPECT_EQ(grid.Value(1), "Á");

    const auto takeBack = [&] {
        grid.setCurrentCell(1, 1);
        compose({}, "´");
        compose({}, {});
    };
    takeBack();
    QTest::keyClick(&grid, Qt::Key_Up);
    EXPECT_EQ(grid.Value(1), "Á");
    takeBack();
    grid.EndEditing();
    EXPECT_EQ(grid.Value(1), "Á");
}

TEST(PropertyGrid, TypingGoesOnAfterAMomentInAnotherWindow)
{
    TPropertyGrid grid("Grid", "Name");
    grid.SetLabels({ "a" });
    grid.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&grid));
    grid.setCurrentCell(0, 1);
    QTest::keyClicks(&grid, "t");
    QWidget other;
    other.show();
    other.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&other));
    grid.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&grid));
    QTest::keyClicks(QApplication::focusWidget(), "yped");
    grid.EndEditing();
    EXPECT_EQ(grid.Value(0), "typed");
}

TEST(PropertyGrid, WhatIsSelectedToBeTypedOverStaysSelectedWhenTheGridIsFilledAgain)
{
    TPropertyGrid grid("Grid", "Name");
    grid.SetLabels({ "a" });
    grid.SetValue(0, "old");
    grid.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&grid));
    grid.setCurrentCell(0, 1);
    QTest::keyClick(&grid, Qt::Key_F2);
    grid.SetStoredValue(0, "old");
    grid.SetEditable(0, true);
    QTest::keyClicks(QApplication::focusWidget(), "new");
    grid.EndEditing();
    EXPECT_EQ(grid.Value(0), "new");
}

TEST(PropertyGrid, LettersTypedAtAValueThatStaysDontReplaceAnother)
{
    TPropertyGrid grid("Grid", "Name");
    grid.SetLabels({ "Description", "Make" });
    grid.SetValue(0, "Aunt");
    grid.SetEditable(1, false);
    grid.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&grid));
    grid.setCurrentCell(1, 1);
    for (const char letter : { 'A', 'u' })
        QTest::keyClick(QApplication::focusWidget(), letter);
    grid.EndEditing();
    EXPECT_EQ(grid.Value(0), "Aunt");
}

TEST(PropertyGrid, TabGoesFromValueToValueAndOutBehindTheLast)
{
    QWidget window;
    QLineEdit before(&window);
    TPropertyGrid grid("Grid", "Name", &window);
    QLineEdit after(&window);
    grid.SetLabels({ "fixed", "a", "fixed", "b", "fixed" });
    for (const int row : { 0, 2, 4 })
        grid.SetEditable(row, false);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    QString way;
    const auto press = [&](Qt::Key key) {
        QTest::keyClick(QApplication::focusWidget(), key);
        QWidget* const focus = QApplication::focusWidget();
        way += focus == &before ? "before " : focus == &after ? "after " : grid.Label(grid.currentRow()) + ' ';
    };
    before.setFocus();
    for (const Qt::Key key :
        { Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Backtab, Qt::Key_Backtab, Qt::Key_Backtab, Qt::Key_Tab })
        press(key);
    EXPECT_EQ(way.toStdString(), "a b after b a before a ");
}

TEST(PropertyGrid, TurningThePageTakesWhatIsTypedAndTypingGoesOnAfterwards)
{
    for (const bool isComposed : { false, true }) {
        QTabWidget pages;
        auto* const grid = new TPropertyGrid("Grid", "Name");
        grid->SetLabels({ "a", "b" });
        pages.addTab(grid, "EXIF");
        pages.addTab(new QLineEdit, "IPTC");
        pages.show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&pages));
        const auto click = [&](int page) {
            QTest::mouseClick(pages.tabBar(), Qt::LeftButton, {}, pages.tabBar()->tabRect(page).center());
        };
        const auto press = [] { QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab, Qt::ControlModifier); };
        const auto type = [&](const QString& letter) {
            if (!isComposed)
                return QTest::keyClicks(QApplication::focusWidget(), letter);
            QInputMethodEvent open(letter, {}), whole;
            whole.setCommitString(letter);
            for (QInputMethodEvent* event : { &open, &whole })
                QApplication::sendEvent(QApplication::focusWidget(), event);
        };
        const auto expectTaken = [&](const QString& text) {
            EXPECT_EQ(pages.currentIndex(), 1);
            EXPECT_EQ(grid->Value(0), text);
            grid->SetValue(0, text);
            EXPECT_FALSE(grid->IsEdited()) << "nobody is typing any more";
            click(0);
        };
        grid->setFocus();
        grid->setCurrentCell(0, 1);
        press();
        expectTaken("");
        type("x");
        click(1);
        expectTaken("x");
        type("y");
        press();
        expectTaken("xy");
        type("z");
        click(1);
        expectTaken("xyz");
    }
}

TEST(PropertyGrid, WhatOthersWriteWhileAnotherPageIsSeenIsKept)
{
    QTabWidget pages;
    auto* const grid = new TPropertyGrid("Grid", "Name");
    grid->SetLabels({ "a", "b" });
    pages.addTab(grid, "EXIF");
    pages.addTab(new QLineEdit, "IPTC");
    pages.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&pages));
    grid->setFocus();
    grid->setCurrentCell(0, 1);
    for (const Qt::Key key : { Qt::Key_X, Qt::Key_Backspace })
        QTest::keyClick(QApplication::focusWidget(), key);
    pages.setCurrentIndex(1);
    grid->SetStoredValue(0, "other");
    pages.setCurrentIndex(0);
    pages.setCurrentIndex(1);
    EXPECT_EQ(grid->Value(0), "other");
    EXPECT_FALSE(grid->IsEdited());
}

TEST(PropertyGrid, AScreenReaderSaysWhoseValueACellHolds)
{
    TPropertyGrid grid("Grid", "Name");
    grid.SetLabels({ "Title", "Artist" });
    grid.SetHint(1, "who made it");
    grid.SetValue(1, "Ann");
    grid.show();
    EXPECT_EQ(QAccessible::queryAccessibleInterface(&grid)->tableInterface()->cellAt(1, 1)->text(QAccessible::Name),
        "Artist: Ann");
}
