// The parameters of a description as texts, one by one and in one line.
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/effects/EffectFields.h"
#include "platform/ColorText.h"

#include <QLocale>

#include <cmath>

namespace {

QString WithoutControls(QString text)
{
    text.removeIf([](QChar c) { return c.unicode() < 32 || c.unicode() == 127; });
    return text;
}

QString PlainKey(const QString& prop)
{
    QString key = WithoutControls(prop).toUpper();
    if (key.startsWith("IPP_"))
        key.remove(0, 4);
    if (const QString filter = "USERFILTER_VALUES"; key.startsWith(filter)) {
        const auto digit = [&](int i) { return QString::number(key.mid(filter.size() + i, 1).toInt()); };
        return filter + digit(0) + digit(1);
    }
    return key == "EQUALIZATION_EQUALIZEBUTTON" ? "EQUALIZATION_AUTOEQUALIZE"
        : key == "SMOOTH_RADIUS"                ? "SMOOTH_STRENGTH"
                                                : key;
}

struct TWriteText
{
    QString operator()(const auto* number) const { return QString::number(int(*number)); }
    QString operator()(const bool* flag) const { return *flag ? "true" : "false"; }
    QString operator()(const double* real) const { return QString::number(*real, 'f', QLocale::FloatingPointShortest); }
    QString operator()(const TRGB* c) const { return QStringLiteral("%1, %2, %3").arg(c->r).arg(c->g).arg(c->b); }
    QString operator()(TIEColorPlace color) const { return IEColorToText(*color); }
    QString operator()(const QByteArray* text) const { return QString::fromLatin1(*text); }
};

// None unless all of them are numbers.
QList<int> NumbersIn(const QString& text)
{
    QList<int> numbers;
    for (const QString& part : text.split(',')) {
        bool valid = false;
        numbers += part.toInt(&valid);
        if (!valid)
            return {};
    }
    return numbers;
}

struct TReadText
{
    QString Text;
    double Fallback;

    template <typename T> void operator()(T* number) const
    {
        bool valid = false;
        const int value = Text.toInt(&valid);
        if constexpr (std::is_enum_v<T>)
            valid = valid && unsigned(value) <= IELastOrdinal(T());
        else if constexpr (sizeof(T) == 1)
            valid = valid && value == IELimit255(value);
        *number = T(valid ? value : int(Fallback));
    }

    void operator()(bool* flag) const
    {
        const QString word = Text.toUpper();
        *flag = word == "1" || word == "TRUE" || word == "T"
            || (Fallback != 0 && word != "0" && word != "FALSE" && word != "F");
    }

    void operator()(double* real) const
    {
        bool valid = false;
        const double value = QString(Text).replace(',', '.').toDouble(&valid);
        *real = valid && std::isfinite(value) ? value : Fallback;
    }

    void operator()(TRGB* color) const
    {
        const QList<int> rgb = NumbersIn(Text);
        *color = rgb.size() < 3 ? TRGB() : TRGB { IELimit255(rgb[2]), IELimit255(rgb[1]), IELimit255(rgb[0]) };
    }

    void operator()(TIEColorPlace place) const
    {
        const std::optional<TColor> color = IETextToColor(Text);
        if (!color)
            throw EIEException("'" + Text.toStdString() + "' is not a valid color");
        *place = *color;
    }

