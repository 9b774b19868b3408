#include "editor/selection/CustomSelectedAreaForm.h"

#include "controls/commands/Commands.h"
#include "controls/commands/InnerLoop.h"
#include "controls/widgets/DialogButtons.h"
#include "controls/widgets/NumberValidator.h"
#include "imaging/bitmap/Rounding.h"
#include "suite/launch/Help.h"

#include <QBoxLayout>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

namespace {

constexpr QSize Sizes[] = { { 640, 480 }, { 800, 600 }, { 1024, 768 }, { 1152, 864 }, { 1280, 1024 }, { 1600, 1200 },
    { 1680, 1050 }, { 1920, 1080 }, { 1920, 1200 }, { 2048, 1536 } };
constexpr int PrintDpi = 300;
constexpr double CentimetersPerInch = 2.54, Farthest = 1e9;

enum TUnit : uint8_t { Pixels, Inches, Centimeters };

QVBoxLayout* MakeChoice(QButtonGroup& group, const QStringList& items, int chosen)
{
    auto* column = new QVBoxLayout;
    for (int i = 0; i < items.size(); ++i) {
        auto* button = new QRadioButton(items[i]);
        button->setChecked(i == chosen);
        group.addButton(button, i);
        column->addWidget(button);
    }
    return column;
}

} // namespace

TCustomSelectedAreaForm1::TCustomSelectedAreaForm1(QWidget* parent)
    : QDialog(parent)
{
    setObjectName("CustomSelectedAreaForm1");
    setWindowTitle(tr("Choose Selected Area"));
    auto* buttons = MakeDialogButtons(*this);
    fOk = buttons->button(QDialogButtonBox::Ok);
    fOk->setText(tr("Ok"));
    fOutcome = new QLabel;

    auto* layout = new QGridLayout(this);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->addWidget(MakePredefinedSizes(), 0, 0, 2, 1);
    layout->addWidget(MakePositionAndSize(), 0, 1);
    fBasedOnBox = new QGroupBox(tr("Based on"));
    fBasedOnBox->setLayout(MakeChoice(fBasedOn, { tr("Image DPI"), tr("Print DPI"), tr("Screen DPI") }, 1));
    layout->addWidget(fBasedOnBox, 1, 1);
    layout->addWidget(fOutcome, 2, 0, 1, 2);
    layout->addWidget(buttons, 3, 0, 1, 2);
    connect(&fBasedOn, &QButtonGroup::idClicked, this, &TCustomSelectedAreaForm1::ShowArea);
    auto* commands = new TCommands(*this);
    commands->setParent(this);
    AddHelpCommand(*commands);
    fEdits[0]->setFocus();
}

QGroupBox* TCustomSelectedAreaForm1::MakePredefinedSizes()
{
    QStringList items;
    for (const QSize size : Sizes)
        items += tr("%1 x %2 pixels").arg(size.width()).arg(size.height());
    auto* group = new QGroupBox(tr("Predefined Sizes"));
    group->setLayout(MakeChoice(fPredefined, items, -1));
    connect(&fPredefined, &QButtonGroup::idClicked, this, [this] {
        for (QLineEdit* edit : fEdits)
            edit->clear();
        ShowArea();
    });
    return group;
}

QGroupBox* TCustomSelectedAreaForm1::MakePositionAndSize()
{
    const std::pair<const char*, QString> rows[] = { { "XPos", tr("X-Pos :") }, { "YPos", tr("Y-Pos :") },
        { "Width", tr("Width :") }, { "Height", tr("Height :") } };
    auto* form = new QFormLayout;
    for (size_t i = 0; i < fEdits.size(); ++i) {
        QLineEdit* const edit = fEdits[i] = new QLineEdit;
        edit->setObjectName(rows[i].first);
        edit->setValidator(
            new TNumberValidator(i < 2 ? "[0-9]{0,6}" : "[0-9]{0,6}([.,][0-9]{0,2})?", edit)); // "3,5" cm
        edit->setMaximumWidth(edit->fontMetrics().horizontalAdvance("000000000"));
        connect(edit, &QLineEdit::textEdited, this, &TCustomSelectedAreaForm1::ClearPredefined);
        edit->installEventFilter(this);
        form->addRow(rows[i].second, edit);
    }
    auto* group = new QGroupBox(tr("Select Position && Size"));
    auto* layout = new QHBoxLayout(group);
    layout->addLayout(form);
    layout->addLayout(MakeChoice(fUnit, { tr("Pixels"), tr("Inches"), tr("Centimeters") }, Centimeters));
    connect(&fUnit, &QButtonGroup::idClicked, this, &TCustomSelectedAreaForm1::ClearPredefined);
    return group;
}

bool TCustomSelectedAreaForm1::eventFilter(QObject* edit, QEvent* event)
{
    if (event->type() == QEvent::MouseButtonPress && qobject_cast<QLineEdit*>(edit))
        ClearPredefined();
    return QDialog::eventFilter(edit, event);
}

void TCustomSelectedAreaForm1::ClearPredefined()
{
    if (QAbstractButton* chosen = fPredefined.checkedButton()) {
        fPredefined.setExclusive(false);
        chosen->setChecked(false);
        fPredefined.setExclusive(true);
    }
    ShowArea();
}

// The position is always in pixels; width and height count from the image's corner.
std::optional<QRect> TCustomSelectedAreaForm1::Area() const
{
    if (fPredefined.checkedId() >= 0)
        return QRect(QPoint(), Sizes[fPredefined.checkedId()]);
    if (std::ranges::any_of(fEdits, [](const QLineEdit* edit) { return edit->text().isEmpty(); }))
        return {};
    const int dpis[] = { fImageDpi, PrintDpi, IERound(logicalDpiX() * devicePixelRatioF()) };
    const auto pixels = [&](const QLineEdit* edit) {
        const double typed = InPlainDigits(edit->text()).replace(',', '.').toDouble(),
                     inches = fUnit.checkedId() == Inches ? typed : typed / CentimetersPerInch;
        return IERound(fUnit.checkedId() == Pixels ? typed : std::min(dpis[fBasedOn.checkedId()] * inches, Farthest));
    };
    const QPointF first(InPlainDigits(fEdits[0]->text()).toInt(), InPlainDigits(fEdits[1]->text()).toInt());
    return QRectF(first, QPointF(pixels(fEdits[2]), pixels(fEdits[3]))).normalized().toRect();
}

void TCustomSelectedAreaForm1::ShowArea()
{
    const QRect area = Area().value_or(QRect());
    const bool isOutside = !area.isEmpty() && !area.intersects(QRect({}, fImageSize));
    fBasedOnBox->setEnabled(fUnit.checkedId() != Pixels);
    fOk->setEnabled(!area.isEmpty() && !isOutside);
    if (area.isEmpty())
        fOutcome->setText(tr("Choose a size, or fill in all four numbers."));
    else if (isOutside)
        fOutcome->setText(
            tr("This lies outside the image of %1 x %2 pixels.").arg(fImageSize.width()).arg(fImageSize.height()));
    else
        fOutcome->setText(tr("From (%1, %2) to (%3, %4): %5 x %6 pixels")
                              .arg(area.x())
                              .arg(area.y())
                              .arg(area.right() + 1)
                              .arg(area.bottom() + 1)
                              .arg(area.width())
                              .arg(area.height()));
}

std::optional<QRect> TCustomSelectedAreaForm1::Ask(QSize image, int imageDpi)
{
    fImageSize = image;
    fImageDpi = imageDpi > 0 ? imageDpi : logicalDpiX();
    ShowArea();
    return WaitForAnswer(*this) == Accepted ? Area() : std::nullopt;
}
