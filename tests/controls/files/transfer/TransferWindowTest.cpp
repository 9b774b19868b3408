#include "controls/files/transfer/TransferWindow.h"

#include "controls/widgets/ProgressWindow.h"
#include "platform/Ticket.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Messages.h"

#include <QMessageBox>
#include <QPushButton>

namespace {

struct TransferWindow : testing::Test
{
    TransferWindow()
    {
        for (const char* name : { "a", "b" }) {
            Folder.Write(name, "new");
            Folder.Write(QString("to/") + name, "old");
        }
        Window->show();
        StartTransfer(Window.get(), TFileTransfer::Copy, { Folder.Path("a"), Folder.Path("b") }, Folder.Path("to"));
    }

    bool IsAskedAbout(const char* name)
    {
        return WaitFor([&] { return Question = BoxInBar(QString("\"%1\"").arg(name)); });
    }

    void Click(const char* caption) const
    {
        for (QAbstractButton* button : Question->buttons())
            if (button->text().remove('&') == caption)
                return button->click();
        FAIL() << caption;
    }

    const TTestFolder Folder;
    std::unique_ptr<QWidget> Window = std::make_unique<QWidget>();
    QMessageBox* Question = nullptr;
};

TEST_F(TransferWindow, TheQuestionLeavesTheListUsableAndEachAnswerCounts)
{
    ASSERT_TRUE(IsAskedAbout("a"));
    Click("Replace");
    ASSERT_TRUE(IsAskedAbout("b")); // it takes no keys either
    Click("Keep Both");
    ASSERT_TRUE(WaitFor([] { return !LongWorkRunning(); }));
    EXPECT_EQ(Folder.Names("to"), QStringList({ "a", "b", "b (2)" }));
    EXPECT_EQ(Folder.Read("to/a") + Folder.Read("to/b") + Folder.Read("to/b (2)"), "newoldnew");
}

TEST_F(TransferWindow, WhereNoWindowIsThereForTheBarTheQuestionIsADialog)
{
    Window->hide();
    QTimer person;
    person.callOnTimeout([] {
        if (const auto* dialog = qobject_cast<QMessageBox*>(QApplication::activeModalWidget()))
            dialog->defaultButton()->click(); // Keep Both
    });
    person.start(10);
    EXPECT_TRUE(WaitFor([&] { return Folder.Names("to").size() == 4; }));
}

TEST_F(TransferWindow, CancelEndsTheWork)
{
    ASSERT_TRUE(IsAskedAbout("a"));
    const QPointer<QMessageBox> question = Question;
    Question->button(QMessageBox::Cancel)->click();
    EXPECT_TRUE(WaitFor([&] { return !question && !LongWorkRunning(); }));
    EXPECT_EQ(Folder.Read("to/a"), "old");
}

TEST(MovedFolder, TakesAlongWhatIsStillBeingWrittenInIt)
{
    const TTestFolder folder;
    folder.Write("Album/a", "");
    folder.Write("to/b", "");
    const TTicket writing(QStringList(folder.Path("Album/a")));
    QWidget window;
    StartTransfer(&window, TFileTransfer::Move, { folder.Path("Album") }, folder.Path("to"));
    EXPECT_TRUE(WaitFor([&] { return folder.Names("to/Album") == QStringList("a"); }));
}

TEST_F(TransferWindow, TheWindowMayCloseBeforeTheAnswer)
{
    ASSERT_TRUE(IsAskedAbout("a"));
    Window.reset();
    EXPECT_FALSE(LongWorkRunning());
    EXPECT_EQ(Folder.Names("to"), QStringList({ "a", "b" }));
}

} // namespace
