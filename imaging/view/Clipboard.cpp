#include "imaging/view/Clipboard.h"

#include "imaging/io/hub/IO.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/icc/PictureColors.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/processing/pixels/Dib.h"
#include "imaging/view/SelectedPixels.h"
#include "platform/ByteReader.h"
#include "platform/Streams.h"
#include "platform/desktop/ClipboardData.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QRegularExpression>

namespace {

constexpr char PngFormat[] = "image/png", BmpFormat[] = "image/bmp";
constexpr char AnyImage[] = "application/x-qt-image"; // Qt's name for all that it can read

QByteArray BmpFileOf(const QByteArray& dib, qsizetype pixelBytes)
{
    QByteArray head = QByteArray("BM").leftJustified(14, 0);
    IEStoreLE32(head.data() + 2, uint32_t(head.size() + dib.size()));
    IEStoreLE32(head.data() + 10, uint32_t(head.size() + dib.size() - pixelBytes));
    return head + dib;
}

QByteArray RawOf(const TIEBitmap& picture)
{
    TIEMemoryStream stream;
    return picture.SaveRaw(stream) ? stream.data() : QByteArray();
}

// Whoever pastes it waits, and gives up after some seconds.
QByteArray PngOf(const TIEBitmap& picture, QSize dpi)
{
    TZidarUdIO io;
    io.Params().PNG_Compression = 1;
    io.Params().PNG_Filter = ioPNG_FILTER_SUB;
    *io.IEBitmap() = picture;
    IEMatchColors(*io.IEBitmap(), {});
    if (!dpi.isEmpty()) {
        io.Params().DpiX = dpi.width();
        io.Params().DpiY = dpi.height();
    }
    TIEMemoryStream stream;
    return io.SaveToStream(stream, ioPNG) ? stream.data() : QByteArray();
}

QByteArray BmpOf(TIEBitmap picture, TColor background, QSize dpi)
{
    IEMatchColors(picture, {});
    picture.RemoveAlphaChannel(true, background);
    picture.CheckFormat({ ie1g, ie24RGB }, true);
    return BmpFileOf(IECopyBitmapToDIB(picture, 0, 0, 0, 0, dpi.width(), dpi.height()),
        qsizetype(picture.RowLen()) * picture.Height());
}

// Types of images are named after an extension: "image/tiff", "image/x-MS-bmp", "image/svg+xml".
int FileTypeOf(const QString& format)
{
    static const QRegularExpression name(QStringLiteral(R"(^image/(?:\w+-)*(\w+)(?:\+xml)?$)"));
    const QRegularExpressionMatch match = name.match(format);
    return match.hasMatch() ? IEFileTypeOfExtension(u'.' + match.captured(1)) : int(ioUnknown);
}

// Those on the clipboard that we can read, the best first.
QStringList PictureFormats()
{
    QStringList formats = ClipboardFormats();
    formats.removeIf([](const QString& format) { return format != IERawClipboardFormat && !FileTypeOf(format); });
    const QStringList best = { BmpFormat, PngFormat, IERawClipboardFormat };
    std::ranges::stable_sort(formats, std::greater(), [&](const QString& format) { return best.indexOf(format); });
    return formats;
}

bool Decode(const QString& format, TIEBitmap& bitmap)
{
    const QByteArray bytes = ClipboardData(format);
    if (format == IERawClipboardFormat) {
        TIEBlockStream stream(bytes);
        if (!bitmap.LoadRaw(stream))
            return false;
        bitmap.TakeMeaningOf({});
        bitmap.ColorProfile = IEClipboardProfile();
        return true;
    }
    TZidarUdIO io;
    if (!io.LoadFromBuffer(bytes, FileTypeOf(format)))
        return false;
    bitmap.SwitchTo(*io.IEBitmap());
    bitmap.TakeMeaningOf(*io.IEBitmap());
    return true;
}

bool GetBitmap(TIEBitmap& bitmap)
{
    for (const QString& format : PictureFormats())
        if (Decode(format, bitmap))
            return true;
    TIEBitmap other(ClipboardImage());
    if (other.IsEmpty() || !other.SetPixelFormat(ie24RGB))
        return false;
    bitmap = std::move(other);
    return true;
}

} // namespace

