#include "suite/application/Keys.h"
#include "suite/application/ControlNames.h"

#include <QAccessible>
#include <QComboBox>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMessageBox>
#include <QPushButton>
#include <QSlider>
#include <QSpinBox>
#include <QThread>

#include <gtest/gtest.h>

TEST(Keys, ALetterGoesToTheNextEntryThatBeginsWithIt)
{
    QMenu menu;
    menu.addAction("Rename")->setObjectName("1");
    menu.addSeparator();
    menu.addAction("rotate")->setObjectName("2");
    menu.addAction("Reset")->setEnabled(false);
    menu.addAction("E&xit")->setObjectName("3");
    menu.popup({});
    const auto type = [&menu](char letter) {
        const QKeyEvent press(QEvent::KeyPress, letter, Qt::NoModifier, QString(QLatin1Char(letter)));
        const bool handled = HandleOrdinaryKey(menu, press);
        return (handled ? "" : "left to Qt, ") + (menu.activeAction() ? menu.activeAction()->objectName() : QString());
    };
    EXPECT_EQ(type('r'), "1");
    EXPECT_EQ(type('r'), "2");
    EXPECT_EQ(type('r'), "1");
    EXPECT_EQ(type('x'), "left to Qt, 1"); // it is underlined
    EXPECT_EQ(type('q'), "left to Qt, 1");
}

TEST(Keys, EnterPressesTheFocusedButton)
{
    QPushButton button;
    button.setAutoDefault(false);
    int clicks = 0;
    QObject::connect(&button, &QPushButton::clicked, [&clicks] { ++clicks; });
    EXPECT_TRUE(HandleOrdinaryKey(button, QKeyEvent(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier)));
    EXPECT_FALSE(HandleOrdinaryKey(button, QKeyEvent(QEvent::KeyPress, Qt::Key_Return, Qt::ControlModifier)));
    EXPECT_EQ(clicks, 1);

    QDialog dialog; // whose default button it is for
    button.setParent(&dialog);
    button.setCheckable(true);
    QPushButton ok(&dialog);
    ok.setDefault(true);
    QObject::connect(&ok, &QPushButton::clicked, &dialog, &QDialog::accept);
    QComboBox list(&dialog);
    for (QWidget* control : std::initializer_list<QWidget*> { &button, &list }) {
        dialog.open();
        EXPECT_TRUE(HandleOrdinaryKey(*control, QKeyEvent(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier)));
        EXPECT_FALSE(dialog.isVisible());
    }
    EXPECT_EQ(clicks, 1);
    button.setParent(nullptr);
}

TEST(Keys, ALetterAnswersAMessageOnlyWithAlt)
{
    QMessageBox box;
    QPushButton* const replace = box.addButton("&Replace", QMessageBox::DestructiveRole);
    const auto isTaken = [replace](int key, const QString& text, Qt::KeyboardModifiers with = Qt::NoModifier) {
        return HandleOrdinaryKey(*replace, QKeyEvent(QEvent::KeyPress, key, with, text));
    };
    EXPECT_TRUE(isTaken(Qt::Key_R, "r"));
    EXPECT_TRUE(isTaken(Qt::Key_R, "R", Qt::ShiftModifier));
    EXPECT_FALSE(isTaken(Qt::Key_R, "r", Qt::AltModifier));
    EXPECT_FALSE(isTaken(Qt::Key_Space, " "));
}

TEST(Keys, AHeldKeyIsKnownWhereQtMissesIt)
{
    THeldKey held;
    QAction remove, step;
    remove.setAutoRepeat(false);
    const auto isMarked = [&held](QEvent::Type type, quint64 time) {
        QKeyEvent event(type, Qt::Key_Delete, Qt::NoModifier);
        event.setTimestamp(time);
        const std::unique_ptr<QKeyEvent> marked = held.Marked(event);
        if (marked)
            EXPECT_EQ(held.Marked(*marked), nullptr); // on its way through the widgets
        return marked && marked->isAutoRepeat();
    };
    const auto runs = [&held](
                          const QAction& command) { return !held.IsDone(command, QShortcutEvent(Qt::Key_Delete, 1)); };
    const struct
    {
        quint64 Released, Pressed;
        bool Repeats;
    } Cases[] = { { 0, 1000, false }, { 1500, 1500, true }, { 1540, 1541, true }, { 1580, 1640, false } };
    for (const auto& [released, pressed, repeats] : Cases) {
        isMarked(QEvent::KeyRelease, released);
        EXPECT_EQ(isMarked(QEvent::ShortcutOverride, pressed), repeats);
        EXPECT_EQ(runs(remove), !repeats);
        EXPECT_TRUE(runs(step));
    }
    QThread::msleep(200); // the program was busy
    isMarked(QEvent::KeyRelease, 1680);
    EXPECT_TRUE(isMarked(QEvent::ShortcutOverride, 1680));
    EXPECT_FALSE(runs(step));
    QKeyEvent other(QEvent::ShortcutOverride, Qt::Key_Escape, Qt::NoModifier);
    other.setTimestamp(1680);
    EXPECT_EQ(held.Marked(other), nullptr);
    EXPECT_TRUE(runs(step));
    isMarked(QEvent::KeyRelease, 1840);
    EXPECT_TRUE(isMarked(QEvent::ShortcutOverride, 1840));
    EXPECT_TRUE(runs(step));
}

