// The print form: the page as it will be printed, beside all that decides it.
#pragma once

#include "controls/dialogs/print/PrinterGroup.h"
#include "imaging/io/printing/PrintSettings.h"

#include <QDialog>

class QLabel;
class QSpinBox;
class TPagePreview;

struct TPrintChoice : TIOPrintPreviewParams
{
    bool AsSheets = false;
};

// What the form prints.
class TPrintSubject
{
public:
    virtual ~TPrintSubject() = default;

    virtual int PageCount(const TPrintChoice&) const { return 1; }
    virtual QImage Preview(const TPrintChoice& choice, int pageNo, QSize largest) = 0;
    virtual bool Print(QWidget* window, const TPrintChoice& choice) = 0; // false: stopped, or failed with a message

    bool HasFrames = false;
    bool HasSelection = false;
};

class TPrintForm : public QDialog
{
    Q_DECLARE_TR_FUNCTIONS(TPrintForm)

public:
    TPrintForm(QWidget* window, const TPrinters& printers, TPrintSubject& subject, TPrintChoice& choice);

private:
    QWidget* MakePrinterGroup(const TPrinters& printers);
    QWidget* MakeMarginsGroup();
    QWidget* MakeHeadingGroup();
    QWidget* MakeFramesGroup();
    QWidget* MakeImageGroup();
    QWidget* MakeSheetGroup();
    QLayout* MakeBottomBar();
    void PrinterChanged();
    bool AskOutputFile();
    void ShowChoice();
    void PrintButtonClick();

    TPrintSubject& fSubject;
    TPrintChoice& fChoice;
    std::array<double, 4> fMargins; // left, top, right, bottom
    bool fWantsNoMargins = false;
    TPrintControls fControls { [this] { ShowChoice(); } };

    TPagePreview* fPreview;
    QWidget *fCopiesBox = nullptr, *fPagesEdit = nullptr;
    QWidget *fImageGroup = nullptr, *fSheetGroup = nullptr, *fWidthBox = nullptr, *fHeightBox = nullptr;
    QSpinBox* fPageBox = nullptr;
    QLabel* fPageCountLabel = nullptr;
    QPushButton* fPrintButton = nullptr;
};
