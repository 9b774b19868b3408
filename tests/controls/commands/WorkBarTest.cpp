#include "controls/commands/WorkBar.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "tests/controls/files/Fixture.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QShortcut>
#include <QTest>
#include <QTimer>
#include <QVBoxLayout>

namespace {

// What work asks and tells while a person types.
struct WorkBar : testing::Test
{
    WorkBar()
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

    TMessageBox& Ask(const QString& text = "Replace it?")
    {
        auto* const box =
            new TMessageBox(QMessageBox::Question, "Copying", QMessageBox::Yes | QMessageBox::No, &Window);
        box->setText(text);
        box->setDefaultButton(QMessageBox::Yes);
        box->setCheckBox(new QCheckBox("Always"));
        box->OpenInBar([this, box](const QAbstractButton* clicked) {
            Answer = clicked->text().remove('&') + (box->checkBox()->isChecked() ? ", always" : "");
        });
        return *box;
    }

    // The one of the bar, which is in this window
    template <typename T> static T* ButtonIn(const QWidget& window, const char* text)
    {
        for (T* button : window.findChildren<T*>())
            if (button->isVisible() && button->isEnabled() && button->text().remove('&') == text)
                return button;
        return nullptr;
    }

    static bool CanClick(const QWidget& window, const char* text)
    {
        return WaitFor([&] { return ButtonIn<QPushButton>(window, text); });
    }

    static QStringList Lines(const QWidget& window)
    {
        QStringList texts;
        for (const auto* widget : window.findChildren<QWidget*>())
            if (const auto* line = dynamic_cast<const TWorkLine*>(widget); line && line->isVisible() && line->Box())
                texts += line->Box()->text() + line->Box()->informativeText();
        return texts;
    }

    QWidget Window, Other;
    QString Answer;
};

TEST_F(WorkBar, AClickCountsOnlyWhenItWasMeantAndLeavesTheKeysToTheWork)
{
    Ask();
    ASSERT_TRUE(WaitFor([this] { return !Lines(Window).isEmpty(); }));
    EXPECT_FALSE(ButtonIn<QPushButton>(Window, "No")) << "who clicks now means what was there before";
    ASSERT_TRUE(CanClick(Window, "No"));
    ButtonIn<QCheckBox>(Window, "Always")->click();
    QTest::mouseClick(ButtonIn<QPushButton>(Window, "No"), Qt::LeftButton);
    EXPECT_EQ(Answer, "No, always");
    EXPECT_TRUE(FieldOf(Window).hasFocus());
    EXPECT_TRUE(WaitFor([this] { return Window.contentsMargins().isNull(); }));
}

TEST_F(WorkBar, AClickHitsNoLineThatHasJustMovedThere)
{
    Ask();
    ASSERT_TRUE(CanClick(Window, "No"));
    const auto click = [this] {
        const QPushButton& no = *ButtonIn<QPushButton>(Window, "No");
        QTest::mouseClick(Window.windowHandle(), Qt::LeftButton, {}, no.mapTo(&Window, no.rect().center()));
    };
    TWorkLine other;
    other.ShowProgress();
    ASSERT_TRUE(WaitFor([&] { return other.isVisible(); }));
    click();
    EXPECT_EQ(Answer, "");
    EXPECT_TRUE(WaitFor([&] {
        click();
        return Answer == "No";
    }));
}

TEST_F(WorkBar, ShowsProgressAlsoWhereNothingIsAsked)
{
    auto* const row = new QWidget;
    auto* const parts = new QHBoxLayout(row);
    for (int i = 0; i < 3; ++i)
        parts->addWidget(new QPushButton("Stop copying all of these photos"));
    TWorkLine line(row);
    line.ShowProgress();
    ASSERT_TRUE(WaitFor([&] { return line.isVisible(); }));
    for (const int width : { 800, 300 }) {
        Window.resize(width, 500);
        EXPECT_GE(Window.contentsMargins().bottom(), row->minimumSizeHint().height()) << width;
        EXPECT_TRUE(Window.rect().contains({ row->mapTo(&Window, QPoint()), row->size() })) << width;
    }
}

TEST_F(WorkBar, OnlyWhoGoesThereAnswersByKeyboard)
{
    bool isHit = false;
    const QShortcut command(Qt::Key_Delete, &Window, [&] { isHit = true; });
    Ask();
    ASSERT_TRUE(CanClick(Window, "Yes"));
    for (const Qt::Key key : { Qt::Key_Return, Qt::Key_Y, Qt::Key_N })
        QTest::keyClick(&FieldOf(Window), key);
    EXPECT_EQ(Answer, "");
    QTest::keyClick(&FieldOf(Window), Qt::Key_F6);
    QPushButton* const yes = ButtonIn<QPushButton>(Window, "Yes");
    ASSERT_TRUE(yes->hasFocus());
    QTest::keyClick(yes, Qt::Key_Delete);
    EXPECT_FALSE(isHit);
    QTest::keyClick(yes, Qt::Key_Escape);
    EXPECT_TRUE(FieldOf(Window).hasFocus());
    QTest::keyClick(&FieldOf(Window), Qt::Key_F6);
    QTest::keyClick(yes, Qt::Key_Return);
    EXPECT_EQ(Answer, "Yes");
    EXPECT_TRUE(WaitFor([this] { return FieldOf(Window).hasFocus(); }));

    Ask();
    ASSERT_TRUE(CanClick(Window, "Yes"));
    ButtonIn<QPushButton>(Window, "No")->setText("&No");
    QTest::keyClick(&FieldOf(Window), Qt::Key_F6);
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_N, Qt::AltModifier);
    EXPECT_TRUE(WaitFor([this] { return Answer == "No"; })) << "by its letter, too";
}

