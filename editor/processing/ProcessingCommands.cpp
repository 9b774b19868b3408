#include "editor/processing/ProcessingCommands.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/commands/Translate.h"
#include "editor/document/Frame.h"
#include "imaging/processing/effects/EffectKind.h"
#include "imaging/processing/engine/FilterPresets.h"

#include <QInputDialog>
#include <QLineEdit>
#include <QMainWindow>

namespace {

constexpr auto Ctrl = Qt::CTRL;
constexpr auto CtrlShift = Qt::CTRL | Qt::SHIFT;

struct TOperationRow
{
    const char* Name;
    const char* Text;
    const char* Icon;
    QKeyCombination Key;
    void (*Run)(TZidarUdProc&);
    const char* UndoCaption = nullptr; // absent: the text
};

using TProc = TZidarUdProc&;
const TOperationRow Operations[] = {
    { "Autoluminosity1", "Auto Luminosity", "", CtrlShift | Qt::Key_M,
        [](TProc proc) {
            if (!proc.IEBitmap().IsBlank())
                proc.AdjustGainOffset();
        } },
    { "Autosharpness1", "Auto Sharpness", "", CtrlShift | Qt::Key_S, [](TProc proc) { proc.AutoSharp(68, 0.035); } },
    { "Autoequalize1", "Auto Equalize", "", CtrlShift | Qt::Key_E, [](TProc proc) { proc.HistAutoEqualize(); } },
    { "AutoWhiteBalance1", "Auto White Balance", "", CtrlShift | Qt::Key_W,
        [](TProc proc) { proc.WhiteBalance_AutoWhite(); } },
    { "AutoWhiteBalanceGrayWorld1", "Auto White Balance (Gray World)", "", CtrlShift | Qt::Key_G,
        [](TProc proc) { proc.WhiteBalance_GrayWorld(); } },
    { "Grayscale1", "&Gray Scale", "", Ctrl | Qt::Key_G, [](TProc proc) { proc.ConvertToGray(); } },
    { "Negative1", "&Negative", "", Ctrl | Qt::Key_I, [](TProc proc) { proc.Negative(); } },
    { "ConverttoTruecolor1", "Convert to True Color", "", Ctrl | Qt::Key_T, [](TProc proc) { proc.ConvertTo24Bit(); },
        "Convert To True Color" },
    { "Edgedetection1", "&Edge Detection", "", {}, [](TProc proc) { proc.EdgeDetect_ShenCastan(0.99, 0.9, 7, 0); } },
    { "Sepia1", "Sepia", "", CtrlShift | Qt::Key_F, [](TProc proc) { proc.ConvertToSepia(20); } },
    { "RotateCW1", "Rotate CW", "object-rotate-right", Ctrl | Qt::Key_Period,
        [](TProc proc) { proc.Rotate(-90, ierFast, -1); } },
    { "RotateCCW1", "Rotate CCW", "object-rotate-left", Ctrl | Qt::Key_Comma,
        [](TProc proc) { proc.Rotate(-270, ierFast, -1); } },
    { "Verticalflip1", "&Vertical flip", "object-flip-vertical", {}, [](TProc proc) { proc.Flip(fdVertical); } },
    { "Horizontalflip1", "&Horizontal flip", "object-flip-horizontal", {},
        [](TProc proc) { proc.Flip(fdHorizontal); } },
};

void RegisterFilterPresets()
{
    IEAddFilterPreset({ { { { 1, 2, 1 }, { 2, 4, 2 }, { 1, 2, 1 } } }, 16 }, "Gauss Blur");
    IEAddFilterPreset({ { { { 1, 2, 1 }, { 0, 0, 0 }, { -1, -2, -1 } } }, 0 }, "Sobel X");
    IEAddFilterPreset({ { { { -1, 0, 1 }, { -2, 0, 2 }, { -1, 0, 1 } } }, 0 }, "Sobel Y");
}

void Reducecolors1Click(TEditorFrame& frame)
{
    bool confirmed = false;
    const int count = WaitForAnswer([&] {
        return QInputDialog::getText(
            &frame.Window(), tr("Reduce Colors"), tr("Insert colors of image:"), QLineEdit::Normal, {}, &confirmed);
    }).toInt();
    if (confirmed)
        frame.Edit(tr("Reduce Colors to: %1").arg(count), [count](TProc proc) { proc.ConvertTo(count, ieOrdered); });
}

void Calccolornumber1Click(TEditorFrame& frame)
{
    int count = 0;
    frame.Edit({}, [&count](TProc proc) { count = proc.CalcImageNumColors(); });
    ShowInformation(&frame.Window(), tr("Calc Image Colors"), tr("The active image has %1 color(s).").arg(count));
}

void RemoveRedEyes1Click(TEditorFrame& frame)
{
    if (frame.View().Selected())
        frame.Edit(tr("Remove Red Eyes"), [](TProc proc) { proc.RemoveRedEyes(); });
    else
        ShowInformation(&frame.Window(), tr("Remove Red Eyes"), tr("Please select an area first"));
}

void ShowPreviews(TEditorFrame& frame, TPreviewEffects pages)
{
    TMDIChild& document = frame.Document();
    document.EndEditing();
    document.ChooseBackground();
    document.Proc().IPDialogParams().AssignEx({}, peCrop); // its margins were those of the picture before
    document.Proc().DoPreviews(pages, true);
    frame.RefreshControls();
}

} // namespace

TProcessingOperation ProcessingOperation(QByteArrayView command)
{
    for (const TOperationRow& row : Operations)
        if (command == row.Name)
            return { tr(row.UndoCaption ? row.UndoCaption : row.Text).remove('&'), row.Run };
    throw std::logic_error("Unknown operation");
}

void AddProcessingCommands(TEditorFrame& frame)
{
    [[maybe_unused]] static const bool registered = (RegisterFilterPresets(), true);
    TCommands& commands = frame.Commands();
    const TCondition& on = frame.HasDocument;
    for (const TOperationRow& row : Operations) {
        const QString caption = ProcessingOperation(row.Name).UndoCaption;
        commands.Add({ row.Name, tr(row.Text), row.Icon,
            row.Key == QKeyCombination() ? QList<QKeySequence>() : QList<QKeySequence> { row.Key },
            [&frame, &row, caption] { frame.Edit(caption, row.Run); }, on });
    }
    const auto showPreviews = [&frame](TIEEffectKind::TOffer offer) {
        return [&frame, pages = IEEffectsWhere([=](const TIEEffectKind& kind) { return kind.Offer == offer; })] {
            ShowPreviews(frame, pages);
        };
    };
    commands.Add({
        { "Reducecolors1", tr("Reduce Colors"), "", {}, [&frame] { Reducecolors1Click(frame); }, on },
        { "Calccolornumber1", tr("Calc Image Colors"), "", {}, [&frame] { Calccolornumber1Click(frame); }, on },
        { "RemoveRedEyes1", tr("Remove Red Eyes"), "redeyes", { Ctrl | Qt::Key_E },
            [&frame] { RemoveRedEyes1Click(frame); }, on },
        { "ColorAdjust1", tr("Color &Adjust..."), "color-management", { Ctrl | Qt::Key_B },
            showPreviews(TIEEffectKind::Adjustments), on, {}, {}, tr("Adjust Image Colors") },
        { "Effects1", tr("Effects..."), "tool_imageeffects", { Ctrl | Qt::Key_F }, showPreviews(TIEEffectKind::Effects),
            on, {}, {}, tr("Apply Effects to Image") },
    });
}
