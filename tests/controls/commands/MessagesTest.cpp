#include "controls/commands/Messages.h"

#include "controls/commands/Attention.h"
#include "controls/commands/InnerLoop.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Messages.h"

#include <QLabel>
#include <QMainWindow>
#include <QTest>
#include <QWindow>

TEST(Messages, AQuestionAboutManyFilesShowsTen)
{
    QStringList paths;
    for (int i = 0; i < 202; ++i)
        paths += QStringLiteral("/photos/%1.jpg").arg(i);
    TMessageCatcher messages;
    messages.Answer = "Replace";
    EXPECT_TRUE(Confirm(nullptr, "Batch", "Replace 202 files?", paths.join('\n'), "&Replace"));
    const QStringList lines = messages.Texts.value(0).split('\n');
    EXPECT_EQ(lines.size(), 12);
    EXPECT_TRUE(lines.last().contains("and 192 more"));
}

TEST(Messages, TextsOfFilesAreNeverMarkup)
{
    for (const char* name : { "<b>a</b>.jpg", "a &lt;b", "a<br/>", "<?xml" })
        EXPECT_FALSE(Qt::mightBeRichText(PlainToolTip(name))) << name;
    EXPECT_EQ(PlainToolTip("a & b.jpg"), "a & b.jpg");
}

TEST(Messages, ALongNameFitsOnTheScreen)
{
    QMessageBox box;
    SetMessageTexts(box, "Delete \"" + QString(240, 'm') + "\"?", {});
    box.show();
    EXPECT_LT(box.width(), 900);
    ASSERT_TRUE(WaitFor([&] { return box.isActiveWindow(); }));
    QApplication::clipboard()->setText(box.text()); // as its labels do
    EXPECT_EQ(QApplication::clipboard()->text(), "Delete \"" + QString(240, 'm') + "\"?");
}

TEST(Messages, WhatWorkTellsLeavesTheWindowUsableAndComesOneAfterTheOther)
{
    QWidget window;
    window.show();
    const auto shown = [&window] {
        QStringList texts;
        for (const QMessageBox* box : window.findChildren<QMessageBox*>())
            if (box->isVisible() && !box->isModal() && box->testAttribute(Qt::WA_ShowWithoutActivating))
                texts += box->text();
        return texts;
    };
    {
        const TOccasion news(TOccasion::News);
        for (const char* text : { "First", "Second", "First" }) // the same again is no news
            ShowWarning(&window, "Rating", text);
    }
    EXPECT_FALSE(WaitFor([&] { return shown() != QStringList("First"); }, 200));
    delete window.findChild<QMessageBox*>();
    EXPECT_TRUE(WaitFor([&] { return shown() == QStringList("Second"); }));
    delete window.findChild<QMessageBox*>();
    EXPECT_FALSE(WaitFor([&] { return !shown().isEmpty(); }, 200));
}

TEST(Messages, WhatAClosingWindowTellsIsReadFirst)
{
    TMessageCatcher messages;
    QWidget window;
    const TAskingClose close;
    const TOccasion news(TOccasion::News); // the session ends
    ShowWarning(&window, "Settings", "They could not be saved.");
    EXPECT_EQ(messages.Texts.size(), 1);
}

TEST(Messages, AClickIntoWhatWorkTellsLeavesTheKeysToTheWorkAlsoInAModalWindow)
{
    QWidget window;
    window.show();
    QMainWindow full; // another one, in which people work
    full.setWindowModality(Qt::ApplicationModal);
    for (QWidget* used : { &window, static_cast<QWidget*>(&full) }) {
        used->show();
        used->activateWindow();
        ASSERT_TRUE(WaitFor([&] { return used->isActiveWindow(); }));
        {
            const TOccasion news(TOccasion::News);
            ShowWarning(&window, "Copying", "Not everything could be done.");
        }
        const auto* message = window.findChild<QMessageBox*>();
        ASSERT_TRUE(message && message->isVisible() && !message->isModal());
        EXPECT_EQ(message->windowHandle()->transientParent(), used->windowHandle());
        auto* text = message->findChild<QLabel*>("qt_msgbox_label");
        text->setTextInteractionFlags(Qt::TextSelectableByMouse);
        for (const bool isTextSelected : { false, true }) { // for Ctrl+C
            message->windowHandle()->requestActivate(); // as the desktop does
            ASSERT_TRUE(WaitFor([&] { return message->isActiveWindow(); }));
            text->setSelection(0, isTextSelected ? 3 : 0);
            QTest::mouseClick(message->windowHandle(), Qt::LeftButton, {}, { 3, 3 });
            EXPECT_EQ(WaitFor([&] { return used->isActiveWindow(); }, isTextSelected ? 100 : 5000), !isTextSelected);
        }
        if (used == &window)
            delete message;
    }
    full.hide();
    window.activateWindow();
    const auto* message = window.findChild<QMessageBox*>();
    EXPECT_TRUE(WaitFor([&] { return message->windowHandle()->transientParent() == window.windowHandle(); }));
    EXPECT_TRUE(message->isVisible());
}