TEST_F(WorkBar, TheKeyAlsoLeadsThereFromAToolWindowAndBack)
{
    QWidget tool(&Window, Qt::Tool);
    (new QVBoxLayout(&tool))->addWidget(new QLineEdit);
    Type(tool);
    Ask();
    ASSERT_TRUE(CanClick(Window, "Yes"));
    QTest::keyClick(&FieldOf(tool), Qt::Key_F6);
    QPushButton* const yes = ButtonIn<QPushButton>(Window, "Yes");
    EXPECT_TRUE(WaitFor([&] { return yes->hasFocus(); }));
    QTest::keyClick(yes, Qt::Key_Return);
    EXPECT_EQ(Answer, "Yes");
    EXPECT_TRUE(WaitFor([&] { return FieldOf(tool).hasFocus(); }));
}

TEST_F(WorkBar, OnAFullScreenTheKeysComeBackAfterTheAnswer)
{
    Window.showFullScreen();
    auto* const work = new QLineEdit; // not the first field, where keys go by themselves
    Window.layout()->addWidget(work);
    work->setFocus();
    TWorkLine line(new QLineEdit);
    line.ShowProgress();
    auto* const box = new TMessageBox(QMessageBox::Question, "Copying", QMessageBox::Yes, &Window);
    box->OpenInBar({}, &line);
    ASSERT_TRUE(CanClick(Window, "Yes"));
    QTest::keyClick(work, Qt::Key_F6);
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    EXPECT_TRUE(WaitFor([&] { return !line.isVisible(); }));
    EXPECT_TRUE(work->hasFocus());
}

TEST_F(WorkBar, ItStandsInTheWindowInUseAndBelowADialog)
{
    Ask();
    ASSERT_TRUE(WaitFor([this] { return Lines(Window).size() == 1; }));
    Other.setWindowModality(Qt::ApplicationModal); // as the full view
    Type(Other);
    EXPECT_TRUE(WaitFor([this] { return Lines(Other).size() == 1; }));
    EXPECT_TRUE(FieldOf(Other).hasFocus());
    QDialog dialog(&Other);
    dialog.resize(600, 400);
    QTimer::singleShot(200, &dialog, [&] {
        EXPECT_EQ(Lines(Other).size(), 1);
        dialog.reject();
    });
    WaitForAnswer(dialog);
    Other.hide();
    EXPECT_TRUE(WaitFor([this] { return Lines(Window).size() == 1; }));
    EXPECT_EQ(Window.focusWidget(), &FieldOf(Window));
}

