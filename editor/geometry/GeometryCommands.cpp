#include "editor/geometry/GeometryCommands.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/widgets/DecimalBox.h"
#include "editor/clipboard/LayerCropping.h"
#include "editor/document/Frame.h"
#include "editor/geometry/ResizeForm.h"
#include "imaging/layers/Layer.h"
#include "imaging/processing/geometry/Crop.h"
#include "imaging/processing/geometry/Rotate.h"
#include "suite/application/OwnedWindow.h"
#include "suite/settings/SizeTexts.h"

#include <QLabel>
#include <QMainWindow>

#include <cmath>

namespace {

struct TfRotate : TEditorDialog
{
    explicit TfRotate(QWidget* window)
        : TEditorDialog(window, tr("Rotate"))
    {
        Angle.setObjectName("AngleEdit");
        Angle.setRange(-359, 359);
        Angle.setDecimals(1); // a horizon is seldom off by whole degrees
        Angle.setSuffix("\u00B0");
        AddGroup({}).AddLine(tr("Angle, clockwise:"), { &Angle });
        fColumn.addWidget(
            new QLabel(tr("Image \u203A Effects \u203A Effects... shows the result, and crops the corners.")));
        AddButtons();
    }

    TDecimalBox& Angle = *new TDecimalBox;
};

void Rotate1Click(TEditorFrame& frame)
{
    auto& form = OwnedWindow<TfRotate>(frame.Window());
    if (WaitForAnswer(form))
        frame.Edit("Rotate: " + QString::number(form.Angle.value()), [angle = form.Angle.value()](TZidarUdProc& proc) {
            proc.Rotate(-angle, std::fmod(angle, 90) == 0 ? ierFast : ierBicubic);
        });
}

// A zero too many takes minutes and fills the disk.
bool MayBeHuge(QWidget& window, QSize pixels, TIEPixelFormat format)
{
    constexpr double MostUnasked = 2e9; // bytes
    const double bytes = double(pixels.width()) * pixels.height() * IEBitsPerPixel(format) / 8;
    return bytes <= MostUnasked
        || Confirm(&window, QObject::tr("Resize"),
            QObject::tr("Make the image %1 x %2 pixels large?").arg(pixels.width()).arg(pixels.height()),
            QObject::tr("It will take %1 of memory or disk space, and every change of it some time.")
                .arg(FormatFileSize(sfAuto, 1, qint64(bytes))),
            QObject::tr("&Resize"));
}

const TfResize* AskForSize(TEditorFrame& frame, TfResize::TKind kind)
{
    auto& form = OwnedWindow<TfResize>(frame.Window());
    const TIEBitmap& image = frame.View().BackgroundBitmap();
    const bool isChosen = form.Execute(kind, { image.Width(), image.Height() }, frame.View().IO().Params().DpiX)
        && !form.Pixels().isEmpty() && MayBeHuge(frame.Window(), form.Pixels(), image.PixelFormat());
    return isChosen ? &form : nullptr;
}

void Resize1Click(TEditorFrame& frame)
{
    if (const TfResize* form = AskForSize(frame, TfResize::Canvas))
        frame.Edit("Resize Canvas", [form, &view = frame.View()](TZidarUdProc& proc) {
            const QSize size = form->Pixels();
            const auto horizontal = TIEHAlign(form->Horizontal.Value());
            const auto vertical = TIEVAlign(form->Vertical.Value());
            const QPoint place = IEPlaceOnCanvas(view.BitmapRect().size(), size, horizontal, vertical);
            CropWithLayers(view, "Resize Canvas", { -place, size }, [&] {
                proc.ImageResize(size.width(), size.height(), horizontal, vertical, form->Transparent ? 0 : 255);
            });
        });
}

void ChangeResolution(TIOParams& params, int dpi)
{
    const double factor = params.DpiX > 0 ? double(dpi) / params.DpiX : 1;
    params.UpdateDpi(dpi, params.DpiX > 0 ? std::max(qRound(params.DpiY * factor), 1) : dpi);
}

void Resample1Click(TEditorFrame& frame)
{
    const TfResize* form = AskForSize(frame, TfResize::Image);
    if (!form)
        return;
    frame.Edit("Resize Image", [&](TZidarUdProc& proc) {
        const auto resample = [&] {
            proc.Resample(form->Pixels().width(), form->Pixels().height(), TResampleFilter(form->Filter.Value()));
        };
        TIOParams& params = frame.View().IO().Params();
        if (form->DPI < 1 || form->DPI == params.DpiX)
            return resample();
        proc.ChangeAtOnce({}, ieopResample, frame.View().RememberLayers({ 0 }), resample); // a step in any case
        ChangeResolution(params, form->DPI);
    });
}

} // namespace

void AddGeometryCommands(TEditorFrame& frame)
{
    frame.Commands().Add({
        { "Rotate1", QObject::tr("&Rotate"), "transform-rotate", {}, [&frame] { Rotate1Click(frame); },
            frame.HasDocument },
        { "Resize1", QObject::tr("Resize Canvas"), "transform-crop-and-resize", { Qt::CTRL | Qt::ALT | Qt::Key_C },
            [&frame] { Resize1Click(frame); }, frame.HasDocument, {}, {}, QObject::tr("Resize Image Canvas") },
        { "Resample1", QObject::tr("Resize Image"), "transform-scale", { Qt::CTRL | Qt::ALT | Qt::Key_I },
            [&frame] { Resample1Click(frame); }, frame.HasDocument },
    });
}
