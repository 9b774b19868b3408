// Controls that each show one value of the print settings, and write it back as soon as it changes.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <QComboBox>

class QDoubleSpinBox;
class QGroupBox;

class TPrintControls
{
public:
    explicit TPrintControls(std::function<void()> changed);

    // The values must outlive the controls.
    QWidget* Check(const char* name, const QString& text, bool& value);
    QWidget* Count(const char* name, int& value, int largest);
    QWidget* Number(const char* name, double& value, double least, double largest, const QString& suffix = {});
    QWidget* Text(const char* name, QString& value);
    QWidget* Color(const char* name, const QString& title, TColor& value);
    QComboBox* Choice(const char* name, const QStringList& texts, int index, std::function<void(int)> choose);
    template <typename Ordinal> QComboBox* Choice(const char* name, const QStringList& texts, Ordinal& value)
    {
        return Choice(name, texts, int(value), [&value](int index) { value = Ordinal(index); });
    }

    // Kept in inches, and shown in the unit of the dialogs.
    QWidget* Length(const char* name, double& inches, double largest);
    QComboBox* Unit(); // nullptr: the user has no choice
    void ShowLengths();

private:
    struct TLength
    {
        QDoubleSpinBox* Box;
        const double* Inches;
        double Largest;
    };

    template <typename Control, typename Signal, typename Store>
    Control* Bind(Control* control, const char* name, Signal signal, Store store);
    static void ShowLength(const TLength& length);

    std::function<void()> fChanged;
    std::vector<TLength> fLengths;
};

struct TControlRow
{
    QString Label; // none: the control takes the whole row
    QWidget* Control; // none: no row
};

QGroupBox* GroupOf(const QString& title, std::initializer_list<TControlRow> rows);
QLayout* ColumnOf(std::initializer_list<QWidget*> groups);
