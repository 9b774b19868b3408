#include "editor/main/MainForm.h"

#include "controls/commands/InnerLoop.h"
#include "controls/dialogs/previews/PreviewsDialog.h"
#include "editor/brushes/BrushCommands.h"
#include "editor/brushes/TransparencyPicker.h"
#include "editor/capture/ScreenCapture.h"
#include "editor/clipboard/ClipboardCommands.h"
#include "editor/files/FileCommands.h"
#include "editor/files/HandOver.h"
#include "editor/launch/LaunchCommands.h"
#include "editor/layers/LayerCommands.h"
#include "editor/metadata/MetadataCommands.h"
#include "editor/options/Options.h"
#include "editor/processing/ProcessingCommands.h"
#include "editor/selection/SelectionCommands.h"
#include "editor/view/Guides.h"
#include "editor/view/NavigatorCommand.h"
#include "editor/view/ScreenModes.h"
#include "editor/view/ZoomCommands.h"
#include "editor/windows/WindowCommands.h"
#include "platform/SettingsFolders.h"
#include "suite/settings/FormStorage.h"

#include <QAbstractSpinBox>
#include <QFileInfo>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QScreen>
#include <QTimer>

namespace {

const QString FormSection = QString::fromUtf16(OptionsSection);

} // namespace

TMainForm::TMainForm()
    : fHandOver(new THandOver(fFrame))
{
    setObjectName("MainForm");
    setWindowTitle("Torvane Editor");
    resize(1100, 760);
    InstallPreviewsDialog();
    AddDialogs();
    AddTools();
    MakeMenus();
    fFrame.Commands().Update();
    connect(this, &TProgramForm::MustWait, this, [this] { fFrame.CancelOpening(); });
}

void TMainForm::AddTools()
{
    AddFileCommands(fFrame);
    AddMetadataCommands(fFrame);
    AddUndoCommands(fFrame);
    AddProcessingCommands(fFrame);
    AddMouseTools();

    AddWindowCommands(fFrame);
    AddLaunchCommands(fFrame);
}

// The frame owns them.
void TMainForm::AddMouseTools()
{
    new TSelectionCommands(fFrame);
    new TClipboardCommands(fFrame);
    new TEditorZoomCommands(fFrame);
    new TNavigatorCommand(fFrame);
    new TGuides(fFrame);
    new TScreenModes(fFrame);
    AddBrushCommands(fFrame, *new TLayerCommands(fFrame));
    AddTransparencyPicker(fFrame);
}

void TMainForm::Start(const QStringList& arguments)
{
    if (!QFileInfo::exists(SettingsFile("Editor.ini")))
        Options().WriteToAppStorage();
    RestoreForm(*this, EditorIni(), FormSection);
    if (Options().General.LaunchAsMaximized) {
        setGeometry(screen()->availableGeometry()); // the first documents are placed before the desktop has answered
        showMaximized();
    } else {
        showNormal();
    }
    fHandOver->Open(arguments);
}

void TMainForm::OpenAgain(const QStringList& arguments)
{
    constexpr int RetryTime = 200; // milliseconds
    if (TScreenCapture::IsRunning()) {
        TInnerLoop::EndInnermost(); // whoever starts the program again misses its windows, which are hidden
        return QTimer::singleShot(RetryTime, this, [=, this] { OpenAgain(arguments); });
    }
    TProgramForm::OpenAgain(arguments);
    fHandOver->Open(arguments);
}

void TMainForm::SaveSettings()
{
    fFrame.CancelOpening(); // the program is to end, and may still be opening files
    Options().WriteToAppStorage();
    SaveForm(*this, EditorIni(), FormSection);
    Q_EMIT fFrame.SavingSettings();
}

bool TMainForm::FormCloseQuery()
{
    fFrame.CancelOpening();
    return TProgramForm::FormCloseQuery() && AskToSaveAll(fFrame);
}

bool TMainForm::HasUnsavedWork() const
{
    return TProgramForm::HasUnsavedWork() || std::ranges::any_of(fFrame.MDIChildren(), &TMDIChild::HasUnsavedWork);
}

// A number that was typed into a panel ends with Return. The next keys, as for Undo, are the picture's again.
void TMainForm::keyPressEvent(QKeyEvent* event)
{
    const bool ends = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (ends && fFrame.HasDocument() && qobject_cast<QAbstractSpinBox*>(focusWidget()))
        fFrame.View().setFocus();
    else
        TProgramForm::keyPressEvent(event);
}
