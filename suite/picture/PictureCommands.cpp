#include "suite/picture/PictureCommands.h"

#include "controls/commands/Messages.h"
#include "suite/application/Extensions.h"
#include "suite/picture/PictureView.h"
#include "suite/picture/ZoomCommands.h"

#include <QMenu>
#include <QSlider>

void AddPictureCommands(TCommands& commands, TPictureView& view, const TPictureSteps& steps)
{
    const auto tr = [](const char* text) { return QObject::tr(text); };
    const TCondition shown = [&view] { return !view.IsEmpty(); }, turnable = [&view] { return view.HasPicture(); };
    const auto previous = [step = steps.Step] { step(-1); };
    const auto next = [step = steps.Step] { step(1); };
    const auto tell = [&view, tr] {
        view.WhenLoaded([&view, tr] {
            const QString remedy = view.IgnoresOrientation()
                ? tr("Tools \u203A Options \u203A Rotate by EXIF Orientation shows such photos upright.")
                : HasJpegExtension(view.Path()) ? tr("Lossless Transform in Editor turns the file.")
                                                : QString();
            ShowNote(*view.window(), (tr("Turned in this view only.") + ' ' + remedy).trimmed());
        });
    };
    commands.Add({
        { "PreviousImage1", tr("Previous Image"), "media-seek-backward",
            QList<QKeySequence> { Qt::Key_Up } + steps.FurtherPreviousKeys, previous, steps.Enabled, {}, {},
            tr("Display Previous Image") },
        { "NextImage1", tr("Next Image"), "media-seek-forward",
            QList<QKeySequence> { Qt::Key_Down } + steps.FurtherNextKeys, next, steps.Enabled, {}, {},
            tr("Display Next Image") },
        { "RotateCW1", tr("Rotate CW"), "object-rotate-right", { Qt::CTRL | Qt::Key_Period },
            [&view, tell] {
                view.RotateCW();
                tell();
            },
            turnable, {}, {}, tr("Rotate CW in this view; the file stays as it is") },
        { "RotateCCW1", tr("Rotate CCW"), "object-rotate-left", { Qt::CTRL | Qt::Key_Comma },
            [&view, tell] {
                view.RotateCCW();
                tell();
            },
            turnable, {}, {}, tr("Rotate CCW in this view; the file stays as it is") },
        { "RotatebyEXIFOrientation1", tr("Rotate by EXIF Orientation"), "camera-photo",
            { Qt::CTRL | Qt::SHIFT | Qt::Key_N }, [&view] { view.RotatebyEXIFOrientation(); }, turnable },
        { "Fit1", tr("Fit"), "", {}, [&view] { view.FitPicture(); }, shown },
    });
    commands.RepeatWhileHeld({ "PreviousImage1", "NextImage1" });
    TZoomCommands& zoom = view.ZoomCommands();
    commands.AddWidget("GaugeBar1", *zoom.MakeSlider(), shown);
    commands.AddMenu({ "Display1", tr("Display"), "", { "PreviousImage1", "NextImage1" } });
    commands.AddMenu({ "Rotate1", tr("Rotate"), "transform-rotate",
        { "RotateCW1", "RotateCCW1", "RotatebyEXIFOrientation1" }, turnable });
    zoom.AddTo(commands.AddMenu({ "Zoom1", tr("Zoom"), "edit-find", { "Fit1", "" }, shown }));

    QObject::connect(&view, &TPictureView::PictureChanged, &commands, &TCommands::Update);
    QObject::connect(&zoom, &TZoomCommands::PreviousImage, &commands, [&commands] { commands.Run("PreviousImage1"); });
    QObject::connect(&zoom, &TZoomCommands::NextImage, &commands, [&commands] { commands.Run("NextImage1"); });
}
