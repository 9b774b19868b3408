#include "kestrane/profiles/ProfilePage.h"

#include "controls/commands/Messages.h"
#include "kestrane/options/Options.h"
#include "platform/IniStore.h"
#include "suite/application/RunningPrograms.h"
#include "suite/application/WindowTitle.h"
#include "suite/favorites/CopyMoveDelete.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScopeGuard>

namespace {

constexpr int LongestName = 50;

// Drops what some file system doesn't take in a name, typed or pasted: portable profiles travel.
struct TNameFilter : QValidator
{
    using QValidator::QValidator;

    State validate(QString& text, int& cursor) const override
    {
        const auto isDropped = [](QChar c) { return c < u' ' || QStringView(u"\"*/:<>?\\|").contains(c); };
        cursor -= int(std::ranges::count_if(QStringView(text).left(cursor), isDropped));
        text.removeIf(isDropped);
        return Acceptable;
    }
};

// The window bears the short caption until the result goes.
[[nodiscard]] auto ShortenCaption(QWidget& window)
{
    const QString before = window.windowTitle();
    SetWholeWindowTitle(window, "Kestrane");
    return qScopeGuard([&window, before] { window.setWindowTitle(before); });
}

void AddLabelled(QBoxLayout& layout, const QString& caption, QWidget* control)
{
    auto* label = new QLabel(caption);
    label->setBuddy(control);
    layout.addWidget(label);
    layout.addWidget(control);
    layout.addSpacing(4);
}

} // namespace

TProfilePage::TProfilePage(const TProfiledProgram& program)
    : fProgram(program)
    , fStore(program)
    , fComboBox(new QComboBox)
    , fEdit(new QLineEdit)
{
    setObjectName(program.Name + "GroupBox");
    fComboBox->setObjectName(program.Name + "ComboBox");
    fComboBox->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    fEdit->setObjectName(program.Name + "Edit");
    fEdit->setMaxLength(LongestName);
    fEdit->setValidator(new TNameFilter(this));
    auto* column = new QVBoxLayout(this);
    AddLabelled(*column, tr("Saved Profiles:"), fComboBox);
    AddLabelled(*column, tr("Profile Name:"), fEdit);

    using T = TProfilePage;
    fLoadButton = AddButton("LoadButton", tr("Load Profile"), tr("Loads Selected Profile"), &T::LoadButtonClick);
    fSaveButton = AddButton("SaveButton", tr("Save Profile"), tr("Saves Profile"), &T::SaveButtonClick);
    fResetButton = AddButton("CurrentConfigResetButton", tr("Reset Config"), tr("Resets Current Configuration"),
        &T::CurrentConfigResetButtonClick);
    fDeleteButton =
        AddButton("DeleteButton", tr("Delete Profile"), tr("Deletes Selected Profile"), &T::DeleteButtonClick);
    auto* row = new QHBoxLayout;
    for (QPushButton* button : { fLoadButton, fSaveButton, fResetButton, fDeleteButton })
        row->addWidget(button);
    column->addLayout(row);

    connect(fComboBox, &QComboBox::activated, this, &T::ComboBoxChange);
    connect(fEdit, &QLineEdit::textChanged, this, [this] { fSaveButton->setEnabled(!fEdit->text().isEmpty()); });
    connect(fEdit, &QLineEdit::returnPressed, fSaveButton, &QPushButton::click);
    fResetButton->setEnabled(fStore.HasSettings());
    ReadList();
}

QPushButton* TProfilePage::AddButton(
    const char* name, const QString& caption, const QString& hint, void (TProfilePage::*click)())
{
    auto* button = new QPushButton(caption);
    button->setObjectName(fProgram.Name + name);
    button->setToolTip(hint);
    button->setEnabled(false);
    connect(button, &QPushButton::clicked, this, [=, this] {
        RunGuarded(this, caption, [&] { (this->*click)(); });
        WriteList();
    });
    return button;
}

// ---- The list and the caption, which only Kestrane.ini remembers

void TProfilePage::ReadList()
{
    QStringList names = KestraneIni().ReadList(OptionsSection, QString(fComboBox->objectName() + ".Items"));
    names.removeIf(std::not_fn(IsProfileName));
    fComboBox->addItems(names);
    fComboBox->setCurrentIndex(-1);
    SetCaption(KestraneIni().ReadString(OptionsSection, QString(objectName() + ".Caption")));
}

void TProfilePage::WriteList() const
{
    QStringList names;
    for (int i = 0; i < fComboBox->count(); ++i)
        names += fComboBox->itemText(i);
    KestraneIni().WriteList(OptionsSection, QString(fComboBox->objectName() + ".Items"), names);
    KestraneIni().WriteString(OptionsSection, QString(objectName() + ".Caption"), fCaption);
}

void TProfilePage::SetCaption(const QString& caption)
{
    fCaption = caption;
    setTitle(caption.isEmpty() ? QStringLiteral(" ") : MenuText(caption)); // its room stays, so nothing jumps
}

void TProfilePage::SetCurrentProfile(const QString& name)
{
    SetCaption(tr("Current Profile: ") + name);
}

// ---- Commands

bool TProfilePage::IsProgramClosed()
{
    if (!IsProgramRunning(fProgram.Name))
        return true;
    ShowInformation(this, QGuiApplication::applicationDisplayName(), tr("Close %1 First").arg(fProgram.Caption));
    return false;
}

bool TProfilePage::Ask(const QString& question, const QString& subject)
{
    return AskYesOrNo(*this, QGuiApplication::applicationDisplayName(), question, { subject });
}

void TProfilePage::ComboBoxChange()
{
    fLoadButton->setEnabled(true);
    fDeleteButton->setEnabled(true);
    fEdit->setText(fComboBox->currentText());
}

void TProfilePage::SaveButtonClick()
{
    if (!IsProgramClosed())
        return;
    const auto caption = ShortenCaption(*window());
    const THourglass hourglass;
    const QString name = fStore.Save(fEdit->text());
    if (const int chosen = fComboBox->currentIndex(); fComboBox->findText(name, Qt::MatchFixedString) < 0) {
        fComboBox->addItem(name);
        fComboBox->setCurrentIndex(chosen);
    }
    SetCurrentProfile(name);
    fEdit->clear();
}

void TProfilePage::LoadButtonClick()
{
    if (!IsProgramClosed())
        return;
    const auto caption = ShortenCaption(*window());
    const THourglass hourglass;
    fStore.Load(fComboBox->currentText());
    fLoadButton->setEnabled(false);
    fResetButton->setEnabled(true);
    SetCurrentProfile(fComboBox->currentText());
}

void TProfilePage::DeleteButtonClick()
{
    if (!Ask(tr("Are you sure you want to delete selected profile ? "), fComboBox->currentText()))
        return;
    const THourglass hourglass;
    fStore.Delete(fComboBox->currentText());
    fLoadButton->setEnabled(false);
    fDeleteButton->setEnabled(false);
    fComboBox->removeItem(fComboBox->currentIndex());
    fComboBox->setCurrentIndex(-1);
}

// The program may have been started while the question stood.
void TProfilePage::CurrentConfigResetButtonClick()
{
    if (!IsProgramClosed())
        return;
    const auto caption = ShortenCaption(*window());
    if (!Ask(tr("Are you sure you want to reset current configuration ? "), fProgram.Caption) || !IsProgramClosed())
        return;
    const THourglass hourglass;
    fStore.ResetSettings();
    SetCaption({});
    fResetButton->setEnabled(false);
}