TEST_F(WorkBar, ANarrowWindowShowsAllOfIt)
{
    Window.resize(280, 500);
    const QString question = "Some of these photos are there already, and others have changed them. Replace them?";
    Ask(question);
    ASSERT_TRUE(CanClick(Window, "No"));
    const auto isWhole = [this](const QWidget& part) {
        return Window.rect().contains({ part.mapTo(&Window, QPoint()), part.size() });
    };
    EXPECT_TRUE(isWhole(*ButtonIn<QCheckBox>(Window, "Always")));
    EXPECT_TRUE(isWhole(*ButtonIn<QPushButton>(Window, "Yes")));
    EXPECT_TRUE(isWhole(*ButtonIn<QPushButton>(Window, "No")));
    for (const QLabel* label : Window.findChildren<QLabel*>())
        if (label->isVisible() && label->text().endsWith(question))
            EXPECT_TRUE(isWhole(*label) && label->height() >= label->heightForWidth(label->width()));
}

TEST_F(WorkBar, FactsToCompareAreWholeBesideTheButtonsOrAboveThem)
{
    const QString facts = "Existing: 14.18 kB, 14 Nov 2023 22:16:20   New: 19.92 kB, 30 Dec 2026 01:34:10";
    Window.resize(600, 500);
    TMessageBox& box = Ask();
    box.setInformativeText(QString(facts).replace("   ", "\n"));
    box.OpenInBar();
    for (const int width : { 600, 1200, 600 }) { // first as it comes up
        Window.resize(width, 500);
        EXPECT_TRUE(WaitFor([&] {
            const QList<QLabel*> labels = Window.findChildren<QLabel*>();
            return std::ranges::any_of(labels, [&](const QLabel* label) {
                return label->text() == facts && label->width() >= label->fontMetrics().horizontalAdvance(facts)
                    && label->height() >= label->fontMetrics().height();
            });
        })) << width;
    }
}

TEST_F(WorkBar, AQuestionEndsWithTheWindowThatAskedWhereverItStands)
{
    auto* const asker = new QWidget;
    const QPointer box = new TMessageBox(QMessageBox::Question, "Copying", QMessageBox::Yes, asker);
    box->OpenInBar();
    ASSERT_TRUE(WaitFor([this] { return Lines(Window).size() == 1; }));
    delete asker;
    EXPECT_TRUE(WaitFor([this] { return Lines(Window).isEmpty(); }));
}

TEST_F(WorkBar, ItOutlivesItsWindow)
{
    auto* const brief = new QWidget;
    (new QVBoxLayout(brief))->addWidget(new QLineEdit);
    Type(*brief);
    Ask();
    ASSERT_TRUE(WaitFor([&] { return Lines(*brief).size() == 1; }));
    delete brief;
    EXPECT_TRUE(WaitFor([this] { return Lines(Window).size() == 1; }));
}

TEST_F(WorkBar, LaterFailuresJoinWhatStandsThere)
{
    for (const char* path : { "/a", "/b", "/a" })
        ShowWarning(&Window, "Rating", "It failed.", path);
    ShowWarning(&Window, "Copying", "It failed.", "/c");
    EXPECT_TRUE(WaitFor([this] { return Lines(Window).size() == 2; }));
    EXPECT_EQ(Lines(Window), QStringList({ "It failed./a\n/b", "It failed./c" }));
    for (int line = 0; line < 2; ++line) {
        ASSERT_TRUE(CanClick(Window, "OK"));
        ButtonIn<QPushButton>(Window, "OK")->click();
    }
    EXPECT_TRUE(WaitFor([this] { return Lines(Window).isEmpty(); }));
    ShowWarning(&Window, "Rating", "It failed.", "/d");
    EXPECT_TRUE(WaitFor([this] { return Lines(Window) == QStringList("It failed./d"); }));
    ASSERT_TRUE(CanClick(Window, "OK"));
    ButtonIn<QPushButton>(Window, "OK")->click();
}

