#include "suite/application/Composing.h"

#include "tests/controls/files/Fixture.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QDialog>
#include <QLineEdit>
#include <QListWidget>
#include <QToolButton>
#include <QVBoxLayout>
#include <QtTest>

namespace {

void Compose(const QString& open)
{
    QInputMethodEvent event(open, {});
    QApplication::sendEvent(QGuiApplication::focusObject(), &event);
}

void Tell(const QString& whole)
{
    QInputMethodEvent event;
    event.setCommitString(whole);
    QApplication::sendEvent(QGuiApplication::focusObject(), &event);
}

void Press(Qt::Key key)
{
    QTest::keyClick(QApplication::focusWidget(), key);
}

} // namespace

TEST(Composing, AClickTakesTheLastSyllableOnce)
{
    KeepComposedText(*qApp);
    QWidget window;
    QLineEdit caption(&window), next(&window);
    QToolButton save(&window);
    next.move(0, 50);
    save.move(0, 100);
    save.setFocusPolicy(Qt::NoFocus);
    QString saved;
    QObject::connect(&save, &QToolButton::clicked, [&] { saved = caption.text(); });
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    caption.setFocus();
    const auto click = [&](QWidget& on) {
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, on.pos() + QPoint(5, 5));
    };

    Tell("사");
    Compose("랑");
    click(save);
    EXPECT_EQ(saved, "사랑");
    Tell("랑"); // as some input methods do
    Compose("랑");
    Tell("랑");
    EXPECT_EQ(caption.text(), "사랑랑");

    Compose("해");
    click(next);
    Tell("해");
    EXPECT_EQ(caption.text(), "사랑랑해");
    EXPECT_EQ(next.text(), "");
}

TEST(Composing, AListTakesNothingThatItsEndMayTellLate)
{
    QWidget window;
    QListWidget list(&window);
    list.addItems({ "holiday", "주말", "École", "été" });
    window.show();
    PrepareComposing(list);
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    list.setFocus();
    list.setCurrentRow(0);
    Compose("주");
    Tell("주");
    EXPECT_EQ(list.currentRow(), 0);
    Compose("´");
    Tell("É");
    EXPECT_EQ(list.currentRow(), 2);
}

TEST(Composing, ProposalsLeaveTheKeysToTheirField)
{
    QDialog dialog;
    auto* const layout = new QVBoxLayout(&dialog);
    auto *const name = new QLineEdit, *const next = new QLineEdit;
    layout->addWidget(name);
    layout->addWidget(next);
    name->setCompleter(new QCompleter({ "maria 1.jpg", "maria 2.jpg" }, &dialog));
    PrepareComposing(*name);
    dialog.open();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    const QWidget& list = *name->completer()->popup();
    const auto type = [&](const QString& text) {
        name->setFocus();
        name->clear();
        QTest::keyClicks(name, text);
    };

    type("mar");
    EXPECT_TRUE(list.isVisible());
    EXPECT_EQ(QApplication::activePopupWidget(), nullptr) << "it would end what is composed";
    Press(Qt::Key_Down);
    Press(Qt::Key_Down);
    Press(Qt::Key_Return);
    EXPECT_EQ(name->text(), "maria 2.jpg");
    EXPECT_FALSE(list.isVisible());
    EXPECT_TRUE(dialog.isVisible());

    type("mar");
    Press(Qt::Key_Escape);
    EXPECT_FALSE(list.isVisible());
    EXPECT_TRUE(dialog.isVisible());

    type("mar");
    const QPoint beside = next->geometry().center();
    QTest::mouseClick(dialog.windowHandle(), Qt::LeftButton, {}, beside);
    EXPECT_FALSE(list.isVisible());
    EXPECT_TRUE(name->hasFocus()) << "the click has only closed the list";
    QTest::mouseClick(dialog.windowHandle(), Qt::LeftButton, {}, beside);
    EXPECT_TRUE(next->hasFocus());

    type("mar");
    next->setFocus();
    EXPECT_FALSE(list.isVisible());
}
