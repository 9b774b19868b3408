#include "controls/dialogs/formats/FormatPanel.h"

#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/DialogFilter.h"
#include "imaging/io/registry/FileFormats.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QSlider>
#include <QSpinBox>

namespace {

constexpr int TrialDelay = 120; // milliseconds after the last change

QWidget* WithSlider(QSpinBox* box)
{
    auto* slider = new QSlider(Qt::Horizontal);
    slider->setRange(box->minimum(), box->maximum());
    slider->setValue(box->value());
    slider->setFocusPolicy(Qt::ClickFocus);
    QObject::connect(slider, &QSlider::valueChanged, box, &QSpinBox::setValue);
    QObject::connect(box, &QSpinBox::valueChanged, slider, &QSlider::setValue);
    auto* both = new QWidget;
    auto* row = new QHBoxLayout(both);
    row->setContentsMargins({});
    row->addWidget(slider, 1);
    row->addWidget(box);
    both->setFocusProxy(box);
    return both;
}

} // namespace

TFormatPanel::TFormatPanel(TSaveSample sample, bool simplified, QWidget* parent)
    : QWidget(parent)
    , fSample(std::move(sample))
    , fSimplified(simplified)
    , fForm(new QFormLayout)
    , fSizeLabel(new QLabel)
{
    fSizeLabel->setObjectName("SizeLabel");
    fSizeLabel->setTextFormat(Qt::PlainText);
    fSizeLabel->setWordWrap(true);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addLayout(fForm);
    layout->addWidget(fSizeLabel);

    fTrialSoon.setSingleShot(true);
    fTrialSoon.setInterval(TrialDelay);
    connect(&fTrialSoon, &QTimer::timeout, this, &TFormatPanel::StartTrial);
    fWork.OnFailure = [this](const QString& reason) { ShowTrial({ 0, nullptr, reason }); };
}

void TFormatPanel::SetFileType(int fileType)
{
    if (std::exchange(fFileType, fileType) != fileType)
        Reload();
}

void TFormatPanel::Reload()
{
    while (fForm->rowCount() > 0)
        fForm->removeRow(0);
    fOptions = FormatOptionsOf(fFileType, fSample.Bitmap.get());
    std::erase_if(fOptions, [&](const TFormatOption& option) { return fSimplified && option.IsAdvanced; });
    for (const TFormatOption& option : fOptions)
        fForm->addRow(option.Kind == TFormatOption::Switch ? QString() : option.Label, MakeControl(option));
    OptionsChanged();
}

QWidget* TFormatPanel::MakeControl(const TFormatOption& option)
{
    const int value = option.Value.Get(*fSample.Params);
    const auto set = [this, set = option.Value.Set](int chosen) {
        set(*fSample.Params, chosen);
        OptionsChanged();
        Q_EMIT OptionChosen();
    };
    if (option.Kind == TFormatOption::Switch) {
        auto* check = new QCheckBox(option.Label);
        check->setObjectName(option.Name);
        check->setChecked(value);
        connect(check, &QCheckBox::toggled, this, set);
        return check;
    }
    if (option.Kind == TFormatOption::Number) {
        auto* box = new QSpinBox;
        box->setObjectName(option.Name);
        box->setRange(option.Least, option.Most);
        box->setValue(value);
        connect(box, &QSpinBox::valueChanged, this, set);
        return WithSlider(box);
    }
    auto* list = new QComboBox;
    list->setObjectName(option.Name);
    for (const auto& [choice, text] : option.Choices)
        list->addItem(text, choice);
    list->setPlaceholderText(tr("As it was loaded"));
    connect(list, &QComboBox::activated, this, [=](int index) { set(list->itemData(index).toInt()); });
    return list;
}

void TFormatPanel::OptionsChanged()
{
    for (int row = 0; row < fForm->rowCount(); ++row) {
        const TFormatOption& option = fOptions[size_t(row)];
        QWidget* const field = fForm->itemAt(row, QFormLayout::FieldRole)->widget();
        if (auto* const list = qobject_cast<QComboBox*>(field); list && !list->hasFocus()) // another may decide with it
            list->setCurrentIndex(list->findData(option.Value.Get(*fSample.Params)));
        if (option.Applies)
            for (const auto role : { QFormLayout::LabelRole, QFormLayout::FieldRole })
                if (QLayoutItem* item = fForm->itemAt(row, role))
                    item->widget()->setEnabled(option.Applies(*fSample.Params));
    }
    if (fLockPreview)
        return Preview();
    ForgetPreview();
    Q_EMIT OutOfDate();
}

void TFormatPanel::SetLockPreview(bool lock)
{
    fLockPreview = lock;
    if (lock)
        Preview();
}

void TFormatPanel::ForgetPreview()
{
    fWork.Abandon();
    fTrialSoon.stop();
    fSizeLabel->clear();
}

void TFormatPanel::Preview()
{
    fWork.Abandon();
    fSizeLabel->setText(tr("File size: ..."));
    fTrialSoon.start();
}

void TFormatPanel::StartTrial()
{
    const TIEFileFormatInfo* format = IEFileFormatInfoOf(fFileType);
    if (fSample.IsOfList && !fSample.CanBe(fFileType))
        return ShowTrial({ 0, nullptr, tr("Several images can't be saved together in this format.") });
    if (fSample.Bitmap->IsEmpty() || (fSample.IsOfList && !(format && format->WriteFunction)))
        return ShowTrial({});
    TSaveSample trial = fSample;
    trial.Params = std::make_shared<TIOParams>();
    trial.Params->Assign(*fSample.Params);
    fWork.Start([trial, type = fFileType](TWorker& worker) { return SaveOnTrial(trial, type, worker.StopFlag()); },
        [this](const TTrialSave& result) { ShowTrial(result); });
}

void TFormatPanel::ShowTrial(const TTrialSave& trial)
{
    fSizeLabel->setText(trial.Bytes > 0 ? SizeText(trial.Bytes) : trial.Error);
    Q_EMIT TrialDone(trial);
}

QString TFormatPanel::SizeText(qint64 bytes) const
{
    const QString size = locale().formattedDataSize(bytes, 1);
    if (fSample.Frames > 1)
        return tr("Size of this page, one of %1: %2").arg(fSample.Frames).arg(size);
    return (fSample.HasLayers ? tr("File size with merged layers: %1") : tr("File size: %1")).arg(size);
}
