#include "suite/application/ShownControls.h"
#include "tests/controls/files/Fixture.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QPushButton>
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
