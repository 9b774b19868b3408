#include "imaging/view/Clipboard.h"

#include "imaging/io/hub/IO.h"
#include "imaging/processing/pixels/Dib.h"
#include "imaging/view/SelectedPixels.h"
#include "platform/ByteReader.h"
#include "platform/Streams.h"

#include <QClipboard>
#include <QGuiApplication>

namespace {

constexpr char PngFormat[] = "image/png", BmpFormat[] = "image/bmp";

QByteArray BmpFileOf(const QByteArray& dib, qsizetype pixelBytes)
{
    QByteArray head = QByteArray("BM").leftJustified(14, 0);
    IEStoreLE32(head.data() + 2, uint32_t(head.size() + dib.size()));
    IEStoreLE32(head.data() + 10, uint32_t(head.size() + dib.size() - pixelBytes));
    return head + dib;
}

bool Decode(const QMimeData& data, const char* format, TIEBitmap& bitmap)
{
    if (!data.hasFormat(format))
        return false;
    const QByteArray bytes = data.data(format);
    if (format == IERawClipboardFormat) {
        TIEBlockStream stream(bytes);
        return bitmap.LoadRaw(stream);
    }
    TZidarUdIO io;
    if (!io.LoadFromBuffer(bytes, format == PngFormat ? ioPNG : ioBMP))
        return false;
    bitmap.SwitchTo(*io.IEBitmap());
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
    copy.AssignEx(fPicture);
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
    QGuiApplication::clipboard()->setMimeData(
        new TIEPictureMimeData(IECopySelected(bitmap, mask, box, fillValue), includeRaw, includePNG, fillValue, dpi));
    return true;
}

bool IEClipboardHasBitmap()
{
    const QMimeData* const data = QGuiApplication::clipboard()->mimeData();
    return data
        && (data->hasFormat(IERawClipboardFormat) || data->hasFormat(PngFormat) || data->hasFormat(BmpFormat)
            || data->hasImage());
}

bool IEGetClipboardBitmap(TIEBitmap& bitmap)
{
    for (const char* format : { IERawClipboardFormat, PngFormat, BmpFormat })
        if (const QMimeData* data = QGuiApplication::clipboard()->mimeData(); data && Decode(*data, format, bitmap))
            return true;
    TIEBitmap other(QGuiApplication::clipboard()->image()); // whatever else the window system understands
    if (other.IsEmpty() || !other.SetPixelFormat(ie24RGB))
        return false;
    bitmap.SwitchTo(other);
    return true;
}
