// Whatever else the image plug-ins of Qt can read on this system (XPM, XBM, and what is installed beside them). The
// setting WICFileTypes names the extensions that count as such; unless it is set before, those of all plug-ins.
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/Formats.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/StreamHelpers.h"

#include <QImageReader>

namespace {

// What the library's own codec has refused isn't offered to another, nor are documents, whose plug-ins run programs or
// follow links.
bool IsOtherStream(QIODevice& stream)
{
    const qint64 start = stream.pos();
    const QString name = QString::fromLatin1(QImageReader::imageFormat(&stream));
    stream.seek(start);
    return !name.isEmpty() && name != u"svgz" && !IEFileFormats().FindExtension(name);
}

int CountFrames(QIODevice& stream)
{
    const qint64 start = stream.pos();
    const int count = IsOtherStream(stream) ? std::max(QImageReader(&stream).imageCount(), 1) : 0;
    stream.seek(start);
    return count;
}

bool ReadPixels(QImageReader& reader, int index, TIEBitmap& bitmap, const TProgressRec& progress)
{
    const QSize size = reader.size().expandedTo(QSize(1, 1)); // without one, Qt's own limit holds
    const int framesToRead = index == 0 || reader.jumpToImage(index) ? 1 : index + 1;
    QImage image;
    for (int i = 0; i < framesToRead; ++i)
        if (!IEClaimDecoded(size.width(), size.height(), 32, progress) || !reader.read(&image))
            return progress.AbortDamaged("its pixels can't be decoded");
    bitmap.FromQImage(image);
    return true;
}

bool Read(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    if (!IsOtherStream(stream))
        return progress.AbortUnsupported("no codec of this system knows it");
    QImageReader reader(&stream);
    params.ImageCount = std::max(reader.imageCount(), 1);
    if (params.ImageIndex >= params.ImageCount)
        return IEAbortNoSuchFrame(params.ImageIndex, progress);
    QSize size = reader.size();
    if (!paramsOnly && ReadPixels(reader, std::max(params.ImageIndex, 0), bitmap, progress)) {
        if (!params.NativePixelFormat && bitmap.PixelFormat() != ie1g)
            bitmap.SetPixelFormat(ie24RGB);
        size = QSize(bitmap.Width(), bitmap.Height());
    }
    params.Width = params.OriginalWidth = std::max(size.width(), 0);
    params.Height = params.OriginalHeight = std::max(size.height(), 0);
    params.SetBitDepthFromPixelFormat(bitmap.PixelFormat());
    params.ColorMap.clear();
    params.UpdateDpi(dpiResetToDefault);
    params.WIC_CodecInfo = { QString::fromLatin1(reader.format()), {}, QString::fromLatin1(qVersion()) };
    return !progress.Aborted();
}

// By the plug-ins' names for them, which are their extensions.
QString FurtherFileTypes()
{
    const auto isAny = [](const TIEExtension&, const TIEFormat&) { return true; };
    QStringList known = IEExtensionsWhere(isAny) + QStringList("SVGZ"), patterns;
    for (const QByteArray& name : QImageReader::supportedImageFormats())
        if (const QString extension = QString::fromLatin1(name).toUpper(); !known.contains(extension))
            patterns += "*." + extension;
    return patterns.join(';');
}

} // namespace

void IERegisterSystemFormats(TIEFileFormats& formats)
{
    if (QString& types = IEIOSettings().WICFileTypes; types.isEmpty())
        types = FurtherFileTypes();
    formats.SetCodec(ioOtherWIC, Read, {}, IsOtherStream, CountFrames);
}
