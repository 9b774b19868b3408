// The block that opens the record of every kind of layer.
#include "imaging/documents/layers/LayerFields.h"

#include "platform/TextFile.h"

namespace {

constexpr int WidestLine = 100000;

void TransferBox(TIENStream& stream, QRect& box)
{
    int sides[] = { box.x(), box.y(), box.x() + box.width(), box.y() + box.height() };
    for (int& side : sides)
        stream.Int(side, -1'000'000'000, 1'000'000'000);
    box = { sides[0], sides[1], sides[2] - sides[0], sides[3] - sides[1] };
}

void TransferOperation(TIENStream& stream, TIERenderOperation& operation)
{
    if (stream.Reads())
        operation = ielNormal;
    stream.Ordinal(operation, TIERenderOperation(IERenderOperationCount - 1));
}

void TransferFillGradient(TIENStream& stream, TIEGDIPlusGradient& gradient)
{
    constexpr uint8_t OldNone = 8;
    if (stream.Version >= 10000) {
        stream.Ordinal(gradient, gpgBottomRight);
        return;
    }
    auto old = uint8_t(gradient == gpgNone ? OldNone : gradient - 1);
    stream.Byte(old);
    gradient = old == OldNone || old >= gpgBottomRight ? gpgNone : TIEGDIPlusGradient(old + 1);
}

// The record has no fields for a mask's switch and outer value. A mask with a bitmap has no use for a second fill
// colour, so they stand there, behind a top byte that no colour has.
void TransferSecondFill(TIENStream& stream, TIELayer& layer)
{
    constexpr int Mark = 0x7E000000, SwitchedOff = 0x100;
    const bool isMask = layer.IsMask && layer.Bitmap();
    int value = layer.FillColor2;
    if (isMask && (layer.MaskOutside != 0 || !layer.MaskEnabled))
        value = Mark | layer.MaskOutside | (layer.MaskEnabled ? 0 : SwitchedOff);
    stream.Int(value);
    const bool isMarked = isMask && value >> 9 == Mark >> 9;
    layer.FillColor2 = isMarked ? clNone : value;
    if (isMask) {
        layer.MaskOutside = isMarked ? uint8_t(value) : 0;
        layer.MaskEnabled = !isMarked || !(value & SwitchedOff);
    }
}

void TransferShadow(TIENStream& stream, TIEVSoftShadow& shadow)
{
    stream.Bool(shadow.Enabled);
    stream.Real(shadow.Radius, 0, WidestLine);
    for (double* offset : { &shadow.OffsetX, &shadow.OffsetY })
        stream.Version >= 10101 ? stream.Real(*offset) : stream.Rounded(*offset);
    stream.Int(shadow.Intensity);
    stream.Bytes(&shadow.ShadowColor, 3);
}

void TransferStyling(TIENStream& stream, TIECanvasTextStyling& styling)
{
    stream.Int(styling.BorderWidth, 0, WidestLine);
    stream.Int(styling.BorderColor);
    stream.Ordinal(styling.BorderLineJoin, ieljMiterClipped);
    stream.Int(styling.FillTransparency1);
    stream.Int(styling.FillTransparency2);
    stream.Int(styling.FillColor2);
    stream.Ordinal(styling.FillGradient, gpgBottomRight);
}

void TransferSize(TIENStream& stream, TIELayer& layer)
{
    for (double* side : { &layer.ResizedWidth, &layer.ResizedHeight }) {
        stream.Rounded(*side);
        *side = std::max(*side, 0.0);
    }
}

void TransferPlacing(TIENStream& stream, TIELayer& layer)
{
    TransferSize(stream, layer);
    stream.Bool(layer.Visible);
    stream.Bool(layer.VisibleBox);
    stream.Bool(layer.Selectable);
    stream.Int(layer.Transparency, 0, 255);
    stream.Real(layer.Opacity, 0, 1);
    if (stream.Version >= 8003)
        stream.Real(layer.FillOpacity, 0, 1);
    stream.Truncated(layer.PosX);
    stream.Truncated(layer.PosY);
    TransferBox(stream, layer.ClientAreaBox);
    stream.Bool(layer.Cropped);
    stream.Bool(layer.Locked);
    TransferOperation(stream, layer.Operation);
}

void TransferTexts(TIENStream& stream, TIELayer& layer)
{
    stream.Block(layer.UserData);
    stream.Text(layer.Name);
    if (stream.Version >= 10100)
        stream.Text(layer.Hint);
    if (stream.Version >= 10000)
        stream.Text(layer.URL);
}

void TransferState(TIENStream& stream, TIELayer& layer)
{
    stream.Bool(layer.IsMask);
    if (stream.Version >= 8003)
        stream.Bool(layer.MaskInverted);
    stream.Bool(layer.DrawOuter);
    stream.Real(layer.Rotate);
    stream.Real(layer.RotateCenterX);
    stream.Real(layer.RotateCenterY);
    if (stream.Version >= 9000)
        stream.Ordinal(layer.Flip, fdNone);
    stream.Int(layer.AlphaEdgeFeathering, 0, WidestLine);
    stream.Bool(layer.Selected);
    stream.Int(layer.GroupIndex);
    stream.Bool(layer.AspectRatioLocked);
    stream.Bool(layer.AntiAlias);
    stream.Real(layer.OriginalAspectRatio);
    if (stream.Version >= 7001)
        stream.Int(layer.Tag);
}

void TransferStyle(TIENStream& stream, TIELayer& layer)
{
    stream.Int(layer.BorderColor);
    stream.Int(layer.BorderWidth, 0, WidestLine);
    stream.Int(layer.FillColor);
    TransferSecondFill(stream, layer);
    TransferFillGradient(stream, layer.FillGradient);
    TransferShadow(stream, layer.SoftShadow);
    if (stream.Version >= 9010)
        TransferShadow(stream, layer.InnerGlow);
    if (stream.Version >= 10000)
        TransferStyling(stream, layer.TextStyling);
    if (stream.Version >= 10101) {
        stream.Ordinal(layer.RulerMode, iermLabel);
        stream.Ordinal(layer.RulerUnits, ieuMiles);
    }
    if (stream.Version >= 11310)
        stream.Byte(layer.ScaleLocking);
    else if (stream.Version >= 10310)
        stream.Padding(1);
}

} // namespace

