// Commands, menus and bars of the full view.
#include "viewer/fullview/BigPicture.h"

#include <QActionGroup>
#include <QLabel>
#include <QMenu>
#include <QSlider>
#include <QStatusBar>
#include <QToolBar>
#include <QToolButton>

// Commands belong to the window, so that their keys work while bars and menus are hidden.
QAction* TBigPicture::AddCommand(
    const QString& text, const char* icon, const QList<QKeySequence>& keys, void (TBigPicture::*run)())
{
    auto* command = new QAction(QIcon::fromTheme(icon), text, this);
    command->setShortcuts(keys);
    connect(command, &QAction::triggered, this, run);
    addAction(command);
    return command;
}

void TBigPicture::MakeCommands()
{
    using P = TBigPicture;
    fBackToMain = AddCommand(
        tr("Close"), "window-close", { Qt::Key_Escape, Qt::Key_Return, Qt::Key_Enter }, &P::BackToMainExecute);
    fBackToMain->setToolTip(tr("Esc to Close Window"));

    fPreviousImage = AddCommand(tr("Previous Image"), "go-previous",
        { Qt::Key_Up, Qt::Key_Backspace, Qt::Key_Back, Qt::Key_PageUp }, &P::PreviousImageExecute);
    fPreviousImage->setToolTip(tr("Display Previous Image"));
    fNextImage = AddCommand(tr("Next Image"), "go-next",
        { Qt::Key_Down, Qt::Key_Space, Qt::Key_Forward, Qt::Key_PageDown }, &P::NextImageExecute);
    fNextImage->setToolTip(tr("Display Next Image"));

    fRotateCW = AddCommand(tr("Rotate CW"), "object-rotate-right", { Qt::CTRL | Qt::Key_Period }, &P::RotateCW1Click);
    fRotateCCW = AddCommand(tr("Rotate CCW"), "object-rotate-left", { Qt::CTRL | Qt::Key_Comma }, &P::RotateCCW1Click);
    fRotatebyEXIFOrientation = AddCommand(
        tr("Rotate by EXIF Orientation"), "", { Qt::CTRL | Qt::SHIFT | Qt::Key_N }, &P::RotatebyEXIFOrientation1Click);

    fFit = AddCommand(tr("Fit"), "zoom-fit-best", {}, &P::ApplyWindowMode);
    fShrinkToFit = AddCommand(tr("&Shrink To Fit"), "zoom-fit-best", { Qt::CTRL | Qt::Key_S }, &P::ShrinkToFit2Click);
    fOriginalSizeMode =
        AddCommand(tr("&Original Size"), "zoom-original", { Qt::CTRL | Qt::Key_O }, &P::OriginalSize2Click);
    auto* modes = new QActionGroup(this);
    for (QAction* mode : { fShrinkToFit, fOriginalSizeMode }) {
        mode->setCheckable(true);
        modes->addAction(mode);
    }
    fFullScreen = AddCommand(tr("Full Screen View"), "view-fullscreen", {}, &P::FullScreenView1Click);
    fUnhide = AddCommand(tr("&Normal View"), "view-restore", {}, &P::Unhide1Click);
}

void TBigPicture::MakePopupMenu()
{
    fPopupMenu = new QMenu(this);
    QMenu* display = fPopupMenu->addMenu(tr("Display"));
    display->addActions({ fPreviousImage, fNextImage });
    QMenu* rotate = fPopupMenu->addMenu(tr("Rotate"));
    rotate->addActions({ fRotateCW, fRotateCCW, fRotatebyEXIFOrientation });
    fPopupMenu->addMenu(fZoomMenu);
    fPopupMenu->addMenu(fModeMenu);
    fPopupMenu->addMenu(fGotoMenu);
    fPopupMenu->addSeparator();
    fPopupMenu->addAction(fBackToMain);
    fImage1->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(fImage1, &QWidget::customContextMenuRequested, this,
        [this](QPoint point) { fPopupMenu->popup(fImage1->mapToGlobal(point)); });
}

void TBigPicture::MakeToolBar()
{
    fZoomMenu = new QMenu(tr("Zoom"), this);
    fZoomMenu->addAction(fFit);
    fZoomMenu->addSeparator();
    fZoom->AddTo(*fZoomMenu);
    fModeMenu = new QMenu(tr("Change Mode"), this);
    fModeMenu->addActions({ fShrinkToFit, fOriginalSizeMode, fUnhide, fFullScreen });
    fGotoMenu = new QMenu(tr("Go To"), this);
    const std::pair<QString, Qt::Key> monitors[] = { { tr("1st Monitor"), Qt::Key_1 },
        { tr("2nd Monitor"), Qt::Key_2 } };
    for (int i = 0; i < 2; ++i) {
        QAction* item = fGotoMenu->addAction(monitors[i].first, this, [this, i] { GoToMonitor(i); });
        item->setShortcut(Qt::CTRL | monitors[i].second);
        addAction(item);
    }

    fToolBar = addToolBar(tr("Tools"));
    fToolBar->setMovable(false);
    fToolBar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    fToolBar->addActions({ fBackToMain, fPreviousImage, fNextImage, fRotateCW, fRotateCCW });
    fGaugeBar2->setMinimumWidth(120);
    fGaugeBar2->setMaximumWidth(240);
    fGaugeBar2->setFocusPolicy(Qt::NoFocus);
    fToolBar->addWidget(fGaugeBar2);

    const auto addMenuButton = [this](QAction* menu, const char* icon, const QString& hint) {
        menu->setIcon(QIcon::fromTheme(icon));
        menu->setToolTip(hint);
        fToolBar->addAction(menu);
        auto* button = qobject_cast<QToolButton*>(fToolBar->widgetForAction(menu));
        button->setPopupMode(QToolButton::InstantPopup);
    };
    fChangeWindowMode = new QAction(this); // its text is the present mode
    auto* modes = new QMenu(this);
    modes->addActions(fModeMenu->actions());
    fChangeWindowMode->setMenu(modes);
    addMenuButton(fChangeWindowMode, "zoom-fit-best", tr("Change Window Mode"));
    addMenuButton(fGotoMenu->menuAction(), "video-display", tr("Switch Between Two Monitors"));
}

void TBigPicture::MakeStatusBar()
{
    const auto addPanel = [this](const QString& text, int width, int stretch) {
        auto* panel = new QLabel(text);
        panel->setMinimumWidth(width);
        statusBar()->addWidget(panel, stretch);
        return panel;
    };
    fPosition = addPanel(tr("Position:"), 120, 0);
    fZoomText = addPanel(tr("Zoom: 100%"), 100, 0);
    fFileText = addPanel({}, 300, 1);
    connect(fZoom, &TZoomCommands::ZoomChanged, fZoomText,
        [this](int percent) { fZoomText->setText(tr("Zoom: %1 %").arg(percent)); });
}

void TBigPicture::ImageMenuEnabled()
{
    const bool enabled = !fImage1->IsEmpty();
    for (QAction* command :
        { fRotateCW, fRotateCCW, fRotatebyEXIFOrientation, fFit, fShrinkToFit, fOriginalSizeMode, fFullScreen })
        command->setEnabled(enabled);
    for (QWidget* control : std::initializer_list<QWidget*> { fZoomMenu, fGaugeBar2 })
        control->setEnabled(enabled);
    fChangeWindowMode->setEnabled(enabled);
}
