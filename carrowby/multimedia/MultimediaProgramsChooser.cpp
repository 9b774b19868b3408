#include "carrowby/multimedia/MultimediaProgramsChooser.h"

#include "suite/application/OwnedWindow.h"
#include "suite/options/OptionsWindow.h"

#include <QAction>
#include <QLineEdit>
#include <QPushButton>

TMultimediaProgramsChooserForm::TMultimediaProgramsChooserForm(QWidget* parent)
    : TProgramsChooserForm(parent, "CarrowbyProgramConfigs.ini", QStringList("File Type") + MultimediaExtensions)
{
    setObjectName("MultimediaProgramsChooserForm");
    setWindowTitle(tr("Multimedia Programs Chooser"));
    QPushButton* toAll = MakeButton("ChangetoAllButton", tr("Change to All"), [this] { ChangetoAllButtonClick(); });
    toAll->setToolTip(tr("Apply Program Path and Parameters to All Lines"));
    AddButton(toAll);
    // Once every line has a program, this is the only way to an empty path, and so back to the desktop's programs.
    QAction* clear = fProgramPathEdit->addAction(QIcon::fromTheme("edit-clear"), QLineEdit::TrailingPosition);
    connect(clear, &QAction::triggered, fProgramPathEdit, &QLineEdit::clear);
    resize(width(), 520);
}

void TMultimediaProgramsChooserForm::ChangetoAllButtonClick()
{
    for (int row = 1; row <= MultimediaExtensions.size(); ++row)
        TakeProgram(row);
    ShowGrid();
}

TMultimediaProgramsChooserForm& GetMultimediaProgramsChooserForm(QWidget& window)
{
    return OwnedWindow<TMultimediaProgramsChooserForm>(window);
}