TEST(Keys, CommandsWithDigitsRunByTheirPlace)
{
    QWidget window;
    QString ran;
    for (const int digit : { 0, 4 }) {
        auto* const command = new QAction(&window);
        command->setShortcut(Qt::CTRL | Qt::SHIFT | Qt::Key(Qt::Key_0 + digit));
        command->setAutoRepeat(false);
        QObject::connect(command, &QAction::triggered, [&ran, digit] { ran += QString::number(digit); });
        window.addAction(command);
    }
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    const auto press = [](int place, Qt::KeyboardModifiers with, bool isHeld = false) {
        return HandleDigit({ QEvent::KeyPress, Qt::Key_Apostrophe, with, quint32(place), 0, 0, {}, isHeld });
    };
    constexpr Qt::KeyboardModifiers Both = Qt::ControlModifier | Qt::ShiftModifier;
    EXPECT_TRUE(press(13, Both));
    EXPECT_TRUE(press(13, Both, true));
    EXPECT_TRUE(press(19, Both));
    EXPECT_FALSE(press(14, Both));
    EXPECT_FALSE(press(13, Qt::ControlModifier));
    EXPECT_FALSE(press(13, Qt::ShiftModifier));
    EXPECT_EQ(ran, "40");
    const auto isTaken = [&](int digit) { // on a French keyboard, where Qt takes it for a command without Shift
        return IsShiftedDigit({ QEvent::ShortcutOverride, Qt::Key_0 + digit, Both, quint32(9 + digit), 0, 0 });
    };
    EXPECT_TRUE(isTaken(4));
    EXPECT_FALSE(isTaken(5));
}

TEST(ControlNames, FieldsAreCalledByWhatStandsBesideThem)
{
    NameControlsForReaders();
    QWidget window;
    auto* layout = new QHBoxLayout(&window);
    auto* slider = new QSlider;
    auto* number = new QSpinBox;
    auto* hinted = new QSlider;
    hinted->setToolTip("Zoom");
    layout->addWidget(new QLabel("&Width"));
    layout->addWidget(slider);
    layout->addWidget(number);
    layout->addWidget(new QWidget);
    layout->addWidget(hinted);
    const auto name = [](QWidget* widget) {
        QAccessible::queryAccessibleInterface(widget);
        QCoreApplication::processEvents();
        return QAccessible::queryAccessibleInterface(widget)->text(QAccessible::Name);
    };
    EXPECT_EQ(name(slider), "Width");
    EXPECT_EQ(name(number), "Width");
    EXPECT_EQ(name(hinted), "Zoom");

    auto* icon = new QPushButton;
    icon->setToolTip("Close Tab");
    layout->addWidget(icon);
    EXPECT_EQ(name(icon), "Close Tab");

    auto* list = new QComboBox; // whose own name is its value
    list->setToolTip("Filter");
    layout->addWidget(list);
    name(list);
    const auto relations = QAccessible::queryAccessibleInterface(list)->relations(QAccessible::Label);
    ASSERT_EQ(relations.size(), 1);
    EXPECT_EQ(relations[0].first->text(QAccessible::Name), "Filter");

    auto* both = new QWidget; // known by a label of its own
    auto* height = new QSpinBox;
    (new QHBoxLayout(both))->addWidget(height);
    auto* label = new QLabel("&Height:");
    label->setBuddy(both);
    layout->addWidget(both);
    layout->addWidget(label);
    EXPECT_EQ(name(height), "Height:");

    QLabel tip("<b>a &amp; b.jpg</b><br>Size: 3 KB", nullptr, Qt::ToolTip);
    EXPECT_EQ(name(&tip), "a & b.jpg\nSize: 3 KB");
}

TEST(ControlNames, ReadersLearnTheWordAtEachPlaceOfAField)
{
    const auto word = [](QWidget& field, int place) {
        int start = 0, end = 0;
        const auto* text = QAccessible::queryAccessibleInterface(&field)->textInterface();
        return text->textAtOffset(place, QAccessible::WordBoundary, &start, &end);
    };
    QLineEdit name("(2) old.jpg");
    EXPECT_EQ(word(name, 0), "("); // Qt's own returns neither from here
    EXPECT_EQ(word(name, 5), "old");
    EXPECT_EQ(word(name, 11), "jpg"); // nor from here
    QSpinBox number;
    number.setValue(12);
    EXPECT_EQ(word(number, 2), "12");
}
