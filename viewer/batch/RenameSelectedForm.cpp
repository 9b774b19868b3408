#include "viewer/batch/RenameSelectedForm.h"

#include "controls/commands/Messages.h"
#include "controls/commands/StatusPanel.h"
#include "controls/files/transfer/TransferWindow.h"
#include "controls/widgets/NumberValidator.h"
#include "platform/SideBySide.h"
#include "platform/Ticket.h"
#include "suite/metadata/Tags.h"
#include "viewer/batch/OldNames.h"
#include "viewer/batch/RenameRows.h"
#include "viewer/batch/Renaming.h"

#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QProgressBar>
#include <QPushButton>
#include <QSpinBox>
#include <QTreeView>

TRenameSelectedForm::TRenameSelectedForm(QWidget* parent)
    : TSelectedFilesForm(parent, "RenameSelectedForm", tr("Rename Selected"))
    , fExampleFileName(new TStatusPanel)
    , fMaskEdit(new QLineEdit)
    , fStartNumberEdit(new QLineEdit("1"))
    , fDigitCount(new QSpinBox)
    , fInsertButton(new QPushButton(tr("Insert")))
    , fGoAndRename(new QPushButton(tr("&Go")))
    , fRows(new TRenameRows(this))
    , fFileList(new QTreeView)
{
    fExampleFileName->setObjectName("ExampleFileName");
    fFileList->setObjectName("VST1");
    fFileList->setModel(fRows);
    fFileList->setRootIsDecorated(false);
    fFileList->setUniformRowHeights(true);
    fFileList->setTextElideMode(Qt::ElideLeft);
    fFileList->setColumnWidth(0, 422);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(fExampleFileName);
    layout->addLayout(MakeInputs());
    layout->addWidget(fProgress);
    layout->addWidget(fFileList, 1);

    connect(fMaskEdit, &QLineEdit::textChanged, this, &TRenameSelectedForm::InputChange);
    connect(fStartNumberEdit, &QLineEdit::textChanged, this, &TRenameSelectedForm::InputChange);
    connect(fDigitCount, &QSpinBox::valueChanged, this, &TRenameSelectedForm::InputChange);
    connect(fFileList, &QTreeView::clicked, this, &TRenameSelectedForm::ArmGo);
    connect(fRows, &TRenameRows::dataChanged, this, &TRenameSelectedForm::ShowExample);
    connect(fGoAndRename, &QPushButton::clicked, this, &TRenameSelectedForm::GoAndRenameClick);
    ShowExample();
}

QLayout* TRenameSelectedForm::MakeInputs()
{
    fMaskEdit->setObjectName("MaskEdit1");
    fMaskEdit->setToolTip(tr("Example. #_Pics_2005 = 001_Pics_2005"));
    fMaskEdit->setPlaceholderText(tr("Type a mask, and press Enter, then Go, when the new names are right"));
    fStartNumberEdit->setObjectName("StartNumberEdit");
    fStartNumberEdit->setValidator(new TNumberValidator("[0-9]*", this));
    fStartNumberEdit->setPlaceholderText(tr("Needed for #"));
    fStartNumberEdit->setMaximumWidth(110);
    fDigitCount->setObjectName("SpinEdit1");
    fDigitCount->setRange(1, 7);
    fDigitCount->setToolTip(tr("Example. 1=1,2,3,4, 2=01,02,03,04, 3=001,002,003,004 ..."));
    fDigitCount->findChild<QLineEdit*>()->setReadOnly(true);
    fInsertButton->setObjectName("InsertButton");
    fInsertButton->setToolTip(tr("Insert Tags in to Mask"));
    fInsertButton->setAutoDefault(false);
    fInsertButton->setMenu(MakeInsertMenu());
    fGoAndRename->setObjectName("GoAndRename");
    fGoAndRename->setToolTip(tr("Press Enter in the mask, or click the list, to confirm the new names first"));
    fGoAndRename->setAutoDefault(false);
    fGoAndRename->setEnabled(false);
    fCloseButton->setText(tr("&Close"));

    auto* grid = new QGridLayout;
    int column = 0;
    for (const auto& [caption, input] : std::initializer_list<std::pair<QString, QWidget*>> {
             { tr("File Name Mask:"), fMaskEdit }, { tr("Start Numbering at:"), fStartNumberEdit },
             { tr("Digits:"), fDigitCount }, { {}, fInsertButton }, { {}, fGoAndRename } }) {
        auto* label = new QLabel(caption);
        label->setBuddy(input);
        grid->addWidget(label, 0, column);
        grid->addWidget(input, 1, column++);
    }
    grid->addWidget(fCloseButton, 1, column - 1);
    grid->setColumnStretch(0, 1);
    return grid;
}

