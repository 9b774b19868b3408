#include "controls/commands/Messages.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Occasion.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Messages.h"

#include <QScreen>

#include <barrier>
#include <thread>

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

TEST(Messages, WithLargeLettersTheButtonsStayOnTheScreen)
{
    const QStringList lines(12, "/photos/" + QString("holiday in sweden ").repeated(5) + ".jpg: The image is damaged.");
    QMessageBox box;
    QFont large = box.font();
    large.setPointSize(24);
    box.setFont(large);
    SetMessageTexts(box, "Some files could not be written.", lines);
    EXPECT_GE(box.informativeText().count(".jpg"), 2);
    EXPECT_EQ(box.detailedText().count(".jpg"), 12);
    box.show();
    EXPECT_LT(box.height(), box.screen()->availableSize().height());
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

TEST(Messages, WhatOtherThreadsHandleMakesNoNewsOfAnAnswer)
{
    const TOccasion key(TOccasion::Command);
    std::barrier both(2);
    std::thread sound([&] {
        const TOccasion timer(TOccasion::News);
        both.arrive_and_wait();
        both.arrive_and_wait();
    });
    both.arrive_and_wait();
    EXPECT_TRUE(TOccasion::IsCommand());
    both.arrive_and_wait();
    sound.join();
}

TEST(Messages, NewsTakeNoKeyFromAWindowThatOnlyCoversTheOthers)
{
    QWidget view; // as the full view
    view.setWindowModality(Qt::ApplicationModal);
    view.resize(800, 600);
    view.show();
    ASSERT_TRUE(WaitFor([&] { return view.isActiveWindow(); }));
    QTimer::singleShot(0, &view, [] {
        if (auto* const box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget()))
            box->reject();
    });
    ShowWarning(&view, "Rating", "It could not be written.");
    EXPECT_TRUE(WaitFor([&] { return BoxInBar("written") != nullptr; }, 2000));
    EXPECT_EQ(QApplication::activeModalWidget(), &view);
    delete BoxInBar();
}