TEST(Messages, AQuestionOfWorkCanBeAnsweredBesideADialog)
{
    QWidget window;
    window.show();
    QDialog dialog(&window);
    bool isBeside = false;
    QTimer::singleShot(0, &dialog, [&] {
        auto* const question = new TMessageBox(QMessageBox::Question, "Copying", QMessageBox::Cancel, &window);
        question->OpenBeside({}, false);
        isBeside = question->windowHandle()->transientParent() == dialog.windowHandle();
        dialog.reject();
    });
    WaitForAnswer(dialog);
    EXPECT_TRUE(isBeside);
}

TEST(Messages, AQuestionOfWorkStaysAboveTheWindowWhenTheWorkBeforeItEnds)
{
    QWidget window;
    window.show();
    window.activateWindow();
    ASSERT_TRUE(WaitFor([&] { return window.isActiveWindow(); }));
    const TInnerLoop waiting;
    QDialog progress(&window);
    progress.setWindowModality(Qt::ApplicationModal);
    progress.setAttribute(Qt::WA_ShowWithoutActivating);
    progress.show();
    auto* const question = new TMessageBox(QMessageBox::Question, "Copying", QMessageBox::Cancel, &window);
    question->OpenBeside({}, false);
    EXPECT_EQ(question->windowHandle()->transientParent(), progress.windowHandle());
    progress.hide();
    EXPECT_TRUE(WaitFor([&] { return question->windowHandle()->transientParent() == window.windowHandle(); }));
    EXPECT_TRUE(question->isVisible());
}

TEST(Messages, WhoTakesAMessageByItsTitleAndLeavesItQuicklyHasNotAskedForTheKeys)
{
    QWidget window;
    window.show();
    window.activateWindow();
    ASSERT_TRUE(WaitFor([&] { return window.isActiveWindow(); }));
    {
        const TOccasion news(TOccasion::News);
        ShowWarning(&window, "Copying", "Not everything could be done.");
    }
    const auto* message = window.findChild<QMessageBox*>();
    const QPoint elsewhere = message->frameGeometry().bottomRight() + QPoint(20, 20);
    for (const bool isPointedAt : { true, false }) { // else it was reached by keyboard
        QCursor::setPos(isPointedAt ? message->geometry().center() : elsewhere);
        message->windowHandle()->requestActivate();
        ASSERT_TRUE(WaitFor([&] { return message->isActiveWindow(); }));
        QCursor::setPos(elsewhere);
        EXPECT_EQ(WaitFor([&] { return window.isActiveWindow(); }, isPointedAt ? 5000 : 100), isPointedAt);
    }
}

TEST(Messages, TheKeysGoBackToTheWindowThatHadThem)
{
    QWidget window;
    window.show();
    QDialog compare(&window); // both can be used
    compare.show();
    compare.activateWindow();
    ASSERT_TRUE(WaitFor([&] { return compare.isActiveWindow(); }));
    auto* const message = new TMessageBox(QMessageBox::Warning, "Copying", QMessageBox::Ok, &window);
    message->OpenBeside({}, false);
    message->windowHandle()->requestActivate(); // as the desktop does
    ASSERT_TRUE(WaitFor([&] { return message->isActiveWindow(); }));
    QTest::mouseClick(message->button(QMessageBox::Ok), Qt::LeftButton);
    EXPECT_TRUE(WaitFor([&] { return compare.isActiveWindow(); }, 2000));
}
