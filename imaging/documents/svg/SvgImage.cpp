#include "imaging/documents/svg/SvgImage.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/documents/svg/SvgParams.h"
#include "imaging/documents/svg/SvgParser.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/sources/Download.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/StreamHelpers.h"

#include <QBuffer>
#include <QDir>
#include <QUrl>

namespace {

constexpr int DeepestPicture = 4; // of drawings as pictures in drawings

// For work whose failure only leaves this picture out. It stops and spends with the drawing.
TProgressRec ProgressOfPicture(std::atomic<bool>& failed, const TIESVGContext& context)
{
    TProgressRec progress(failed, [&](int) { failed = !context.Progress.Report(context.Progress.Val) || failed; });
    progress.Budget = context.Progress.Budget;
    return progress;
}

std::unique_ptr<QIODevice> Open(const QString& reference, const QString& folder, TProgressRec& progress)
{
    if (IEIsURL(reference))
        return IEDownload(reference, progress).Stream;
    auto file = std::make_unique<QFile>(
        QUrl::fromLocalFile(QDir(folder).absolutePath() + u'/').resolved(reference).toLocalFile());
    return IEOpenForReading(*file) ? std::move(file) : nullptr;
}

QByteArray ContentOf(QStringView reference, const TIESVGContext& context)
{
    if (reference.startsWith(u"data:")) {
        const qsizetype comma = reference.indexOf(u',');
        const QByteArray data = QByteArray::fromPercentEncoding(reference.sliced(comma + 1).toUtf8());
        return reference.left(comma).endsWith(u";base64") ? QByteArray::fromBase64(data) : data;
    }
    if (!IESVGParams().AllowWebDownload)
        return {};
    std::atomic<bool> failed = false;
    TProgressRec progress = ProgressOfPicture(failed, context);
    const std::unique_ptr<QIODevice> file = Open(reference.toString(), context.Folder, progress);
    return file && IEClaimDecoded(double(file->size()), progress) ? file->readAll() : QByteArray();
}

// In as many pixels as it will cover.
bool ReadDrawing(const TIESVGElement& element, QIODevice& stream, TIESVGImage& image, QSizeF& ownSize)
{
    const TIESVGContext& context = element.Context;
    std::atomic<bool> failed = false;
    TIESVGParser parser(ProgressOfPicture(failed, context), context.Nesting + 1);
    parser.ProcessDefines = true;
    const QSizeF pixels = image.Box.size() * IESVGStrokeFactor(element.Transform);
    if (context.Nesting >= DeepestPicture
        || !parser.ParseSVG({}, &stream, image.Picture, IERound(pixels.width()), IERound(pixels.height())))
        return false;
    ownSize = parser.SvgSizeUnspecified() ? QSizeF(image.Picture.Width(), image.Picture.Height())
                                          : QSizeF(parser.SvgWidth(), parser.SvgHeight());
    return true;
}

bool ReadPicture(const TIESVGElement& element, TIESVGImage& image, QSizeF& ownSize)
{
    TIEDecodingBudget* const budget = element.Context.Progress.Budget;
    QByteArray content = IESVGUnpack(ContentOf(element.Node.Reference(), element.Context), element.Context.Progress);
    QBuffer stream(&content);
    stream.open(QIODevice::ReadOnly);
    const int fileType = DetectFileFormat(stream);
    if (fileType == ioSVG)
        return ReadDrawing(element, stream, image, ownSize);
    TZidarUdIO io(image.Picture);
    io.SharedBudget = budget;
    io.OnProgress = [&](int) {
        if (TProgressRec& drawing = element.Context.Progress; !drawing.Report(drawing.Val))
            io.Abort();
    };
    if (fileType == ioUnknown || fileType == ioIEN || !io.LoadFromStream(stream, fileType)) // layers may hold drawings
        return false;
    ownSize = QSizeF(image.Picture.Width(), image.Picture.Height());
    return true;
}

} // namespace

std::optional<TIESVGImage> IESVGReadImage(const TIESVGElement& element)
{
    TIESVGImage image = { {}, IESVGReadBox(element), {} };
    QSizeF own;
    if (!ReadPicture(element, image, own))
        return {};
    image.Box.setSize({ image.Box.width() == 0 ? own.width() : image.Box.width(),
        image.Box.height() == 0 ? own.height() : image.Box.height() });
    if (image.Box.isEmpty())
        return {};
    image.Place = IESVGFitViewBox({ {}, own }, image.Box, element.Node.Attribute(u"preserveAspectRatio"))
                      .mapRect(QRectF({}, own));
    image.Opacity = IESVGReadOpacity(element.Context.Sheet.StyleOf(element.Node)[iespFillOpacity], 1);
    return image;
}
