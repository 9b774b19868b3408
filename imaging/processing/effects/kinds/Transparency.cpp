#include "imaging/processing/effects/kinds/Spots.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "platform/ColorText.h"

namespace {

bool MakeTransparent(TZidarUdProc& proc, const E& e)
{
    const int x = e.Transparency_OriginX, y = e.Transparency_OriginY;
    if (e.Transparency_Method == ietmChromaKey)
        proc.RemoveChromaKey(
            x, y, e.Transparency_ChromaTolerance, e.Transparency_ChromaSaturation, e.Transparency_Feathering);
    else if (e.Transparency_Method == ietmColor)
        proc.SetTransparentColors(IEResolvedRGB(e.Transparency_SourceColor), e.Transparency_ColorTolerance, 0);
    else if (e.Transparency_Method == ietmFloodFill)
        proc.CastAlpha(x, y, 0, e.Transparency_ColorTolerance, 1, e.Transparency_MaxFilter);
    else
        return false;
    if (e.Transparency_Method != ietmChromaKey && e.Transparency_Feathering > 0)
        proc.FeatherAlphaEdges(e.Transparency_Feathering);
    return true;
}

TEffectControls TransparencyPage()
{
    const auto method = [](auto... methods) { return Is(&E::Transparency_Method, methods...); };
    const TEffectCondition atPoint = method(ietmFloodFill, ietmChromaKey);
    return { Choice("Remove", &E::Transparency_Method,
                 { "A color everywhere", "The area around a point", "A backdrop (chroma key)" }),
        When(method(ietmColor), Color("Color", &E::Transparency_SourceColor)),
        When(atPoint, Pixels("Left", &E::Transparency_OriginX, C::ImageWidths)),
        When(atPoint, Beside(Pixels("Top", &E::Transparency_OriginY, C::ImageHeights))),
        When(method(ietmColor, ietmFloodFill), Slider("Tolerance", &E::Transparency_ColorTolerance, 0, 255)),
        When(method(ietmChromaKey), Slider("Tolerance", Percent(&E::Transparency_ChromaTolerance), 0, 100, " %")),
        When(method(ietmChromaKey), Slider("Saturation", &E::Transparency_ChromaSaturation, 0, 99)),
        Slider("Feathering", &E::Transparency_Feathering, 0, 50, " px"),
        When(method(ietmFloodFill), Check("Grow by a pixel", &E::Transparency_MaxFilter)) };
}

void KeepOriginWithin(E& e, QSize image)
{
    e.Transparency_OriginX = std::min(e.Transparency_OriginX, image.width() - 1);
    e.Transparency_OriginY = std::min(e.Transparency_OriginY, image.height() - 1);
}

} // namespace

const TIEEffectKind TTransparencyEffect::Kind = {
    .Operation = peTransparency,
    .Code = "TRN",
    .Name = "Transparency",
    .Fields = [](E& e) -> TIEEffectFields {
        return {
            { "Transparency_Method", &e.Transparency_Method, 13100 },
            { "Transparency_OriginX", &e.Transparency_OriginX, 13100 },
            { "Transparency_OriginY", &e.Transparency_OriginY, 13100 },
            { "Transparency_SourceColor", TIEColorPlace { &e.Transparency_SourceColor }, 13100 },
            { "Transparency_ColorTolerance", &e.Transparency_ColorTolerance, 13100 },
            { "Transparency_MaxFilter", &e.Transparency_MaxFilter, 13100 },
            { "Transparency_ChromaTolerance", &e.Transparency_ChromaTolerance, 13100, 0.21 },
            { "Transparency_ChromaSaturation", &e.Transparency_ChromaSaturation, 13100, 30 },
            { "Transparency_Feathering", &e.Transparency_Feathering, 13100 },
        };
    },
    .Apply = MakeTransparent,
    .Page = TransparencyPage,
    .Method = &E::Transparency_Method,
    .LogText = [](const E& e) -> QString {
        return QStringList { "SetTransparentColor: " + IEColorToText(e.Transparency_SourceColor),
            "CastAlpha at {Transparency_OriginX},{Transparency_OriginY}: ",
            "RemoveChromaKey at {Transparency_OriginX},{Transparency_OriginY}: " }
            .value(e.Transparency_Method);
    },
    .LineKeys = "Transparency_Method Transparency_OriginX Transparency_OriginY Transparency_SourceColor "
                "Transparency_ColorTolerance Transparency_MaxFilter Transparency_Feathering "
                "Transparency_ChromaTolerance Transparency_ChromaSaturation",
    .UnusedKeys = [](const E& e) { return e.Transparency_Method == ietmChromaKey ? 0 : 2; },
    .NeedsAllChannels = true,
    .Reach =
        [](const E& e) {
            return e.Transparency_Method == ietmColor ? std::optional(4.0 * e.Transparency_Feathering) : std::nullopt;
        },
    .Reduce =
        [](E& e, const TIEReduction& reduce) {
            reduce(e.Transparency_Feathering, e.Transparency_OriginX, e.Transparency_OriginY);
            KeepOriginWithin(e, reduce.Size);
            return true;
        },
    .Settle = [](E& e, const E&, QSize image) { KeepOriginWithin(e, image); },
    .Hint = [](const E&) { return "Click on the source to pick what becomes transparent."; },
    .HasTool = [](const E&) { return true; },
    .Drag =
        [](E& e, const TIEBitmap& source, const TEffectDrag& drag) {
            Place(drag.To, e.Transparency_OriginX, e.Transparency_OriginY);
            e.Transparency_SourceColor = TRGB2TColor(source.GetPixels(drag.To.x(), drag.To.y()));
        },
    .PaintMarks =
        [](QPainter& painter, const E& e, QSize) {
            if (e.Transparency_Method != ietmColor)
                PaintSpot(painter, QPointF(e.Transparency_OriginX + 0.5, e.Transparency_OriginY + 0.5), 0, 0);
        },
};
