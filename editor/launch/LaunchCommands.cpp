#include "editor/launch/LaunchCommands.h"

#include "controls/commands/Messages.h"
#include "controls/commands/Translate.h"
#include "controls/dialogs/acquire/AcquireDialogs.h"
#include "controls/dialogs/print/PrintDialogs.h"
#include "editor/document/Frame.h"
#include "editor/document/Pages.h"
#include "editor/options/Options.h"
#include "imaging/io/printing/Printer.h"
#include "suite/about/AboutBox.h"
#include "suite/application/SuiteApplication.h"
#include "suite/launch/Launchers.h"

#include <QFileInfo>
#include <QMainWindow>
#include <QMenu>
#include <QSystemTrayIcon>

namespace {

void Search1Click(const TEditorFrame& frame)
{
    if (const TMDIChild* document = frame.ActiveMDIChild(); document && !document->FileName().isEmpty())
        StartSearch(QFileInfo(document->FileName()).path());
    else
        StartProgram("Search");
}

void Options1Click(const TEditorFrame& frame)
{
    ShowOptions(frame.Window(), frame.HasDocument());
    if (frame.HasDocument())
        frame.Document().ApplyOptions();
}

void Print1Click(TEditorFrame& frame)
{
    TMDIChild& document = frame.Document();
    const TIEPrintDialogOptions options = { .Caption = tr("Print"), .TaskName = document.ShortName() };
    IEDialogsMeasureUnit() = ieduSelectableDefCm;
    document.EndEditing();
    const auto print = [&](auto& hub) {
        if (DoPrintPreviewDialog(&frame.Window(), hub, options) && IEPrinter().Queue.isEmpty())
            frame.CheckFiles({ IEPrinter().OutputFile });
    };
    try {
        if (!document.Pages())
            print(document.IO());
        else if (document.Pages()->SettleEdits())
            print(document.PageStrip()->MIO());
    } catch (const std::exception& error) {
        ShowWarning(&frame.Window(), tr("Print"), tr("Sorry, failed to print"), QString::fromUtf8(error.what()));
    }
}

bool IsWhite(const TIEBitmap& page)
{
    constexpr TRGB White { 255, 255, 255 };
    return !page.IsEmpty() && page.IsBlank() && page.GetPixels(0, 0) == White;
}

// Into a hub of its own, so that nothing changes until a picture has arrived. It takes the place of an empty page, or
// of a new, untouched picture; else it gets a window of its own.
void Acquire1Click(TEditorFrame& frame)
{
    TMDIChild& document = frame.Document();
    document.EndEditing();
    TZidarUdIO scanned;
    if (!Acquire(&frame.Window(), scanned))
        return;
    const bool hasPlace = document.Pages() ? IsWhite(frame.View().BackgroundBitmap()) && !document.HasEditedPage()
                                           : document.FileName().isEmpty() && !document.HasUnsavedWork();
    if (!hasPlace) {
        TMDIChild& own = frame.NewDocument(std::move(*scanned.IEBitmap()));
        own.IO().AssignParams(scanned);
        return own.NoteUnsavedWork();
    }
    frame.Edit({}, [&](TZidarUdProc& proc) {
        proc.SaveUndo(tr("Acquire"), ieuImage, true, 0);
        if (!document.Pages())
            document.BecomeNew(document.Name());
        proc.IEBitmap().SwitchTo(*scanned.IEBitmap());
        proc.IEBitmap().TakeMeaningOf(*scanned.IEBitmap());
        if (document.Pages()) // which keep the records of their old pictures
            proc.IEBitmap().Change.Replaced();
        document.IO().AssignParams(scanned);
        frame.View().IOBitmapChanged();
    });
}

void ShowTrayIcon(TEditorFrame& frame, bool shown)
{
    delete frame.findChild<QSystemTrayIcon*>("TrayIcon1");
    if (!shown)
        return;
    auto* icon = new QSystemTrayIcon(QApplication::windowIcon(), &frame);
    icon->setObjectName("TrayIcon1");
    icon->setToolTip(QApplication::applicationDisplayName());
    icon->setContextMenu(&frame.Commands().Menu("CapturePopupMenu"));
    QObject::connect(icon, &QSystemTrayIcon::activated, &frame, [&frame, icon](int how) {
        if (how != QSystemTrayIcon::Trigger && how != QSystemTrayIcon::DoubleClick)
            return;
        TSuiteApplication::BringToFront(frame.Window());
        if (how == QSystemTrayIcon::Trigger && icon->contextMenu())
            icon->contextMenu()->popup(QCursor::pos());
    });
    icon->show();
}

} // namespace

void AddLaunchCommands(TEditorFrame& frame)
{
    QMainWindow& window = frame.Window();
    const TCondition& on = frame.HasDocument;
    AddHelpMenu(frame.Commands());
    frame.Commands().Add({
        { "Search1", tr("Search"), "edit-find", {}, [&frame] { Search1Click(frame); } },
        { "Kestrane1", tr("Kestrane"), "user-identity", {}, [&window] { StartKestrane(window); } },
        { "Options1", tr("Options"), "configure", {}, [&frame] { Options1Click(frame); } },
        { "Print1", tr("&Print"), "document-print", { Qt::CTRL | Qt::Key_P }, [&frame] { Print1Click(frame); }, on, {},
            {}, tr("Prints the active image") },
        { "Printersetup1", tr("Printer Setup"), "", {}, [&window] { DoPrinterSetupDialog(&window); } },
        { "Selectscanner1", tr("Select Scanner"), "", {},
            [&frame] {
                TIEAcquireParams chosen; // the next scan begins with it
                SelectAcquireSource(&frame.Window(), chosen);
            },
            on },
        { "Acquire1", tr("Acquire"), "scanner", {}, [&frame] { Acquire1Click(frame); }, on },
    });
    TCheckOption& tray = Options().General.ShowTrayIcon;
    tray.Watch(&frame, [&frame, &tray] { ShowTrayIcon(frame, tray); });
}
