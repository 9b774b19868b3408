#include "imaging/documents/svg/SvgParser.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/documents/svg/SvgLayers.h"
#include "imaging/documents/svg/SvgParams.h"
#include "imaging/documents/svg/SvgRendering.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/StreamHelpers.h"

#include <QFileInfo>
#include <QPainter>

namespace {

constexpr double UnspecifiedSide = 600;
constexpr double LargestSide = 1e9;

TIESVGHeader ReadSvgElement(const TIESVGElement& root)
{
    TIESVGHeader header = { IESVGReadBox(root) };
    const TColor own =
        IESVGReadColor(root.Context.Sheet.StyleOf(root.Node)[iespBackground]).value_or(TIESVGColor()).Color;
    header.Background = IESVGParams().ForceBackground != clNone ? IESVGParams().ForceBackground : own;

    const std::optional<QRectF> viewBox = IESVGReadViewBox(root.Node.Attribute(u"viewBox"));
    const double ratio = viewBox ? viewBox->width() / viewBox->height() : 1;
    double width = header.Place.width(), height = header.Place.height();
    if (width < 1)
        width = height >= 1 ? height * ratio : viewBox ? viewBox->width() : 0;
    if (width < 1 && height < 1) {
        width = UnspecifiedSide;
        header.SizeUnspecified = !viewBox;
    }
    if (height < 1)
        height = width / ratio;
    header.Place.setSize({ std::clamp(width, 1.0, LargestSide), std::clamp(height, 1.0, LargestSide) });
    header.ViewBox = viewBox.value_or(QRectF({}, header.Place.size()));
    return header;
}

QSize RenderSize(QSizeF own, int importWidth, int importHeight, bool maintainAR)
{
    QSizeF wanted = own;
    if (importWidth > 0 && importHeight > 0)
        wanted = own.scaled(importWidth, importHeight, maintainAR ? Qt::KeepAspectRatio : Qt::IgnoreAspectRatio);
    else if (importWidth < 0 && importHeight > 0)
        wanted = own * (importHeight / own.height());
    else if (importHeight < 0 && importWidth > 0)
        wanted = own * (importWidth / own.width());
    int width = IERound(wanted.width()), height = IERound(wanted.height());
    for (; std::max(width, height) > std::max(IESVGParams().MaxLayerSize, 1); height /= 2)
        width /= 2;
    return QSize(width, height).expandedTo({ 1, 1 });
}

// The painter works on the bitmap's own memory, with colours that are multiplied by alpha until Finish().
class TRenderBitmap
{
public:
    bool Create(QSize size, TColor background, const TProgressRec& progress)
    {
        if (!IEAllocateDecoded(fBitmap, size.width(), size.height(), ie32RGB, progress))
            return false;
        fImage = QImage(fBitmap.Scanline(0), size.width(), size.height(), qsizetype(fBitmap.RowLen()),
            QImage::Format_ARGB32_Premultiplied);
        fImage.fill(IEQColor(background));
        Painter.begin(&fImage);
        Painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
        return true;
    }

    TIEBitmap& Finish()
    {
        constexpr QRgb TransparentWhite = 0x00FFFFFF;
        Painter.end();
        for (int y = 0; y < fBitmap.Height(); ++y)
            for (QRgb& pixel : std::span(fBitmap.Scanline<QRgb>(y), size_t(fBitmap.Width())))
                pixel = pixel == 0 ? TransparentWhite : qUnpremultiply(pixel);
        return fBitmap;
    }

private:
    TIEBitmap fBitmap;
    QImage fImage;

public:
    QPainter Painter; // ends before the image does
};

// An element that can't be read is left out.
void ForDrawable(const TIESVGElement& element, const std::function<void()>& work)
{
    try {
        if (IESVGIsDrawable(element.Node.Type))
            work();
    } catch (const EIEException&) { }
}

} // namespace

QByteArray IESVGUnpack(const QByteArray& content, const TProgressRec& progress)
{
    constexpr int64_t CostOfByte = 64; // as a tree, at worst
    if (!content.startsWith("\x1F\x8B"))
        return content;
    const int64_t left = progress.Budget ? progress.Budget->Left() : TIEDecodingBudget(content.size()).Left();
    QByteArray unpacked = IEZDecompress(content, left / CostOfByte + 1);
    return IEClaimDecoded(double(unpacked.size() * CostOfByte), progress) ? unpacked : QByteArray();
}

TIESVGParser::TIESVGParser(const TProgressRec& progress, int nesting)
    : fProgress(progress)
    , fNesting(nesting)
{ }

void TIESVGParser::Reset()
{
    fHeader = {};
    fSvgTagCount = 0;
    fSvgTitle.clear();
    fDefineList.clear();
    fFailure = {};
}

QString TIESVGParser::LoadText(const QString& fileName, QIODevice* stream)
{
    QFile file(fileName);
    if (!stream && !IEOpenForReading(file, fProgress))
        return {};
    fFolder = QFileInfo(fileName).path();
    return IESVGLoadText(IESVGUnpack((stream ? *stream : file).readAll(), fProgress));
}

