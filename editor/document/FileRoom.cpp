#include "editor/document/FileRoom.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/metadata/Twins.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/Formats.h"
#include "imaging/processing/analysis/ColorCounts.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "imaging/processing/pixels/TwoColors.h"
#include "suite/metadata/Fields.h"

#include <QObject>

namespace {

bool HasMoreColors(const TIEBitmap& picture, int count)
{
    TIEBitmap copy;
    const TIEBitmap& colors = IEBitmapAs24(picture, copy);
    return IECountColors(colors, TIEArea::Of(colors), count + 1) > count;
}

} // namespace

TFileRoom::TFileRoom(int fileType)
    : Alpha(IEFormatOf(fileType).Alpha)
    , LargestSide(IEFormatOf(fileType).LargestSide)
    , Colors(IEFormatOf(fileType).MostColors)
{ }

TFileRoom::TFileRoom(int fileType, const TIOParams& record)
    : TFileRoom(fileType)
{
    if (LargestSide < INT_MAX && record.ImageCount == 1)
        LargestSide = std::max(record.Width, record.Height);
    constexpr int GrayWithAlpha = 2;
    if (record.SamplesPerPixel <= GrayWithAlpha)
        Limit(record.BitsPerSample, record.ColorMap.empty());
}

void TFileRoom::Limit(int bits, bool isGray)
{
    constexpr int MostBits = 8; // that a screen shows
    Colors = std::min(Colors, 1 << std::clamp(bits, 1, MostBits));
    IsGray |= isGray;
    if (Alpha == ieahNotInBits && bits == 1)
        Alpha = ieahNone;
}

void TFileRoom::Limit(TIEPixelFormat chosen)
{
    if (chosen == ie1g || chosen == ie8g || chosen == ie16g)
        Limit(chosen == ie1g ? 1 : 8, true);
    else if (chosen == ie8p)
        Limit(8, false);
}

bool TFileRoom::HasFewerColorsThan(const TFileRoom& other) const
{
    return Colors < other.Colors || (IsGray && !other.IsGray);
}

void TFileRoom::PassOver(const TFileRoom& own)
{
    if (Colors >= own.Colors && IsGray == own.IsGray) {
        Colors = INT_MAX;
        IsGray = false;
    }
    if (Alpha == ieahOnOff && own.Alpha == ieahOnOff)
        Alpha = ieahFull;
}

QStringList TFileRoom::Lacks(const TIEBitmap& picture, bool hasLayers, const QString& betterFormat) const
{
    QStringList lacks;
    if (!Layers && hasLayers)
        lacks +=
            QObject::tr("Its layers aren't in the file as they are here. The format \"ZidarUd Layers\" keeps them.");
    if (Alpha == ieahNone && picture.HasAlphaChannel(true))
        lacks +=
            QObject::tr("Its transparent parts are white in the file. The format %1 keeps them.").arg(betterFormat);
    if (Alpha == ieahOnOff && IEHasPartialAlpha(picture))
        lacks += QObject::tr("Its soft edges are hard in the file. The format %1 keeps them.").arg(betterFormat);
    if (std::max(picture.Width(), picture.Height()) > LargestSide)
        lacks += QObject::tr("It is smaller in the file. The format %1 keeps its size.").arg(betterFormat);
    if ((IsGray && !picture.IsGrayScale()) || (Colors < INT_MAX && HasMoreColors(picture, Colors)))
        lacks += LackOfColors(betterFormat);
    return lacks;
}

QString TFileRoom::LackOfColors(const QString& betterFormat) const
{
    return (Colors == 2 ? QObject::tr("It is black and white in the file. The format %1 keeps its colors.")
            : IsGray    ? QObject::tr("It is gray in the file. The format %1 keeps its colors.")
                        : QObject::tr("It has few colors in the file. The format %1 keeps them all."))
        .arg(betterFormat);
}

QString LostFields(const TIOParams& params, const QString& path)
{
    const TIEFormat& format = IEFormatOf(IEFileTypeToSave(path));
    QStringList lost;
    if (format.HoldsOneOf(ierXMP) && !format.HoldsOneOf(ierIPTC))
        for (const TField& field : IptcFields())
            if (!IEHasPlaceInXMP(field.DataSet) && !field.Text(params).isEmpty())
                lost += field.Label.section(" (", 0, 0);
    return lost.isEmpty() ? QString()
                          : QObject::tr("This format has no place for its IPTC fields: %1.").arg(lost.join(", "));
}
