#include "controls/dialogs/previews/FilterEditor.h"

#include "controls/commands/Messages.h"
#include "controls/dialogs/files/ChosenName.h"
#include "imaging/processing/engine/FilterPresets.h"

#include <QComboBox>
#include <QFileDialog>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QSpinBox>

TFilterEditor::TFilterEditor(QString& folder, QWidget* parent)
    : QWidget(parent)
    , fFolder(folder)
    , fPresets(new QComboBox)
{
    fPresets->setPlaceholderText("Custom");
    for (int i = 0; i < IEFilterPresetsCount(); ++i)
        fPresets->addItem(IEGetFilterPresetName(i));
    connect(fPresets, &QComboBox::activated, this, [this](int index) { Choose(IEGetFilterPreset(index)); });

    auto* grid = new QGridLayout(this);
    grid->setContentsMargins({});
    grid->setVerticalSpacing(4);
    grid->addWidget(new QLabel("Preset:"), 0, 0);
    grid->addWidget(fPresets, 0, 1, 1, 3);
    grid->addWidget(new QLabel("Values:"), 1, 0);
    for (int i = 0; i < 9; ++i)
        grid->addWidget(fValues[size_t(i)] = MakeNumber(), 1 + i / 3, 1 + i % 3);
    grid->addWidget(new QLabel("Divisor:"), 4, 0);
    grid->addWidget(fDivisor = MakeNumber(), 4, 1);
    int row = 0;
    for (const auto& [caption, icon, click] : { std::tuple("&Load…", "document-open", &TFilterEditor::LoadButtonClick),
             { "&Save…", "document-save-as", &TFilterEditor::SaveButtonClick } }) {
        auto* button = new QPushButton(QIcon::fromTheme(icon), caption);
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, click);
        grid->addWidget(button, row++, 5);
    }
    grid->setColumnMinimumWidth(4, 8);
    grid->setColumnStretch(6, 1);
    grid->setRowStretch(5, 1);
}

QSpinBox* TFilterEditor::MakeNumber()
{
    auto* box = new QSpinBox;
    box->setRange(-9999, 9999);
    box->setAlignment(Qt::AlignRight);
    connect(box, &QSpinBox::valueChanged, this, [this] { Choose(Filter()); });
    return box;
}

TGraphFilter TFilterEditor::Filter() const
{
    TGraphFilter filter = { {}, fDivisor->value() };
    for (size_t i = 0; i < fValues.size(); ++i)
        filter.Values[i / 3][i % 3] = fValues[i]->value();
    return filter;
}

void TFilterEditor::SetFilter(const TGraphFilter& filter)
{
    const auto show = [](QSpinBox* box, int value) {
        const QSignalBlocker following(box);
        if (value == box->value())
            return;
        box->setRange(std::min(value, box->minimum()), std::max(value, box->maximum()));
        box->setValue(value);
    };
    for (size_t i = 0; i < fValues.size(); ++i)
        show(fValues[i], filter.Values[i / 3][i % 3]);
    show(fDivisor, filter.Divisor);
    int preset = fPresets->count() - 1;
    while (preset >= 0
        && (IEGetFilterPreset(preset).Values != filter.Values || IEGetFilterPreset(preset).Divisor != filter.Divisor))
        --preset;
    fPresets->setCurrentIndex(preset);
}

void TFilterEditor::Choose(const TGraphFilter& filter)
{
    SetFilter(filter);
    Q_EMIT FilterChange(filter);
}

QString TFilterEditor::AskForFile(bool saving)
{
    QFileDialog dialog(this, saving ? "Save Filter" : "Load Filter", fFolder, "Filter (*.flt);;All Files (*)");
    dialog.setAcceptMode(saving ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    dialog.setFileMode(saving ? QFileDialog::AnyFile : QFileDialog::ExistingFile);
    dialog.setDefaultSuffix(saving ? "flt" : "");
    const QString path = WaitForFiles(dialog).value(0);
    if (!path.isEmpty())
        fFolder = QFileInfo(path).absolutePath();
    return path;
}

void TFilterEditor::LoadButtonClick()
{
    const QString path = AskForFile(false);
    if (TGraphFilter filter = {}; IELoadUserFilter(path, filter))
        Choose(filter);
    else if (!path.isEmpty())
        ShowWarning(this, "Load Filter", "The file can't be read as a filter.", path);
}

void TFilterEditor::SaveButtonClick()
{
    const QString path = AskForFile(true);
    if (QString error; !path.isEmpty() && !IESaveUserFilter(path, Filter(), &error))
        ShowWarning(this, "Save Filter", "The filter couldn't be saved.", error);
}
