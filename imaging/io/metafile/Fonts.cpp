#include "imaging/io/metafile/Fonts.h"

#include "imaging/io/metafile/CharacterSets.h"

#include <QFontDatabase>
#include <QFontMetricsF>

namespace {

constexpr int PixelsPerEm = 256;

struct TKnownFace
{
    const char* Word; // in its name
    const char* Family; // one for which every system has a substitute of the same widths
    double Ascent, Descent, AverageWidth;
};

constexpr TKnownFace Sans = { "arial", "Arial", 0.905, 0.212, 0.441 };
constexpr TKnownFace Serif = { "times", "Times New Roman", 0.891, 0.216, 0.401 };
constexpr TKnownFace Fixed = { "courier", "Courier New", 0.833, 0.300, 0.600 };

constexpr TKnownFace Like(const TKnownFace& face, const char* word)
{
    return { word, face.Family, face.Ascent, face.Descent, face.AverageWidth };
}

constexpr TKnownFace KnownFaces[] = { { "narrow", "Arial Narrow", 0.922, 0.210, 0.362 }, Sans, Serif, Fixed,
    { "calibri", Sans.Family, 0.952, 0.269, 0.490 }, { "tahoma", Sans.Family, 1.000, 0.207, 0.444 },
    { "segoe", Sans.Family, 1.079, 0.251, 0.539 }, { "verdana", "DejaVu Sans", 1.005, 0.210, 0.508 },
    { "symbol", Serif.Family, 1.005, 0.220, 0.600 }, Like(Fixed, "mono"), Like(Fixed, "consol"), Like(Sans, "sans"),
    Like(Sans, "helv"), Like(Serif, "serif"), Like(Serif, "roman"), Like(Serif, "cambria"), Like(Serif, "georgia"),
    Like(Serif, "garamond") };

const TKnownFace& KnownFaceOf(const TIEMetaFont& font)
{
    for (const TKnownFace& face : KnownFaces)
        if (font.Face.contains(QLatin1String(face.Word), Qt::CaseInsensitive))
            return face;
    constexpr int FixedPitch = 1, Roman = 1;
    return (font.PitchAndFamily & 3) == FixedPitch ? Fixed : font.PitchAndFamily >> 4 == Roman ? Serif : Sans;
}

// A frame, for a character that no font has.
QPainterPath MissingGlyph()
{
    const QRectF outer = QRectF(0.1, -0.7, 0.6, 0.7), inner = outer.adjusted(0.05, 0.05, -0.05, -0.05);
    QPainterPath frame;
    frame.addRect(outer);
    frame.addRect(QRectF(inner.topRight(), inner.bottomLeft()));
    return QTransform::fromScale(PixelsPerEm, PixelsPerEm).map(frame);
}

} // namespace

const TIEMetaGlyph& TIEMetaFace::Glyph(const QString& characters)
{
    const auto [entry, isNew] = Glyphs.try_emplace(characters);
    if (isNew) {
        QPainterPath outline;
        outline.addText(0, 0, Font, characters);
        if (outline.isEmpty() && characters[0].isLetterOrNumber())
            outline = MissingGlyph();
        entry->second = { QTransform::fromScale(1.0 / PixelsPerEm, 1.0 / PixelsPerEm).map(outline),
            QFontMetricsF(Font).horizontalAdvance(characters) / PixelsPerEm };
    }
    return entry->second;
}

TIEMetaFace& TIEMetaFonts::FaceOf(const TIEMetaFont& font)
{
    const TKnownFace& known = KnownFaceOf(font);
    const bool isInstalled = !IEIsSymbolFont(font) && QFontDatabase::hasFamily(font.Face);
    const bool isBold =
        font.Weight >= 600 || (!isInstalled && (font.Face.contains(u"Bold") || font.Face.contains(u"Black")));
    const bool isItalic = font.Italic || (!isInstalled && font.Face.contains(u"Italic"));
    const auto key = std::tuple(isInstalled ? font.Face : QString::fromLatin1(known.Word), isBold, isItalic);
    if (const auto found = fFaces.find(key); found != fFaces.end())
        return found->second;

    TIEMetaFace face = { QFont(isInstalled ? font.Face : QString::fromLatin1(known.Family)), known.Ascent,
        known.Descent, known.AverageWidth };
    face.Font.setPixelSize(PixelsPerEm);
    face.Font.setBold(isBold);
    face.Font.setItalic(isItalic);
    face.Font.setHintingPreference(QFont::PreferNoHinting);
    if (const QFontMetricsF metrics(face.Font); isInstalled && metrics.ascent() > 0) {
        face.Ascent = metrics.ascent() / PixelsPerEm;
        face.Descent = metrics.descent() / PixelsPerEm;
    }
    return fFaces.emplace(key, std::move(face)).first->second;
}
