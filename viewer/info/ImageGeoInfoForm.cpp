#include "viewer/info/ImageGeoInfoForm.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/widgets/NumberValidator.h"
#include "suite/launch/Help.h"
#include "suite/metadata/MetadataEdit.h"
#include "suite/metadata/NumberTexts.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QUrl>

#include <cmath>

namespace {

constexpr qint64 Micro = 1'000'000;

constexpr struct
{
    const char *Name, *Caption, *Letters;
    int Most;
    const char* OutOfRange;
} Coordinates[] = { { "Lat", "Latitude:", "NS", 90, "Degrees Latitude must be in the range of -90. to 90." },
    { "Long", "Longitude:", "EW", 180, "Degrees Longitude must be in the range of -180 to 180." } };

double MicroDegrees(double degrees)
{
    return std::nearbyint(std::abs(degrees) * Micro);
}

// As people type them and maps give them: "52.5", "52,5", "52.5, 13.4", "52,5 13,4". A comma that touches a number on
// both sides is a decimal one, unless there are points. Empty where that isn't clear.
QList<double> DegreesIn(const QString& text)
{
    static const QRegularExpression between("[;\\s]+|,(?=\\s|$)");
    const QString plain = InPlainDigits(text);
    QStringList parts;
    for (const QString& part : plain.split(between, Qt::SkipEmptyParts))
        parts += plain.contains('.') ? part.split(',') : QStringList(part);
    QList<double> degrees;
    for (QString& part : parts) {
        bool isNumber = false;
        degrees += part.replace(',', '.').toDouble(&isNumber);
        if (!isNumber || parts.size() > 2)
            return {};
    }
    return degrees;
}

} // namespace

QStringList CoordinateTexts(double degrees, const char* letters)
{
    const auto whole = qint64(MicroDegrees(degrees));
    const qint64 microMinutes = whole % Micro * 60;
    return { QString(QChar(letters[degrees < 0])), QString::number(whole / Micro),
        QString::number(microMinutes / Micro), GeneralText(double(microMinutes % Micro / 10 * 60) / 100'000) };
}

QString MapAddressOf(QStringList position)
{
    for (QString& text : position)
        text = InPlainDigits(text).replace(',', '.');
    TMetadataEdit cells;
    for (int i = 0; i < position.size(); i++)
        cells[PositionLabels()[i]] = i == 0 ? "2.2.0.0" : position[i]; // a map needs no version
    if (!HasWholePosition(cells) || !ProblemsOf(cells).isEmpty())
        return {};
    const auto coordinate = [&](int first) {
        return TCoordinateTexts { position[first + 1], position[first + 2], position[first + 3], position[first] };
    };
    return MapAddress() + QUrl::toPercentEncoding(PositionText(coordinate(1), coordinate(5), " "), ",");
}

TImageGeoInfoForm::TImageGeoInfoForm(QWidget* parent)
    : QDialog(parent)
{
    setObjectName("ImageGeoInfoForm");
    setWindowTitle(tr("Image Geo Info"));
    AddHelpCommand(*new TCommands(*this));
    auto* buttons = new QDialogButtonBox;
    fOkButton = buttons->addButton(tr("&Ok"), QDialogButtonBox::AcceptRole);
    fOkButton->setObjectName("OkButton");
    fOkButton->setToolTip(tr("Marks Latitude / Longitude in to EXIF GPS Tags"));
    fOkButton->setEnabled(false);
    buttons->addButton(tr("&Cancel"), QDialogButtonBox::RejectRole)->setToolTip(tr("Closes Image Geo Info Window"));
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(buttons, &QDialogButtonBox::accepted, this, [this] {
        if (ConvertPosition())
            accept();
    });

    auto* layout = new QVBoxLayout(this);
    layout->setSpacing(12);
    layout->addLayout(MakeInputs());
    layout->addLayout(MakeResults());
    layout->addWidget(buttons);
    setMinimumWidth(598);
    setMaximumWidth(814);
    setFixedHeight(std::max(204, sizeHint().height()));
    fEdits[0]->setFocus();
}

QLayout* TImageGeoInfoForm::MakeInputs()
{
    auto* grid = new QGridLayout;
    grid->setSpacing(4);
    for (int i = 0; const auto& coordinate : Coordinates) {
        QLineEdit* edit = fEdits[size_t(i)] = new QLineEdit;
        edit->setObjectName(coordinate.Name + QString("Edit"));
        edit->setValidator(new TNumberValidator("[-.,;0-9\\s]*", edit));
        edit->setPlaceholderText(tr("Decimal degrees, then Enter"));
        grid->addWidget(new QLabel(tr(coordinate.Caption)), 0, 2 * i, Qt::AlignBottom);
        grid->addWidget(edit, 1, 2 * i++);
    }
    grid->addWidget(new QLabel("/"), 1, 1);
    return grid;
}

QLayout* TImageGeoInfoForm::MakeResults()
{
    auto* grid = new QGridLayout;
    size_t result = 0;
    for (int row = 0; const auto& coordinate : Coordinates) {
        grid->addWidget(new QLabel(tr(coordinate.Caption)), row, 0);
        for (const auto& [part, column] :
            { std::pair("Ref", 4), { "Degrees", 1 }, { "Minutes", 2 }, { "Seconds", 3 } }) {
            QLabel* label = fResults[result++] = new QLabel(column == 4 ? QString() : tr(part));
            label->setObjectName(coordinate.Name + QString(part));
            grid->addWidget(label, row, column);
        }
        row++;
    }
    return grid;
}

QStringList TImageGeoInfoForm::Pickup(QWidget& window)
{
    static QPointer<TImageGeoInfoForm> one; // for all windows, each of which takes it over
    if (!one)
        one = new TImageGeoInfoForm(&window);
    TImageGeoInfoForm& form = *one;
    if (form.parentWidget() != &window)
        form.setParent(&window, form.windowFlags());
    if (WaitForAnswer(form) != Accepted)
        return {};
    QStringList position = { "2.2.0.0" };
    for (const QLabel* result : form.fResults)
        position += result->text();
    return position;
}

void TImageGeoInfoForm::keyPressEvent(QKeyEvent* event)
{
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
        QDialog::keyPressEvent(event);
    else if (SplitPosition(); !fEdits[0]->text().isEmpty() && !fEdits[1]->text().isEmpty())
        ConvertPosition();
}

// A whole position that stands in one of the fields goes into both.
void TImageGeoInfoForm::SplitPosition()
{
    for (const QLineEdit* edit : fEdits)
        if (const QList<double> both = DegreesIn(edit->text()); both.size() == 2) {
            for (size_t i = 0; i < fEdits.size(); i++)
                fEdits[i]->setText(QLocale().toString(both[qsizetype(i)], 'f', QLocale::FloatingPointShortest));
            return;
        }
}

bool TImageGeoInfoForm::ConvertPosition()
{
    SplitPosition();
    QStringList texts;
    for (size_t i = 0; const auto& coordinate : Coordinates) {
        const QString input = fEdits[i++]->text();
        const QList<double> degrees = DegreesIn(input);
        if (degrees.size() != 1 || MicroDegrees(degrees[0]) > double(coordinate.Most * Micro)) {
            ShowWarning(this, windowTitle(),
                degrees.size() == 1 ? tr(coordinate.OutOfRange) : tr("\"%1\" is not a number.").arg(input));
            return false;
        }
        texts += CoordinateTexts(degrees[0], coordinate.Letters);
    }
    for (QLabel* result : fResults)
        result->setText(texts.takeFirst());
    fOkButton->setEnabled(true);
    return true;
}
