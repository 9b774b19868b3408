#include "suite/application/ShownControls.h"
#include "tests/controls/files/Fixture.h"

#include <QAbstractFileIconProvider>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QGroupBox>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QScreen>
#include <QSpinBox>
#include <QTest>
#include <QVBoxLayout>

TEST(ShownControls, ButtonsGetLettersThatAreFree)
{
    QWidget window;
    auto* layout = new QHBoxLayout(&window);
    for (const char* text : { "Sharpen", "OK", "SAH", "&Save" })
        layout->addWidget(new QCheckBox(text));
    layout->addWidget(new QPushButton("Select All"));
    window.show();
    const QList<QAbstractButton*> buttons = window.findChildren<QAbstractButton*>();
    for (QAbstractButton* button : buttons)
        PrepareControl(*button);
    QCoreApplication::processEvents();
    QStringList texts;
    for (const QAbstractButton* button : buttons)
        texts += button->text();
    EXPECT_EQ(texts, QStringList({ "S&harpen", "OK", "SAH", "&Save", "Select &All" }));
}

TEST(ShownControls, TabReachesTheButtonsOfADialogAsTheyStand)
{
    QWidget window;
    auto* layout = new QVBoxLayout(&window);
    auto* box = new QDialogButtonBox(QDialogButtonBox::Cancel);
    box->addButton("Print", QDialogButtonBox::AcceptRole);
    auto* field = new QLineEdit;
    layout->addWidget(field);
    layout->addWidget(box);
    window.show();
    field->setFocus();
    PrepareControl(*box);
    QList<int> places;
    for (const QAbstractButton* button : box->buttons()) {
        QTest::keyClick(window.focusWidget(), Qt::Key_Tab);
        EXPECT_TRUE(box->buttons().contains(window.focusWidget())) << qPrintable(button->text());
        places += box->layout()->indexOf(window.focusWidget());
    }
    EXPECT_TRUE(std::ranges::is_sorted(places));
}

TEST(ShownControls, ADialogThatIsKeptBeginsOnItsFirstFieldEachTime)
{
    QDialog dialog;
    auto* layout = new QVBoxLayout(&dialog);
    auto *field = new QLineEdit("old"), *other = new QLineEdit;
    auto* ok = new QPushButton("OK");
    for (QWidget* control : { static_cast<QWidget*>(field), static_cast<QWidget*>(other), static_cast<QWidget*>(ok) })
        layout->addWidget(control);
    const auto open = [&dialog] {
        PrepareControl(dialog);
        dialog.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&dialog));
    };
    open();
    for (QWidget* last : { static_cast<QWidget*>(ok), static_cast<QWidget*>(field) }) {
        last->setFocus();
        field->deselect();
        dialog.hide();
        open();
        EXPECT_EQ(dialog.focusWidget(), field);
        EXPECT_EQ(field->selectedText(), "old");
    }
}

TEST(ShownControls, AQuestionAboutALongNameHasRoomForItsButtons)
{
    QMessageBox box(QMessageBox::Warning, "Save As", QString("holiday in sweden ").repeated(14) + "exists. Replace it?",
        QMessageBox::Yes | QMessageBox::No);
    PrepareControl(box);
    box.show();
    EXPECT_TRUE(box.rect().contains(box.button(QMessageBox::Yes)->geometry())) << box.width() << " x " << box.height();
    EXPECT_GT(box.height(), 3 * box.button(QMessageBox::Yes)->height());
}

TEST(ShownControls, ATypedPathIsOpened)
{
    const TTestFolder folder;
    QDir(folder.Path()).mkdir("inner");
    const QString path = folder.WritePicture("inner/a.png");
    QFileDialog dialog;
    dialog.setOptions(QFileDialog::DontUseNativeDialog);
    dialog.setFileMode(QFileDialog::ExistingFile);
    dialog.setSidebarUrls({ QUrl::fromLocalFile(folder.Path()) });
    dialog.setDirectory(folder.Path("inner"));
    dialog.show();
    PrepareControl(dialog);
    auto* name = dialog.findChild<QLineEdit*>("fileNameEdit");
    name->setFocus();
    QTest::keyClicks(name, path);
    EXPECT_TRUE(dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Open)->isEnabled());
    QTest::keyClick(name, Qt::Key_Return);
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    EXPECT_EQ(dialog.selectedFiles(), QStringList(path));
}

TEST(ShownControls, AFileDialogLooksIntoNoFile)
{
    const TTestFolder folder;
    QFile::rename(folder.WritePicture("a.png"), folder.Path("nameless"));
    QFileDialog dialog;
    dialog.setOptions(QFileDialog::DontUseNativeDialog);
    PrepareControl(dialog);
    EXPECT_EQ(dialog.iconProvider()->type(QFileInfo(folder.Path("nameless"))), "File");
}

// As on GNOME, where Qt's groups take Enter.
TEST(ShownControls, EnterInAGroupedFieldReachesTheDialog)
{
    QDialog dialog;
    auto* group = new QGroupBox("Size");
    (new QVBoxLayout(&dialog))->addWidget(group);
    auto* width = new QSpinBox;
    (new QVBoxLayout(group))->addWidget(width);
    dialog.show();
    width->setFocus();
    struct TTaking : QObject
    {
        bool eventFilter(QObject*, QEvent* event) override { return event->type() == QEvent::KeyPress; }
    } taking;
    group->installEventFilter(&taking);
    PrepareControl(*group);
    int reached = 0;
    struct TCounting : QObject
    {
        explicit TCounting(int& count)
            : Count(count)
        { }
        bool eventFilter(QObject*, QEvent* event) override { return Count += event->type() == QEvent::KeyPress, false; }
        int& Count;
    } counting(reached);
    dialog.installEventFilter(&counting);
    QTest::keyClick(width, Qt::Key_Return);
    EXPECT_EQ(reached, 1);
}

TEST(ShownControls, WhatDoesNotFitTheScreenScrolls)
{
    QDialog dialog;
    auto* layout = new QVBoxLayout(&dialog);
    auto* field = new QLineEdit;
    layout->addWidget(field);
    field->setMinimumWidth(dialog.screen()->availableSize().width() + 50);
    dialog.show();
    field->setFocus();
    PrepareControl(dialog);
    QCoreApplication::processEvents();
    EXPECT_LT(dialog.width(), dialog.screen()->availableSize().width());
    EXPECT_TRUE(field->isVisible());
    EXPECT_EQ(dialog.focusWidget(), field);
}
