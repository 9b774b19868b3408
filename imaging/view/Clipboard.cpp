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

// Types of images are named after an extension: "image/tiff", "image/x-MS-bmp", "image/svg+xml".
int FileTypeOf(const QString& format)
{
    static const QRegularExpression name(uR"(^image/(?:\w+-)*(\w+)(?:\+xml)?$)"_qs);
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

TIEPictureMimeData::TIEPictureMimeData(
    TIEBitmap picture, bool includeRaw, bool includePNG, TColor background, QSize dpi)
    : fPicture(std::move(picture))
    , fBackground(background)
    , fDpi(dpi)
{
    if (includeRaw)
        fFormats << IERawClipboardFormat;
    if (includeRaw && fPicture.ColorProfile)
        setData(IEProfileClipboardFormat, fPicture.ColorProfile->Raw());
    if (includePNG)
        fFormats << PngFormat;
    fFormats << BmpFormat;
}

QStringList TIEPictureMimeData::formats() const
{
    return QMimeData::formats() + fFormats;
}

QVariant TIEPictureMimeData::retrieveData(const QString& format, QMetaType type) const
{
    if (!fFormats.contains(format))
        return QMimeData::retrieveData(format, type);
    try {
        if (!fEncoded.contains(format))
            fEncoded.insert(format, Encoded(format));
    } catch (const std::exception&) { // without memory: whoever pastes gets nothing
    }
    return fEncoded.value(format);
}

QByteArray TIEPictureMimeData::Encoded(const QString& format) const
{
    TIEMemoryStream stream;
    if (format == IERawClipboardFormat)
        return fPicture.SaveRaw(stream) ? stream.data() : QByteArray();
    TZidarUdIO io;
    TIEBitmap& copy = *io.IEBitmap();
    copy = fPicture;
    IEMatchColors(copy, {});
    if (format == PngFormat) {
        if (!fDpi.isEmpty()) {
            io.Params().DpiX = fDpi.width();
            io.Params().DpiY = fDpi.height();
        }
        return io.SaveToStream(stream, ioPNG) ? stream.data() : QByteArray();
    }
    copy.RemoveAlphaChannel(true, fBackground);
    copy.CheckFormat({ ie1g, ie24RGB }, true);
    return BmpFileOf(
        IECopyBitmapToDIB(copy, 0, 0, 0, 0, fDpi.width(), fDpi.height()), qsizetype(copy.RowLen()) * copy.Height());
}

bool IECopyBitmapToClipboard(const TIEBitmap& bitmap, bool includeRaw, bool includePNG, const QRect& rect,
    const TIEMask& mask, TColor fillValue, QSize dpi)
{
    const QRect box = rect.isNull() ? IESelectedBox(bitmap, mask) : rect & IESelectedBox(bitmap, mask);
    if (bitmap.Width() < 2 || bitmap.Height() < 2 || box.isEmpty())
        return false;
    TIEBitmap picture = IECopySelected(bitmap, mask, box, fillValue);
    picture.ColorProfile = bitmap.ColorProfile;
    QGuiApplication::clipboard()->setMimeData(
        new TIEPictureMimeData(std::move(picture), includeRaw, includePNG, fillValue, dpi));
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
