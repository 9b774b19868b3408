// Asks for the new size of an image or of its canvas.
#pragma once

#include "editor/dialogs/EditorDialog.h"
#include "imaging/bitmap/ResampleFilter.h"

enum TSizeUnit : int { suPercent, suPixels };

int PixelsOf(int value, int unit, int whole); // halves go to the even number

class TfResize : public TEditorDialog
{
public:
    enum TKind : uint8_t { Canvas, Image };

    explicit TfResize(QWidget* window);

    [[nodiscard]] bool Execute(TKind kind, QSize size, int dpi);
    QSize Pixels() const;

    TNumberOption DPI { &fValues, "DPIEdit", tr("DPI"), 0, { 0, 99999 } };
    TListOption Filter { &fValues, "FilterComboBox", tr("Filter"), rfBicubic, ResampleFilterNames() };
    TCheckOption Transparent { &fValues, "TransparentCheckBox", tr("Transparent"), false };
    TListOption Horizontal { &fValues, "HorizontalComboBox", tr("Horizontal"), 0,
        { tr("Left"), tr("Center"), tr("Right") } };
    TListOption Vertical { &fValues, "VerticalComboBox", tr("Vertical"), 0, { tr("Top"), tr("Center"), tr("Bottom") } };

private:
    struct TSide
    {
        TSide(TOptionGroup* values, const QString& name);
        double Share() const { return Unit == suPercent ? Value / 100.0 : double(Value) / Original; }
        void SetShare(double share);

        TNumberOption Value;
        TListOption Unit;
        int Original = 1;
    };

    void AddSide(TOptionBox& group, TSide& side, TSide& other);

    TSide fWidth { &fValues, "Width" }, fHeight { &fValues, "Height" };
    TCheckOption fAspectRatio { &fValues, "AspectRatioCheckBox", tr("Aspect Ratio"), true };
    QWidget *fCanvasGroup, *fImageGroup;
    bool fDontChange = false;
};
