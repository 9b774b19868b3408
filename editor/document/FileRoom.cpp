#include "editor/document/FileRoom.h"

#include "imaging/bitmap/MultiBitmap.h"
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

TFileRoom::TFileRoom(int fileType, const TIOParams& record)
    : fAlpha(IEFormatOf(fileType).Alpha)
    , fLargestSide(IEFormatOf(fileType).LargestSide)
    , fColors(IEFormatOf(fileType).MostColors)
{
    if (fLargestSide < INT_MAX && record.ImageCount == 1)
        fLargestSide = std::max(record.Width, record.Height);
    constexpr int GrayWithAlpha = 2;
    if (record.SamplesPerPixel <= GrayWithAlpha)
        Limit(record.BitsPerSample, record.ColorMap.empty());
}

// What the file says may have room for more than was chosen. Of several pages it tells only of the first.
TFileRoom::TFileRoom(const QString& path, TIOParams& options, bool hasPages, const TFileRoom& opened)
    : TFileRoom(IEFileTypeToSave(path), hasPages ? TIOParams() : TIOParams(path))
{
    const TIEPixelFormat chosen = IEChosenFormat(options, IEFileTypeToSave(path));
    if (chosen == ie1g || chosen == ie8g || chosen == ie16g || chosen == ie8p)
        Limit(chosen == ie1g ? 1 : 8, chosen != ie8p);
    if (fColors >= opened.fColors && fIsGray == opened.fIsGray)
        fColors = INT_MAX;
    if (fAlpha == ieahOnOff && opened.fAlpha == ieahOnOff)
        fAlpha = ieahFull;
}

void TFileRoom::Limit(int bits, bool isGray)
{
    constexpr int MostBits = 8; // that a screen shows
    fColors = std::min(fColors, 1 << std::clamp(bits, 1, MostBits));
    fIsGray |= isGray;
    if (fAlpha == ieahNotInBits && bits == 1)
        fAlpha = ieahNone;
}

QStringList TFileRoom::Lacks(const TIEBitmap& picture, bool hasLayers, const QString& betterFormat) const
{
    QStringList lacks;
    if (!Layers && hasLayers)
        lacks +=
            QObject::tr("Its layers aren't in the file as they are here. The format \"ZidarUd Layers\" keeps them.");
    if (fAlpha == ieahNone && picture.HasAlphaChannel(true))
        lacks +=
            QObject::tr("Its transparent parts are white in the file. The format %1 keeps them.").arg(betterFormat);
    if (fAlpha == ieahOnOff && IEHasPartialAlpha(picture))
        lacks += QObject::tr("Its soft edges are hard in the file. The format %1 keeps them.").arg(betterFormat);
    if (std::max(picture.Width(), picture.Height()) > fLargestSide)
        lacks += QObject::tr("It is smaller in the file. The format %1 keeps its size.").arg(betterFormat);
    if ((fIsGray && !picture.IsGrayScale()) || (fColors < INT_MAX && HasMoreColors(picture, fColors)))
        lacks += LackOfColors(betterFormat);
    return lacks;
}

QStringList TFileRoom::Lacks(const TIEMultiBitmap& pages, bool isSourceThere) const
{
    const QString better = "TIFF";
    QStringList lacks;
    for (int i = 0; i < pages.Count(); ++i) {
        const TIEMultiBitmap::TFrame& page = pages.Peek(i);
        if (!page.Source) {
            lacks += Lacks(*page.Bitmap, false, better);
        } else if (!isSourceThere) {
            const TFileRoom stored(page.Params->FileType, *page.Params);
            if (fColors < stored.fColors || (fIsGray && !stored.fIsGray))
                lacks += LackOfColors(better);
        }
    }
    lacks.removeDuplicates();
    return lacks;
}

QString TFileRoom::LackOfColors(const QString& betterFormat) const
{
    return (fColors == 2 ? QObject::tr("It is black and white in the file. The format %1 keeps its colors.")
            : fIsGray    ? QObject::tr("It is gray in the file. The format %1 keeps its colors.")
                         : QObject::tr("It has few colors in the file. The format %1 keeps them all."))
        .arg(betterFormat);
}

QString LostCompression(TIOTIFFCompression chosen, const QString& path)
{
    const auto isFax = [](TIOTIFFCompression way) { return way >= ioTIFF_CCITT1D && way <= ioTIFF_G4FAX; };
    return IEFileTypeToSave(path) == ioTIFF && isFax(chosen) && !isFax(TIOParams(path).TIFF_Compression)
        ? QObject::tr("It has colors, which faxes can't have, so it isn't compressed as one.")
        : QString();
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
