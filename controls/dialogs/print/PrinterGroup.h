// The printer, its paper and what else can be set there, for all documents of the program.
#pragma once

#include "controls/dialogs/print/PrintControls.h"
#include "imaging/io/printing/Printer.h"

#include <QCoreApplication>
#include <QGroupBox>

#include <optional>

class QFormLayout;

struct TPrinters
{
    QStringList Queues;
    TIEPrinterAbilities Abilities; // of the current one
};

// The usual printer takes the place of one that has gone, and its paper that of one that it lacks. Nothing: there is no
// printing here, which the user was told, or the user waits no longer.
std::optional<TPrinters> FindPrinters(QWidget* window, bool replacesGone = true);

class TPrinterGroup : public QGroupBox
{
    Q_DECLARE_TR_FUNCTIONS(TPrinterGroup)

public:
    TPrinterGroup(TPrinters printers, const std::function<void()>& changed);

    void AddRow(const QString& label, QWidget* control);

private:
    int IndexOfQueue() const;
    void ChooseQueue(int index);
    void ShowAbilities();

    TPrinters fPrinters;
    TPrintControls fControls;
    QFormLayout* fForm;
    QComboBox *fQueueBox, *fPaperBox, *fOrientationBox;
    std::vector<QWidget*> fSettings;
};