    void operator()(QByteArray* text) const { *text = Text.toLatin1(); }
};

// The parameters in the line of each operation, separated by blanks.
constexpr const char* LineKeys[] = {
    "",
    "Contrast_Contrast Contrast_Brightness",
    "HSV_H HSV_S HSV_V",
    "HSL_H HSL_S HSL_L",
    "RGB_R RGB_G RGB_B",
    "", // the filter has a form of its own
    ("Equalization_ThresholdDown Equalization_ThresholdUp Equalization_EqDown Equalization_EqUp "
     "Equalization_AutoEqualize Equalization_Gray Equalization_Blue Equalization_Green Equalization_Red"),
    "BumpMap_Left BumpMap_Top BumpMap_Width BumpMap_Height BumpMap_Col BumpMap_Src BumpMap_Auto",
    "Lens_Left Lens_Top Lens_Width Lens_Height Lens_Ref Lens_Auto",
    "Morph_Filter Morph_WinSize",
    "Rotate_Angle Rotate_AndCrop Rotate_CropAlgorithm Rotate_BackgroundColor Rotate_Antialias Flip_Horz Flip_Vert",
    "FFT_Left FFT_Top FFT_Right FFT_Bottom FFT_GrayScale",
    "GammaCorrection_Value GammaCorrection_Red GammaCorrection_Green GammaCorrection_Blue",
    "Sharpen_Sharpen Sharpen_Size Sharpen_AutoSharp",
    "Resize_Width Resize_Height Resize_MaintainAR Resize_QualityFilter Resize_ByPercent",
    "Shadow_Radius Shadow_Offset Shadow_Position Shadow_Color",
    ("AutoEnhance_Method AutoEnhance1_Slope AutoEnhance1_Range AutoEnhance1_Quality AutoEnhance3_Gamma "
     "AutoEnhance3_Saturation"),
    "Crop_Left Crop_Top Crop_Right Crop_Bottom Crop_BackgroundColor Crop_LockAspectRatio Crop_Shape",
    "ColorCurve_Channel ColorCurve_Points",
    "Levels_Shadow Levels_MidTone Levels_Highlight Levels_OutShadow Levels_OutHighlight",
    "Smooth_Method Smooth_Strength",
    "Pixelize_BlockSize",
    ("Transparency_Method Transparency_OriginX Transparency_OriginY Transparency_SourceColor "
     "Transparency_ColorTolerance Transparency_MaxFilter Transparency_Feathering Transparency_ChromaTolerance "
     "Transparency_ChromaSaturation"),
    "OtherColor_Method Colorize_Hue Colorize_Saturation Colorize_Luminosity",
    ("OtherEffect_Method Wave_Amplitude Wave_WaveLength Wave_Phase Wave_Reflect Swirl_Left Swirl_Top Swirl_Radius "
     "Swirl_Twists Cartoonify_LineColor Cartoonify_Overlay Cartoonify_Radius Cartoonify_RemoveNoiseSize"),
};
static_assert(std::size(LineKeys) == peOtherEffects + 1);

QStringList KeysOfLine(TPreviewEffect operation)
{
    return QString(LineKeys[operation]).split(' ', Qt::SkipEmptyParts);
}

// "1,2,1,2,4,2,1,2,1/16"
QString FilterText(const TGraphFilter& filter)
{
    QStringList values;
    for (const auto& row : filter.Values)
        for (const int32_t value : row)
            values += QString::number(value);
    return values.join(',') + '/' + QString::number(filter.Divisor);
}

void ReadFilter(const QString& values, const QString& divisor, TGraphFilter& filter)
{
    const QList<int> numbers = NumbersIn(values);
    if (numbers.size() != 9)
        return;
    for (size_t i = 0; i < 9; ++i)
        filter.Values[i / 3][i % 3] = numbers[qsizetype(i)];
    filter.Divisor = divisor.toInt();
}

} // namespace

TIEEffectField TIEImageEffect::FieldNamed(const QString& prop) const
{
    const QString key = PlainKey(prop);
    for (const TIEEffectField& field : Fields())
        if (*field.Key && key.compare(QLatin1StringView(field.Key), Qt::CaseInsensitive) == 0)
            return field;
    throw EIEException("Invalid Property");
}

QString TIEImageEffect::GetProperty(const QString& prop) const
{
    const TIEEffectField field = FieldNamed(prop);
    const auto* color = std::get_if<TIEColorPlace>(&field.Place);
    if (color && color->Color == &Transparency_SourceColor)
        return QString::number(Transparency_SourceColor);
    return std::visit(TWriteText(), field.Place);
}

void TIEImageEffect::SetProperty(const QString& prop, const QString& value)
{
    const TIEEffectField field = FieldNamed(prop);
    std::visit(TReadText { WithoutControls(value), field.Fallback }, field.Place);
    if (field.Group == peFFT && std::holds_alternative<int*>(field.Place))
        FFT_Selection.clear();
}

bool TIEImageEffect::MatchesProperty(const QString& prop, const QString& value) const
{
    try {
        return GetProperty(prop).compare(value, Qt::CaseInsensitive) == 0;
    } catch (const EIEException&) {
        return false;
    }
}

QString TIEImageEffect::AsString() const
{
    QStringList parts = { IEPreviewEffectToStr(Operation, true), Enabled ? "1" : "0" };
    for (const QString& key : KeysOfLine(Operation))
        parts += GetProperty(key);
    if (Operation == peUserFilt)
        parts += FilterText(UserFilter_Values);
    else if (Operation == peCrop && Crop_Shape == iesRectangle)
        parts.removeLast();
    else if (Operation == peTransparency && Transparency_Method != ietmChromaKey)
        parts.resize(parts.size() - 2);
    return parts.join('/');
}

void TIEImageEffect::SetAsString(const QString& text)
{
    const QStringList parts = text.split('/');
    fValidEffect = IEStrToPreviewEffect(parts[0], Operation) && parts.size() >= 2;
    qsizetype next = 1;
    for (const QString& key : QStringList("Enabled") + KeysOfLine(Operation))
        SetProperty(key, parts.value(next++));
    if (Operation == peUserFilt)
        ReadFilter(parts.value(2), parts.value(3), UserFilter_Values);
}
