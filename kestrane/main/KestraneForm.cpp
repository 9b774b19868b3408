#include "kestrane/main/KestraneForm.h"

#include "kestrane/options/Options.h"
#include "kestrane/profiles/ProfilePage.h"
#include "suite/about/AboutBox.h"
#include "suite/settings/FormStorage.h"

#include <QBoxLayout>
#include <QMenuBar>
#include <QScreen>
#include <QTabWidget>

TKestraneForm::TKestraneForm()
{
    setObjectName("KestraneForm");
    setWindowTitle("Torvane Kestrane");
    setWindowFlags(Qt::Window | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowSystemMenuHint
        | Qt::WindowMinimizeButtonHint | Qt::WindowCloseButtonHint);
    auto* tabs = new QTabWidget;
    tabs->setObjectName("PageControl1");
    tabs->setUsesScrollButtons(false);
    for (const TProfiledProgram& program : ProfiledPrograms) {
        auto* sheet = new QWidget;
        sheet->setObjectName(QStringLiteral("TabSheet%1").arg(tabs->count() + 1));
        (new QVBoxLayout(sheet))->addWidget(new TProfilePage(program));
        tabs->addTab(sheet, program.Caption);
    }
    setCentralWidget(new QWidget);
    (new QVBoxLayout(centralWidget()))->addWidget(tabs);
    MakeMenus();
    layout()->setSizeConstraint(QLayout::SetFixedSize);
}

void TKestraneForm::MakeMenus()
{
    fCommands.Add({
        { "Exit1", tr("E&xit"), "application-exit", { Qt::ALT | Qt::Key_F4 }, [this] { close(); } },
        { "Options1", tr("Options"), "configure", {}, [this] { ShowOptions(*this); } },
    });
    fCommands.AddMenu({ "File1", tr("&File"), "", { "Exit1" } });
    fCommands.AddMenu({ "Tools1", tr("&Tools"), "", { "Options1" } });
    AddHelpMenu(fCommands);
    fCommands.Fill(*menuBar(), { "File1", "Tools1", "Help1" });
}

void TKestraneForm::Start(const QStringList&)
{
    if (!RestoreForm(*this, KestraneIni(), QString::fromUtf16(OptionsSection)))
        move(screen()->availableGeometry().center() - QRect({}, sizeHint()).center());
    show();
}

void TKestraneForm::SaveSettings()
{
    SaveForm(*this, KestraneIni(), QString::fromUtf16(OptionsSection));
}