QMenu* TRenameSelectedForm::MakeInsertMenu()
{
    const auto add = [this](QMenu& menu, const QString& caption, const QString& tag) {
        menu.addAction(MenuText(caption), this, [this, tag] {
            if (fMaskEdit->hasSelectedText())
                fMaskEdit->setCursorPosition(fMaskEdit->selectionStart());
            fMaskEdit->insert(tag);
            fMaskEdit->setFocus();
        });
    };
    auto* top = new QMenu(this);
    top->setObjectName("InsertPopupMenu");
    add(*top, tr("# - Numbering"), "#");
    const QString submenus[] = { {}, tr("Current Date"), tr("Image"), tr("EXIF"), tr("IPTC") };
    QMenu* menu = top;
    for (TTagGroup group = tgFile; const TTag& tag : RenameTags()) {
        if (std::exchange(group, tag.Group) != tag.Group) {
            if (group == tgImage)
                top->addSeparator();
            menu = top->addMenu(submenus[group]);
        }
        add(*menu, tag.Caption, tag.Tag);
    }
    return top;
}

QStringList TRenameSelectedForm::Execute(const QList<TFile>& files)
{
    const QList<TFile> named = WithReadableNames(parentWidget(), files);
    if (named.isEmpty())
        return {};
    const QStringList renamed = Open(named, 445);
    fRows->SetPaths({});
    return renamed;
}

void TRenameSelectedForm::ShowPaths(const QStringList& paths)
{
    fRows->SetPaths(paths);
    InputChange(); // the new names may be others
}

void TRenameSelectedForm::SetEditing(bool editing)
{
    for (QWidget* input : std::initializer_list<QWidget*> { fMaskEdit, fStartNumberEdit, fDigitCount, fInsertButton })
        input->setEnabled(editing);
    fFileList->setVisible(editing);
    fGoAndRename->setVisible(editing);
    fCloseButton->setHidden(editing);
    if (editing)
        fMaskEdit->setFocus();
    else
        fGoAndRename->setEnabled(false);
}

TNameMask TRenameSelectedForm::Mask() const
{
    bool isNumber = false;
    const int start = InPlainDigits(fStartNumberEdit->text()).toInt(&isNumber);
    return { fMaskEdit->text(), isNumber ? std::optional(start) : std::nullopt, fDigitCount->value() };
}

bool TRenameSelectedForm::IsStartNumberValid() const
{
    return Mask().StartNumber || fStartNumberEdit->text().isEmpty();
}

void TRenameSelectedForm::InputChange()
{
    SetArmed(false);
    fRows->SetMask(Mask());
}

void TRenameSelectedForm::ShowExample()
{
    if (!IsStartNumberValid())
        fExampleFileName->SetText(tr("The start number can be %1 at most.").arg(INT_MAX));
    else if (!fMaskEdit->text().isEmpty() && fRows->HasSameNames())
        fExampleFileName->SetText(tr("Several files would get the same name. # in the mask numbers them."));
    else
        fExampleFileName->SetText(tr("Example File Name: ") + fRows->NewName(0));
}

void TRenameSelectedForm::ArmGo()
{
    SetArmed(fMaskEdit->isEnabled() && !fMaskEdit->text().isEmpty() && IsStartNumberValid());
}

void TRenameSelectedForm::SetArmed(bool armed)
{
    fGoAndRename->setEnabled(armed);
    const bool waits = !armed && !fMaskEdit->text().isEmpty();
    fProgress->setFormat(waits ? tr("Press Enter, then Go, when the new names are right") : "%p%");
}

void TRenameSelectedForm::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        ArmGo();
    else
        TSelectedFilesForm::keyPressEvent(event);
}

void TRenameSelectedForm::GoAndRenameClick()
{
    fRows->SetPaths({});
    ShowStage(tr("Creating list..."));
    KeepRefused(fPaths);
    Run(tr("%1 of %2 items were not renamed."),
        [this, files = fFollowed, mask = Mask(), ticket = TTicket(fPaths)](TWorker& worker, TOutcomes& outcomes) {
            ticket.Wait(&worker);
            const auto count = qsizetype(outcomes.size());
            std::vector<QString> paths(outcomes.size()), newPaths(outcomes.size());
            RunSideBySide(worker, count, [&](qsizetype i) {
                paths[size_t(i)] = files->Path(i);
                newPaths[size_t(i)] = BuildNewFileName(paths[size_t(i)], i, mask);
            });
            worker.Post([this] { ShowStage(tr("Renaming files...")); });
            TRenaming(*files, paths, newPaths).Run(worker, outcomes);
        });
}
