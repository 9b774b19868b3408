// A window of options: pages of titled groups. Its controls show their options and change them at once.
//
//     AddPage(tr("Grid"), "view-grid");
//     AddGroup(tr("Lines")).Add(grid.ShowGrid, grid.Spacing);
#pragma once

#include "suite/options/CommonOptions.h"

#include <QDialog>
#include <QGroupBox>

class QAbstractButton;
class QBoxLayout;
class QComboBox;
class QDialogButtonBox;
class QFormLayout;
class QLineEdit;
class QListWidget;
class QSlider;
class QSpinBox;
class QStackedWidget;
class TColorButton;

// The control of an option, for forms that place it themselves. It bears the option's name and hint.
QAbstractButton* MakeControl(TCheckOption& option);
QAbstractButton* MakeControl(TRadioOption& option);
QSpinBox* MakeControl(TNumberOption& option);
QWidget* MakeControl(TSliderOption& option); // the slider and its number
QComboBox* MakeControl(TListOption& option);
QLineEdit* MakeControl(TTextOption& option); // its text counts on Enter and when it loses the focus
TColorButton* MakeControl(TColorOption& option);

// Choosing another style asks whether to close the program.
QComboBox* MakeControl(TStyleOption& option, const std::function<void()>& closeProgram);

// The page with a bar beside it where the window is too low for it.
QWidget* MakeScrollable(QWidget* page);

QPushButton* MakeButton(const char* name, const QString& caption, const std::function<void()>& run);

class TOptionBox : public QGroupBox
{
public:
    explicit TOptionBox(const QString& title);

    // One line for each, with its caption.
    template <typename... TOptions> TOptionBox& Add(TOptions&... options)
    {
        (AddOption(options, MakeControl(options)), ...);
        return *this;
    }
    // Side by side in one line. The label may be empty.
    QWidget& AddLine(const QString& label, const std::vector<QWidget*>& controls);

private:
    void AddOption(const TOptionBase& option, QWidget* control);

    QFormLayout* fLines;
};

class TOptionsWindow : public QDialog
{
    Q_OBJECT
public:
    explicit TOptionsWindow(QWidget* parent); // with the button "Close"

    QWidget& AddPage(const QString& title, const char* icon); // a single page shows no list of pages
    void AddColumn(); // the next groups stand beside those before
    TOptionBox& AddGroup(const QString& title);
    // Choosing another style asks whether to close the program; then this window closes, and the one it belongs to.
    TOptionBox& AddStyleGroup(TStyleOption& style);
    QDialogButtonBox& Buttons() { return *fButtons; }

protected:
    void showEvent(QShowEvent* event) override;

private:
    QListWidget* fTabs;
    QStackedWidget* fPages;
    QDialogButtonBox* fButtons;
    QBoxLayout* fColumns = nullptr; // of the page being made
    QBoxLayout* fColumn = nullptr;
};
