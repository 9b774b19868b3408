// The least frame that the tools can work in.
#pragma once

#include "controls/imageview/ImageView.h"
#include "editor/clipboard/ClipboardCommands.h"
#include "editor/selection/SelectionCommands.h"
#include "editor/view/Guides.h"
#include "editor/view/NavigatorCommand.h"
#include "editor/view/ScreenModes.h"
#include "editor/view/ZoomCommands.h"
#include "imaging/processing/engine/Proc.h"

#include <QMainWindow>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QToolBar>

struct TTestFrame : TWorkspace
{
    TTestFrame()
    {
        Window.setCentralWidget(Area);
        Window.addToolBar(Qt::LeftToolBarArea, Bar);
        Window.resize(800, 600);
        Window.show();
        connect(Area, &QMdiArea::subWindowActivated, this, &TWorkspace::ActiveChange);
    }
    ~TTestFrame() override { Area->disconnect(this); }

    TCommands& Commands() override { return AllCommands; }
    QMdiArea& Windows() override { return *Area; }
    TZidarUdView* ActiveView() const override
    {
        return Area->currentSubWindow() ? static_cast<TZidarUdView*>(Area->currentSubWindow()->widget()) : nullptr;
    }
    void Edit(const QString& caption, const TEdit& edit) override
    {
        const int before = View().Proc().UndoCount();
        edit(View());
        if (View().Proc().UndoCount() > before && !caption.isEmpty())
            View().Proc().SetUndoCaption(0, caption);
    }
    void NewDocument(TIEBitmap image) override
    {
        auto* view = new TZidarUdView;
        view->SetBackground(clWhite);
        view->IEBitmap().AssignEx(image);
        view->Update();
        view->Proc().UndoLimit = 10;
        Q_EMIT DocumentCreated(view);
        QMdiSubWindow* window = Area->addSubWindow(view);
        window->resize(300, 240);
        window->show();
        Area->setActiveSubWindow(window);
    }
    void RenameAsNew() override { ++Renamed; }
    void UpdateCaption(bool) override { }

    QMainWindow Window;
    QMdiArea* Area = new QMdiArea;
    QToolBar* Bar = MakeToolBar("LeftToolBar1");
    QWidget* Panel = new QWidget(&Window);
    TCommands AllCommands { Window };
    TToolSwitch Tools { *this };
    TSelectionCommands Selection { *this, Tools };
    TClipboardCommands Clipboard { *this };
    TEditorZoomCommands Zoom { *this, Tools, [this] { return SelectionZoom; } };
    TGuides Guides { *this };
    TScreenModes Modes { *this, Tools, { Bar }, *Panel };
    TNavigatorCommand Navigator { *this, Tools };
    bool SelectionZoom = false;
    int Renamed = 0;
};
