#include "controls/widgets/TextBox.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QPlainTextEdit>
#include <gtest/gtest.h>

TEST(TextBox, TakesWhatIsCopiedAlsoWhenThatIsNothing)
{
    TTextBox<QPlainTextEdit> box("a");
    QGuiApplication::clipboard()->setMimeData(new QMimeData);
    box.paste();
    EXPECT_EQ(box.toPlainText(), "a");
    QGuiApplication::clipboard()->setText("b");
    box.paste();
    EXPECT_EQ(box.toPlainText(), "ba");
}