void TIELazyMimeData::OfferPicture(
    std::shared_ptr<const TIEBitmap> picture, bool includeRaw, bool includePNG, TColor background, QSize dpi)
{
    constexpr size_t Large = 16 << 20; // bytes
    fIsLarge = picture->RowLen() * size_t(picture->Height()) > Large;
    if (includePNG)
        Offer(PngFormat, [picture, dpi] { return PngOf(*picture, dpi); });
    if (includeRaw)
        Offer(IERawClipboardFormat, [picture] { return RawOf(*picture); });
    if (includeRaw && picture->ColorProfile)
        setData(IEProfileClipboardFormat, picture->ColorProfile->Raw());
    if (includeRaw && !dpi.isEmpty())
        setData(IEResolutionClipboardFormat, QByteArray::number(dpi.width()) + ' ' + QByteArray::number(dpi.height()));
    Offer(BmpFormat, [picture, background, dpi] { return BmpOf(*picture, background, dpi); });
}

QStringList TIELazyMimeData::formats() const
{
    QStringList formats = QMimeData::formats();
    for (const auto& [format, encode] : fOffers)
        formats += format;
    return formats;
}

QStringList TIELazyMimeData::FormatsToKeep() const
{
    const QStringList all = formats();
    return fIsLarge && all.contains(PngFormat) ? QMimeData::formats() + QStringList(PngFormat) : all;
}

QVariant TIELazyMimeData::retrieveData(const QString& format, QMetaType type) const
{
    const auto offer = std::ranges::find(fOffers, format, &std::pair<QString, TEncode>::first);
    if (offer == fOffers.end())
        return QMimeData::retrieveData(format, type);
    try {
        if (!fEncoded.contains(format))
            fEncoded.insert(format, offer->second());
    } catch (const std::exception&) { // without memory: whoever pastes gets nothing
    }
    return fEncoded.value(format);
}

bool IECopyBitmapToClipboard(const TIEBitmap& bitmap, bool includeRaw, bool includePNG, const QRect& rect,
    const TIEMask& mask, TColor fillValue, QSize dpi)
{
    const QRect box = rect.isNull() ? IESelectedBox(bitmap, mask) : rect & IESelectedBox(bitmap, mask);
    if (bitmap.Width() < 2 || bitmap.Height() < 2 || box.isEmpty())
        return false;
    const auto picture = std::make_shared<TIEBitmap>(IECopySelected(bitmap, mask, box, fillValue));
    picture->ColorProfile = bitmap.ColorProfile;
    auto data = std::make_unique<TIELazyMimeData>();
    data->OfferPicture(picture, includeRaw, includePNG, fillValue, dpi);
    QGuiApplication::clipboard()->setMimeData(data.release());
    return true;
}

std::shared_ptr<TIEICC> IEClipboardProfile()
{
    const QByteArray bytes = ClipboardData(IEProfileClipboardFormat);
    if (bytes.isEmpty())
        return nullptr;
    auto profile = std::make_shared<TIEICC>();
    profile->LoadFromBuffer(bytes);
    return profile;
}

QSize IEClipboardResolution()
{
    const QString format = PictureFormats().value(0);
    if (format == IERawClipboardFormat) {
        const QByteArrayList sides = ClipboardData(IEResolutionClipboardFormat).split(' ');
        return { sides.value(0).toInt(), sides.value(1).toInt() };
    }
    TZidarUdIO io;
    const bool isKnown = !format.isEmpty() && io.ParamsFromBuffer(ClipboardData(format), FileTypeOf(format));
    return isKnown ? QSize(io.Params().DpiX, io.Params().DpiY) : QSize(0, 0);
}

bool IEClipboardHasBitmap()
{
    return !PictureFormats().isEmpty() || ClipboardFormats().contains(AnyImage);
}

bool IEClipboardHasLayers()
{
    return ClipboardFormats().contains(IELayerClipboardFormat);
}

bool IEGetClipboardBitmap(TIEBitmap& bitmap, const TIEBitmap* target)
{
    if (!GetBitmap(bitmap))
        return false;
    if (target)
        IEMatchColors(bitmap, *target);
    return true;
}
