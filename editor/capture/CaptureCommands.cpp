#include "editor/capture/CaptureCommands.h"

#include "controls/commands/InnerLoop.h"
#include "editor/capture/ScreenCapture.h"
#include "editor/document/Frame.h"
#include "editor/options/Options.h"
#include "editor/view/Guides.h"
#include "imaging/io/registry/FileFormats.h"

#include <QAction>
#include <QInputDialog>
#include <QMainWindow>
#include <QMdiArea>
#include <QMenu>
#include <QScopeGuard>
#include <QScopedValueRollback>

namespace {

class TCaptureCommands : public QObject
{
public:
    explicit TCaptureCommands(TEditorFrame& frame)
        : QObject(&frame)
        , fFrame(frame)
        , fCommands(frame.Commands())
    {
        AddCaptures();
        AddIconSizes();
        AddOptions();
        fCommands.AddMenu({ "Capture1", tr("&Capture"), "",
            { "CaptureDesktop1", "CaptureSpeedCaptureDesktop1", "CaptureWholeScreenDualMonitors1", "CaptureWindow1",
                "CaptureArea1", "CaptureIcon1", "", "Options2" } });
        fCommands.AddMenu({ "CapturePopupMenu", tr("Capture Mode"), "camera-photo",
            { "CaptureDesktop2", "CaptureWindow2", "CaptureArea2", "CaptureIcon2" } });
    }

private:
    using TMethod = std::function<TScreenCapture::TResult(TScreenCapture&)>;

    void Add(const QByteArray& name, const QString& text, const QString& hint, const TMethod& method,
        bool needsWindows = false)
    {
        const bool isPossible = !needsWindows || !IsUnderWayland();
        fCommands.Add({ name, text, "", {}, [this, method] { Capture(method); },
            [this, isPossible] { return isPossible && !fIsBusy && fFrame.IsIdle() && !TGuides::BlocksCapture(fFrame); },
            {}, {}, hint });
    }
    void AddCaptures()
    {
        using T = TScreenCapture;
        for (const QByteArray copy : { "1", "2" }) {
            const QString first = copy == "1" ? QString() : tr("Capture ");
            Add("CaptureDesktop" + copy, first + tr("Desktop"), tr("Capture Desktop Area"), &T::CaptureDesktop);
            Add("CaptureWindow" + copy, first + tr("Window"), tr("Capture Active Window"), &T::CaptureActiveWindow,
                true);
            Add("CaptureArea" + copy, first + tr("Area"), tr("Capture Area"), &T::CaptureSelection);
        }
        Add("CaptureSpeedCaptureDesktop1", tr("Speed Capture Desktop"), tr("Speed Capture Desktop Area"),
            &T::SpeedCaptureDesktop);
        Add("CaptureWholeScreenDualMonitors1", tr("Capture Whole Screen (Dual Monitors)"),
            tr("Capture Dual Monitor Screen Area"), &T::CaptureWholeDesktop);
    }
    void AddIconSizes()
    {
        TCommandNames sizes;
        for (const int side : { 16, 24, 32, 48, 64, 72, 80, 96, 128, 256 }) {
            const QString text = QStringLiteral("%1x%1").arg(side);
            sizes += 'N' + text.toLatin1() + '1';
            Add(sizes.last(), text, {}, [side](auto& capture) { return capture.CaptureSpecificSize({ side, side }); });
        }
        fCommands.AddMenu({ "CaptureIcon1", tr("Icon"), "", sizes, {}, {}, tr("Capture Icon") });
        fCommands.AddMenu({ "CaptureIcon2", tr("Capture Icon"), "", sizes });
    }
    void AddOptions()
    {
        TCaptureOptions& options = Options().Capture;
        TCommandNames names;
        const auto add = [&](const char* name, TCheckOption& option, const QString& hint,
                             std::function<void()> run = {}) {
            names += QByteArray("CaptureOptions") + name + '1';
            fCommands.Add({ names.last(), option.Caption, "", {}, run ? run : [&option] { option = !option; }, Always,
                [&option] { return option.Value(); }, {}, hint });
        };
        add("Minimize", options.Minimize, tr("Minimize before Capturing"));
        add("Automatic", options.Automatic, tr("Automatically copy Captured image in to clipboard"));
        add("IncludeCursor", options.IncludeCursor, tr("Include Cursor in to Captured image"));
        add("Delay", options.Delay, tr("Choose Capture Delay"), [this] { CaptureOptionsDelay1Click(); });
        add("ShowHint", options.ShowHint, tr("Show Hint in Capturing"));
        fCommands.AddMenu({ "Options2", tr("Options"), "configure", names });
    }

    void CaptureOptionsDelay1Click()
    {
        TCaptureOptions& options = Options().Capture;
        if (options.Delay) {
            options.Delay = false;
            return;
        }
        bool isChosen = false;
        const int delay = WaitForAnswer([&] {
            return QInputDialog::getInt(&fFrame.Window(), tr("Screen Delay"),
                tr("Enter Screen Refresh Delay(default=50):"), options.DelayValue, 0, options.DelayValue.Range.Highest,
                50, &isChosen);
        });
        if (!isChosen)
            return;
        options.DelayValue = delay;
        options.Delay = true;
    }
    void Capture(const TMethod& method)
    {
        const TCaptureOptions& options = Options().Capture;
        const QScopedValueRollback busy(fIsBusy, true);
        TScreenCapture capture;
        capture.Minimize = options.Minimize;
        capture.Auto = options.Automatic;
        capture.ShowCursor = options.IncludeCursor;
        capture.ShowHint = options.ShowHint;
        if (options.Delay)
            capture.Delay = options.DelayValue;
        const TScreenCapture::TResult picture = KeepingOrder(method, capture);
        if (!picture || picture->isNull())
            return;
        TMDIChild& document = fFrame.NewDocument(TIEBitmap(*picture));
        document.SuitableFormat = ioPNG; // sharp, and half the size of a JPEG file
        document.NoteUnsavedWork();
    }
    // Hiding the frame makes its area activate other documents.
    TScreenCapture::TResult KeepingOrder(const TMethod& method, TScreenCapture& capture)
    {
        const QScopeGuard restore([&area = fFrame.Area(), active = fFrame.ActiveMDIChild(),
                                      windows = fFrame.Area().subWindowList(QMdiArea::StackingOrder)] {
            for (QMdiSubWindow* window : windows)
                if (area.subWindowList().contains(window))
                    window->raise();
            if (area.subWindowList().contains(active))
                area.setActiveSubWindow(active);
        });
        return method(capture);
    }

    TEditorFrame& fFrame;
    TCommands& fCommands;
    bool fIsBusy = false;
};

} // namespace

void AddCaptureCommands(TEditorFrame& frame)
{
    new TCaptureCommands(frame);
}
