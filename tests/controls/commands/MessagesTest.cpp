#include "controls/commands/Messages.h"

#include "controls/commands/Attention.h"
#include "controls/commands/BesideWork.h"
#include "controls/commands/InnerLoop.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Messages.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QShortcut>
#include <QTest>
#include <QVBoxLayout>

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
    EXPECT_LT(box.sizeHint().width(), 900);
    box.show();
    EXPECT_LT(box.width(), 900);
    ASSERT_TRUE(WaitFor([&] { return box.isActiveWindow(); }));
    QApplication::clipboard()->setText(box.text()); // as its labels do
    EXPECT_EQ(QApplication::clipboard()->text(), "Delete \"" + QString(240, 'm') + "\"?");
}

TEST(Messages, WhatWorkTellsLeavesTheWindowUsableAndComesOneAfterTheOther)
{
    ASSERT_TRUE(WaitFor([] { return !IsPersonBusy(); })); // in the test before
    QWidget window;
    window.show();
    const auto shown = [&window] {
        QStringList texts;
        for (const QMessageBox* box : window.findChildren<QMessageBox*>())
            if (box->isVisible() && !box->isWindow())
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

namespace {

// What work asks, and where the person types meanwhile.
struct BesideWork : testing::Test
{
    BesideWork()
    {
        for (QWidget* window : { &Window, &Other })
            (new QVBoxLayout(window))->addWidget(new QLineEdit);
        Type(Window);
    }

    static QLineEdit& FieldOf(const QWidget& window) { return *window.findChild<QLineEdit*>(); }

    static void Type(QWidget& window)
    {
        window.resize(800, 600);
        window.show();
        window.activateWindow();
        ASSERT_TRUE(WaitFor([&] { return window.isActiveWindow(); }));
        FieldOf(window).setFocus();
        QTest::keyClicks(&FieldOf(window), "a");
    }

    TMessageBox& Ask(bool isAwaited = false)
    {
        auto* const box =
            new TMessageBox(QMessageBox::Question, "Copying", QMessageBox::Yes | QMessageBox::No, &Window);
        box->setDefaultButton(QMessageBox::Yes);
        box->setCheckBox(new QCheckBox("Always"));
        box->OpenBeside([this](const QAbstractButton* clicked) { Answer = clicked->text().remove('&'); }, isAwaited);
        return *box;
    }

    QWidget Window, Other;
    QString Answer;
};

TEST_F(BesideWork, AClickLeavesTheKeysToTheWork)
{
    QTest::mouseClick(Ask().button(QMessageBox::No), Qt::LeftButton);
    EXPECT_EQ(Answer, "No");
    EXPECT_TRUE(FieldOf(Window).hasFocus());
}

TEST_F(BesideWork, WhoWaitsForAQuestionAnswersByKeyboardAndGoesOn)
{
    bool isHit = false;
    const QShortcut command(Qt::Key_Delete, &Window, [&] { isHit = true; });
    const TMessageBox& box = Ask(true);
    ASSERT_TRUE(box.button(QMessageBox::Yes)->hasFocus());
    QTest::keyClick(box.button(QMessageBox::Yes), Qt::Key_Delete);
    EXPECT_FALSE(isHit);
    QTest::keyClick(box.button(QMessageBox::Yes), Qt::Key_Return);
    EXPECT_EQ(Answer, "Yes");
    EXPECT_TRUE(HadKeys(box));
    EXPECT_TRUE(FieldOf(Window).hasFocus());
}

TEST_F(BesideWork, QuestionsGoAlongIntoTheFullViewAndBack)
{
    const TMessageBox& box = Ask(true);
    Other.setWindowModality(Qt::ApplicationModal);
    Type(Other);
    EXPECT_TRUE(WaitFor([&] { return box.window() == &Other && box.isVisible(); }));
    EXPECT_TRUE(FieldOf(Other).hasFocus());
    Other.hide();
    EXPECT_TRUE(WaitFor([&] { return box.window() == &Window && box.isVisible(); }));
    EXPECT_EQ(Window.focusWidget(), &FieldOf(Window));
}

TEST_F(BesideWork, AClickIntoAnotherWindowLeavesTheKeysToThatInUse)
{
    QDialog progress(&Window);
    auto* const stop = new QPushButton("Stop");
    (new QVBoxLayout(&progress))->addWidget(stop);
    StandBesideWork(progress, false);
    Type(Other);
    QCursor::setPos(stop->mapToGlobal(stop->rect().center()));
    Window.activateWindow(); // as the desktop does
    ASSERT_TRUE(WaitFor([this] { return Window.isActiveWindow(); }));
    QTest::mouseClick(stop, Qt::LeftButton);
    EXPECT_TRUE(WaitFor([this] { return FieldOf(Other).hasFocus(); }));
}

TEST_F(BesideWork, EnterInADialogIsNotMeantForTheQuestionThere)
{
    QDialog compare(&Window);
    (new QVBoxLayout(&compare))->addWidget(new QLineEdit);
    Type(compare);
    const TMessageBox& box = Ask();
    ASSERT_EQ(box.window(), &compare);
    QTest::keyClick(&FieldOf(compare), Qt::Key_Return);
    EXPECT_EQ(Answer, "");
    box.button(QMessageBox::No)->setFocus();
    QTest::keyClick(box.checkBox(), Qt::Key_Return);
    EXPECT_EQ(Answer, "Yes");
}

TEST_F(BesideWork, AQuestionEndsWithTheWindowThatAskedWhereverItStands)
{
    auto* const asker = new QWidget;
    auto* const compare = new QDialog(asker);
    (new QVBoxLayout(compare))->addWidget(new QLineEdit);
    Type(*compare);
    const QPointer box = new TMessageBox(QMessageBox::Question, "Copying", QMessageBox::Yes, asker);
    box->OpenBeside({}, false);
    ASSERT_EQ(box->window(), compare);
    delete asker;
    EXPECT_TRUE(WaitFor([&box] { return !box; }));
}

// As when the photos of several cameras, all with the same names, go into one folder.
TEST_F(BesideWork, ManyQuestionsStandBesideEachOther)
{
    QWidget tree(&Window);
    tree.setGeometry(0, 50, 400, 250);
    tree.show();
    LetStandOn(tree);
    std::vector<QRect> places;
    for (int i = 0; i < 5; ++i) {
        const QWidget& panel = *Ask().parentWidget();
        ASSERT_EQ(panel.parentWidget(), &Window);
        for (const QRect& other : places)
            EXPECT_FALSE(panel.geometry().intersects(other)) << i;
        EXPECT_TRUE(Window.rect().contains(panel.geometry())) << i;
        places.push_back(panel.geometry());
    }
}

TEST_F(BesideWork, AWindowWithoutRoomGetsAnotherOne)
{
    Window.resize(100, 100);
    EXPECT_TRUE(Ask().isWindow());
}

} // namespace