TEST_F(WorkBar, OnlyWhatAsksTheSameSharesAnAnswer)
{
    QString deleted;
    const auto ask = [&](const QString& path) {
        AskInBar(&Window, "Trash", "It failed.", { path }, "&Delete", [&deleted, path] { deleted += path; });
    };
    ShowWarning(&Window, "Trash", "It failed.", "/a");
    ask("/b");
    ShowWarning(&Window, "Trash", "It failed.", "/c");
    ask("/d");
    EXPECT_TRUE(WaitFor([this] { return Lines(Window).size() == 2; }));
    EXPECT_EQ(Lines(Window), QStringList({ "It failed./a\n/c", "It failed./b\n/d" }));
    ASSERT_TRUE(CanClick(Window, "Delete"));
    ButtonIn<QPushButton>(Window, "Delete")->click();
    EXPECT_EQ(deleted, "/b/d");
    EXPECT_TRUE(WaitFor([this] { return Lines(Window) == QStringList("It failed./a\n/c"); }));
    ASSERT_TRUE(CanClick(Window, "OK"));
    ButtonIn<QPushButton>(Window, "OK")->click();
}

TEST_F(WorkBar, AQuestionSaysHowManyItIsAbout)
{
    const QString question = "%1 could not be moved.";
    for (const char* path : { "/a", "/b" })
        AskInBar(&Window, "Trash", question, { path }, "&Delete", [] {});
    EXPECT_TRUE(WaitFor([this] { return Lines(Window) == QStringList("These 2 items could not be moved./a\n/b"); }));
    TakeBackQuestion("Trash", question, "&Delete", [](const QString& line) { return line == "/b"; });
    EXPECT_TRUE(WaitFor([this] { return Lines(Window) == QStringList("This could not be moved./a"); }));
    ASSERT_TRUE(CanClick(Window, "Cancel"));
    ButtonIn<QPushButton>(Window, "Cancel")->click();
}

TEST_F(WorkBar, AFailureGoesWhenTheSameWorkHasSucceeded)
{
    for (const char* path : { "/a", "/b" })
        ShowWarning(&Window, "Saving", "It failed.", path);
    ShowWarning(&Window, "Copying", "It failed.", "/a");
    ASSERT_TRUE(WaitFor([this] { return Lines(Window).size() == 2; }));
    TakeBackFailures("Saving", "It failed.", { "/a", "/c" });
    EXPECT_EQ(Lines(Window), QStringList({ "It failed./b", "It failed./a" }));
    TakeBackFailures("Saving", "It failed.", { "/b" });
    EXPECT_TRUE(WaitFor([this] { return Lines(Window) == QStringList("It failed./a"); }));
    TakeBackFailures("Copying", "It failed.", { "/a" });
    EXPECT_TRUE(WaitFor([this] { return Window.contentsMargins().isNull(); }));
    ShowInformation(&Window, "Browse", "There is none.");
    EXPECT_TRUE(WaitFor([this] { return !Lines(Window).isEmpty(); }));
    TakeBackFailures("Browse", "There is none.", {});
    EXPECT_TRUE(WaitFor([this] { return Window.contentsMargins().isNull(); }));
}

TEST_F(WorkBar, ALongListHasOneButtonForItsDetails)
{
    ShowFailures(&Window, "Copying", "It failed.", QString("/a /b /c /d /e /f /g /h /i /j /k /l").split(' '));
    ASSERT_TRUE(CanClick(Window, "OK"));
    EXPECT_TRUE(ButtonIn<QPushButton>(Window, "Details"));
    EXPECT_FALSE(ButtonIn<QPushButton>(Window, "Show Details..."));
    ButtonIn<QPushButton>(Window, "OK")->click();
}

TEST_F(WorkBar, WhatNobodyHasSeenYetIsToldBeforeTheWindowCloses)
{
    QStringList told;
    const auto close = [&] {
        QTimer answer;
        answer.callOnTimeout([&] {
            if (auto* const box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())) {
                told += box->text();
                box->accept();
            }
        });
        answer.start(10);
        TellUnseenNews();
    };
    ShowWarning(&Window, "Rating", "It failed.");
    close();
    EXPECT_EQ(told, QStringList("It failed."));
    ShowWarning(&Window, "Copying", "That too.");
    ASSERT_TRUE(CanClick(Window, "OK"));
    close();
    EXPECT_EQ(told.size(), 1);
    ShowWarning(&Window, "Copying", "That too.", "/later"); // joins what has been seen
    close();
    EXPECT_EQ(told.size(), 2);
}

} // namespace
