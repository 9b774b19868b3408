#include "editor/view/NavigatorCommand.h"

#include "controls/imageview/Navigator.h"

#include <QBoxLayout>
#include <QMdiArea>

Tfnav::Tfnav(QWidget& frame)
    : QDialog(&frame, Qt::Tool | Qt::WindowDoesNotAcceptFocus) // the keys stay with the document
    , Navigator(*new TIENavigator)
{
    setObjectName("fnav");
    setWindowTitle(tr("Nav"));
    setAttribute(Qt::WA_ShowWithoutActivating);
    Navigator.SetSelectionColors(IEMakeColor(255, 0, 0), IEMakeColor(255, 255, 0));
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(&Navigator);
}

TNavigatorCommand::TNavigatorCommand(TWorkspace& workspace, const TToolSwitch& tools)
    : fWorkspace(workspace)
{
    const auto enabled = [this, &tools] {
        const TZidarUdView* const view = fWorkspace.ActiveView();
        return IsShown() || (view && view->LayersCount() < 2 && tools.Chosen().AllowsNavigator);
    };
    workspace.Commands().Add({ "Navigator1", tr("Navigator"), "", { Qt::CTRL | Qt::SHIFT | Qt::Key_T },
        [this] { Navigator1Click(); }, enabled, [this] { return IsShown(); } });
    connect(&workspace, &TWorkspace::ActiveChange, this, &TNavigatorCommand::AttachNavigator);
}

void TNavigatorCommand::Navigator1Click()
{
    constexpr QPoint Margin(-24, 64);
    if (!fWindow) {
        fWindow = new Tfnav(fWorkspace.Frame());
        const QWidget& windows = fWorkspace.Windows();
        fWindow->move(windows.mapToGlobal(QPoint(windows.width() - fWindow->sizeHint().width(), 0) + Margin));
        connect(fWindow, &QDialog::finished, &fWorkspace.Commands(), &TCommands::UpdateSoon);
    }
    fWindow->setVisible(!IsShown());
    AttachNavigator();
}

void TNavigatorCommand::AttachNavigator()
{
    if (!fWindow)
        return;
    fWindow->Navigator.SetView(IsShown() ? fWorkspace.ActiveView() : nullptr);
    if (!fWorkspace.ActiveView())
        fWindow->hide();
}