void IENTransferProperties(TIENStream& stream, TIELayer& layer)
{
    TransferPlacing(stream, layer);
    TransferTexts(stream, layer);
    TransferState(stream, layer);
    TransferStyle(stream, layer);
    if (stream.Version >= 11450)
        stream.Real(layer.ModifiedDate);
}

void IENReadLegacyProperties(TIENStream& stream, TIELayer& layer)
{
    const int version = stream.Version;
    stream.Bool(layer.Visible);
    stream.Bool(layer.VisibleBox);
    stream.Int(layer.Transparency, 0, 255);
    if (version >= 7)
        stream.Real(layer.Opacity, 0, 1);
    stream.Truncated(layer.PosX);
    stream.Truncated(layer.PosY);
    stream.Bool(layer.Cropped);
    stream.Bool(layer.Locked);
    stream.Padding(version >= 3 ? 11 : 10);
    TransferOperation(stream, layer.Operation);
    TransferSize(stream, layer);
    if (version >= 3) {
        stream.Padding(2);
        QByteArray name;
        stream.Block(name);
        layer.Name = IEDecode8Bit(name);
        stream.Block(layer.UserData);
        stream.Bool(layer.IsMask);
    }
    if (version >= 4)
        stream.Bool(layer.Selectable);
    if (version >= 6)
        stream.Bool(layer.DrawOuter);
    if (version >= 8)
        stream.Int(layer.AlphaEdgeFeathering, 0, WidestLine);
    if (version >= 9) {
        stream.Real(layer.RotateCenterX);
        stream.Real(layer.RotateCenterY);
        stream.Real(layer.Rotate);
        stream.Int(layer.GroupIndex);
        stream.Bool(layer.Selected);
    }
}
