#include "carrowby/jumpto/JumpToForm.h"

#include "controls/commands/InnerLoop.h"
#include "controls/widgets/EntryList.h"

#include <QCoreApplication>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

TJumpToForm::TJumpToForm(QWidget* parent)
    : QDialog(parent)
    , fSearchEdit(new QLineEdit)
    , fPicturesListBox(new TEntryList(tr("No Images Found")))
{
    setWindowTitle(tr("Jump To Specific Image"));
    resize(633, 337);
    fSearchEdit->setObjectName("SearchEdit1");
    fSearchEdit->installEventFilter(this);
    fPicturesListBox->setObjectName("PicturesListBox");
    fPicturesListBox->setSelectionMode(QAbstractItemView::SingleSelection);
    auto* go = new QPushButton(tr("&Go"));
    go->setDefault(true);

    auto* layout = new QGridLayout(this);
    layout->addWidget(new QLabel(tr("Search:")), 0, 0);
    layout->addWidget(fSearchEdit, 0, 1);
    layout->addWidget(go, 0, 2);
    layout->addWidget(fPicturesListBox, 1, 0, 1, 3);

    addAction({}, Qt::Key_F3, this, [this] { SearchFrom(fPicturesListBox->ChosenRow() + 1); });
    connect(fSearchEdit, &QLineEdit::textChanged, this, [this] { SearchFrom(0); });
    connect(fPicturesListBox, &QListView::doubleClicked, this, &QDialog::accept);
    connect(go, &QPushButton::clicked, this, &QDialog::accept);
}

int TJumpToForm::Execute(const QStringList& entries, int selected)
{
    fPicturesListBox->SetEntries(entries);
    fPicturesListBox->Choose(selected);
    fSearchEdit->selectAll();
    fSearchEdit->setFocus();
    return WaitForAnswer(*this) == Accepted ? fPicturesListBox->ChosenRow() : -1;
}

void TJumpToForm::SearchFrom(int row)
{
    const QStringList entries = fPicturesListBox->Entries();
    const QString text = fSearchEdit->text();
    while (row < entries.size() && !entries[row].contains(text, Qt::CaseInsensitive))
        ++row;
    if (row >= entries.size())
        return;
    fPicturesListBox->Choose(row);
    fPicturesListBox->scrollTo(fPicturesListBox->currentIndex(), QAbstractItemView::PositionAtTop);
}

// Up and down move in the list while the user types.
bool TJumpToForm::eventFilter(QObject* watched, QEvent* event)
{
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    if (watched != fSearchEdit || (key != Qt::Key_Up && key != Qt::Key_Down))
        return QDialog::eventFilter(watched, event);
    QCoreApplication::sendEvent(fPicturesListBox, event);
    return true;
}