bool TIESVGParser::ParseContent(const QString& content, const TOutput& output)
{
    Reset();
    fSvgRawFileContent = content;
    std::atomic<bool> aborting = false;
    TIEDecodingBudget budget(content.size());
    TProgressRec progress = fProgress;
    progress.Aborting = progress.Aborting ? progress.Aborting : &aborting;
    progress.Failure = progress.Failure ? progress.Failure : &fFailure;
    progress.Budget = progress.Budget ? progress.Budget : &budget;
    progress.OnProgress = OnProgress ? OnProgress : progress.OnProgress;
    const bool isRead = IERunGuarded(progress, [&] { Walk(output, progress); });
    fFolder.clear();
    return isRead;
}

void TIESVGParser::Walk(const TOutput& output, TProgressRec& progress)
{
    const TIESVGDocument document(fSvgRawFileContent);
    if (!document.Root()) {
        progress.AbortDamaged(QStringLiteral("it holds no drawing"));
        return;
    }
    const TIESVGStyleSheet sheet(document, ProcessDefines);
    const TIESVGContext context = { document, sheet, progress, fFolder, fNesting };
    fHeader = ReadSvgElement({ {}, context, *document.Root() });
    const QRectF target({}, output.Begin ? output.Begin(progress) : fHeader.ViewBox.size());
    if (progress.Aborted())
        return;

    TIESVGWalk walk(
        context, output.ConvertTags,
        [&](const TIESVGElement& element, const TIESVGSurroundings& around) {
            if (output.Take)
                output.Take(element, around);
            ++fSvgTagCount;
        },
        output.Canvas);
    walk.Run(
        { .Transform = IESVGFitViewBox(fHeader.ViewBox, target, document.Root()->Attribute(u"preserveAspectRatio")),
            .Reference = fHeader.ViewBox.size() });
    fSvgTitle = walk.Title;
    fDefineList = walk.Definitions;
    if (progress.Aborted())
        return;
    if (!document.Error().isEmpty())
        progress.AbortDamaged(document.Error());
    else if (fSvgTagCount == 0)
        progress.AbortDamaged(QStringLiteral("it holds no drawing"));
}

void TIESVGParser::CheckTagCount() const
{
    if (fSvgTagCount >= IESVGParams().MaxTagCount)
        throw EIEException("Max tag count exceeded");
}

bool TIESVGParser::ParseSVG(const QString& content, std::vector<TIESVGTag>& tags, bool convertTags)
{
    tags.clear();
    return ParseContent(
        content, { convertTags, {}, [&](const TIESVGElement& element, const TIESVGSurroundings& around) {
                      CheckTagCount();
                      tags.push_back(IESVGTagOf(element, around));
                  } });
}

bool TIESVGParser::ParseSVG(const QString& content, TIEBitmap& bitmap, int importWidth, int importHeight,
    bool maintainAR, bool nativePixelFormat)
{
    TRenderBitmap render;
    TIESVGCanvas canvas(render.Painter);
    const auto begin = [&](const TProgressRec& progress) {
        const QSize size = RenderSize(fHeader.Place.size(), importWidth, importHeight, maintainAR);
        return render.Create(size, fHeader.Background, progress) ? size : QSize();
    };
    const auto draw = [&](const TIESVGElement& element, const TIESVGSurroundings&) {
        if (element.Style.IsVisible())
            ForDrawable(element, [&] { IESVGRenderTag(element, canvas); });
    };
    const bool isRead = ParseContent(content, { true, begin, draw, &canvas });
    if (!render.Painter.isActive())
        return false;
    bitmap.SwitchTo(render.Finish());
    if (!nativePixelFormat) {
        if (fHeader.SizeUnspecified)
            bitmap.AutoCrop();
        bitmap.SynchronizeRGBA(true);
    }
    return isRead;
}

int TIESVGParser::ParseSVG(const QString& content, TIELayerList& layers)
{
    const size_t before = layers.size();
    const auto add = [&](const TIESVGElement& element, const TIESVGSurroundings&) {
        CheckTagCount();
        ForDrawable(element, [&] {
            if (std::unique_ptr<TIELayer> layer = IESVGTagToLayer(element))
                layers.push_back(std::move(layer));
        });
    };
    const auto begin = [&](const TProgressRec&) { return fHeader.Place.size(); };
    return ParseContent(content, { true, begin, add }) ? int(layers.size() - before) : -1;
}

bool TIESVGParser::ParseSVG(const QString& fileName, QIODevice* stream, std::vector<TIESVGTag>& tags, bool convertTags)
{
    return ParseSVG(LoadText(fileName, stream), tags, convertTags);
}

bool TIESVGParser::ParseSVG(const QString& fileName, QIODevice* stream, TIEBitmap& bitmap, int importWidth,
    int importHeight, bool maintainAR, bool nativePixelFormat, bool paramsOnly)
{
    const QString content = LoadText(fileName, stream);
    return paramsOnly ? ParseContent(content, { .ConvertTags = false })
                      : ParseSVG(content, bitmap, importWidth, importHeight, maintainAR, nativePixelFormat);
}

int TIESVGParser::ParseSVG(const QString& fileName, QIODevice* stream, TIELayerList& layers)
{
    return ParseSVG(LoadText(fileName, stream), layers);
}
