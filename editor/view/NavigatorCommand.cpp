#include "editor/view/NavigatorCommand.h"

#include "controls/imageview/Navigator.h"

#include <QBoxLayout>
#include <QMainWindow>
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

TNavigatorCommand::TNavigatorCommand(TEditorFrame& frame)
    : QObject(&frame)
    , fFrame(frame)
{
    const auto enabled = [this, &tools = TToolSwitch::Of(frame)] {
        const TZidarUdView* const view = fFrame.ActiveView();
        return IsShown() || (view && view->LayersCount() < 2 && tools.Chosen().AllowsNavigator);
    };
    frame.Commands().Add({ "Navigator1", tr("Navigator"), "", { Qt::CTRL | Qt::SHIFT | Qt::Key_T },
        [this] { Navigator1Click(); }, enabled, [this] { return IsShown(); } });
    connect(&frame, &TEditorFrame::DocumentActivated, this, &TNavigatorCommand::AttachNavigator);
}

void TNavigatorCommand::Navigator1Click()
{
    constexpr QPoint Margin(-24, 64);
    if (!fWindow) {
        fWindow = new Tfnav(fFrame.Window());
        const QWidget& windows = fFrame.Area();
        fWindow->move(windows.mapToGlobal(QPoint(windows.width() - fWindow->sizeHint().width(), 0) + Margin));
        connect(fWindow, &QDialog::finished, &fFrame.Commands(), &TCommands::UpdateSoon);
    }
    fWindow->setVisible(!IsShown());
    AttachNavigator();
}

void TNavigatorCommand::AttachNavigator()
{
    if (!fWindow)
        return;
    fWindow->Navigator.SetView(IsShown() ? fFrame.ActiveView() : nullptr);
    if (!fFrame.ActiveView())
        fWindow->hide();
}
