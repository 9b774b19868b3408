// A page of layers: outlines and text stay what they are, and only what PDF can't draw so becomes pixels.
#include "imaging/documents/pdf/PdfContent.h"
#include "imaging/documents/pdf/PdfPainting.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/params/PaperSizes.h"
#include "imaging/io/params/Resolution.h"
#include "imaging/layers/LayerMerging.h"
#include "imaging/layers/LayerRendering.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <QPainter>

namespace {

bool HasEffects(const TIELayer& layer)
{
    return layer.SoftShadow.Enabled || layer.InnerGlow.Enabled || layer.AlphaEdgeFeathering > 0
        || layer.FillGradient != gpgNone || layer.TextStyling.FillGradient != gpgNone;
}

// It would look as the paper does.
bool IsBlankBackground(const TIELayer& layer)
{
    const TIEBitmap* bitmap = layer.Bitmap();
    return bitmap && (bitmap->IsEmpty() || (bitmap->GetPixels(0, 0) == TRGB { 255, 255, 255 } && bitmap->IsBlank()));
}

} // namespace

class TIEPDFLayerPage
{
public:
    TIEPDFLayerPage(TIEPDFBuilder& builder, TIELayerSpan layers, const TIOParams& params, TProgressRec& progress)
        : fBuilder(builder)
        , fLayers(layers)
        , fParams(params)
        , fProgress(progress)
        , fPageRect(layers.empty() ? QRect() : IEPageRect(layers))
    { }

    // On paper of a given size the margins are points on each side. Else they are pixels, shared between the sides.
    int Add(QSize paper, QSize margin, int insertIndex)
    {
        const QRect picture = PictureRect();
        const QSize shape = IESizeInSquarePixels(picture.size(), fParams);
        QRectF target;
        if (paper.isEmpty()) {
            const QSize whole = shape + margin;
            paper = QSize(IEPixelsToPoints(whole.width()), IEPixelsToPoints(whole.height())).expandedTo({ 1, 1 });
            target = IEFitTransform(QRect({}, whole), QRect({}, paper))
                         .mapRect(QRectF(QPointF(margin.width(), margin.height()) / 2, shape));
        } else {
            const QRect printable(QPoint(margin.width(), margin.height()), paper - 2 * margin);
            target = IEPDFPictureRect(shape, printable, fParams.PDF_ImageOptions);
        }
        fToPaper = IEFitTransform(picture, target);
        const int index = fBuilder.AddPage(paper.width(), paper.height(), insertIndex);
        AddLayers();
        return index;
    }

    QRect PictureRect() const
    {
        if (!fPageRect.isEmpty())
            return fPageRect;
        return QRect(0, 0, 1, 1) | (fLayers.empty() ? QRect() : IELayersRect(fLayers));
    }

private:
    // A layer that is blended in another way takes all below it into one picture.
    size_t AddBlendedLayers()
    {
        size_t end = fLayers.size();
        while (end > 0 && (!IEIsDrawn(*fLayers[end - 1]) || fLayers[end - 1]->Operation == ielNormal))
            --end;
        if (end > 0)
            AddMerged(0, end, IELayersRect(fLayers));
        return end;
    }

    void AddLayers()
    {
        fProgress.Start(int(fLayers.size()) + 1);
        for (size_t i = AddBlendedLayers(); i < fLayers.size() && fProgress.Step(int(i)); ++i)
            if (IEIsDrawn(*fLayers[i]) && (i > 0 || !IsBlankBackground(*fLayers[i])))
                AddLayer(i);
    }

    void AddLayer(size_t index)
    {
        const TIELayer& layer = *fLayers[index];
        const TIEImageLayer* const image = IEAsImageLayer(layer);
        const QRect paper = fToPaper.inverted().mapRect(QRect({}, fBuilder.CurrentPage().Size));
        const QRect room = layer.Cropped && !fPageRect.isEmpty() ? fPageRect : paper;
        const QRect bounds = IEPixelBounds(layer.Bounds()), area = bounds & room;
        if (area.isEmpty())
            return;
        TIEPDFContent content(fBuilder);
        if (area != bounds) {
            QPainterPath clip;
            clip.addRect((fToPaper * content.FromTopLeft()).mapRect(QRectF(room)));
            content.Clip(clip);
        }
        if (IEMaskOf(fLayers, index) || (image && image->Magnify.Enabled))
            AddMerged(index, index + 1, area);
        else if (HasEffects(layer))
            AddRendered(layer, area);
        else if (image)
            AddImageLayer(*image);
        else
            AddOutlines(layer);
    }

    void AddMerged(size_t first, size_t end, const QRect& area)
    {
        constexpr int Transparent = 0;
        if (area.isEmpty())
            return;
        TIEBitmap pixels;
        IECheckMemory(pixels.Allocate(area.width(), area.height(), ie24RGB, clWhite, Transparent));
        IEDrawLayers(fLayers, first, end, pixels, area.topLeft());
        AddPixels(pixels, QTransform::fromTranslate(area.x(), area.y()), 1);
    }

    void AddRendered(const TIELayer& layer, const QRect& area)
    {
        constexpr double PixelsPerPoint = 3, Finest = 4;
        const double scale = std::clamp(std::round(PixelsPerPoint * fToPaper.m11()), 1.0, Finest);
        const QRect part = IEPixelBounds(area, scale);
        AddPixels(TIEBitmap(IERenderLayer(layer, part, scale)),
            QTransform::fromScale(1 / scale, 1 / scale).translate(part.x(), part.y()), layer.TotalOpacity());
    }

    // The pixels as they are, between the fill and the border.
    void AddImageLayer(const TIEImageLayer& layer)
    {
        const std::unique_ptr<TIELayer> frame = layer.Clone(false);
        frame->SetRect(layer.Rect());
        frame->BorderColor = clNone;
        AddOutlines(*frame);
        if (!layer.Bitmap()->IsEmpty())
            AddPixels(*layer.Bitmap(), layer.BitmapTransform(), layer.TotalOpacity());
        frame->BorderColor = layer.BorderColor;
        frame->FillColor = clNone;
        AddOutlines(*frame);
    }

    void AddOutlines(const TIELayer& layer)
    {
        TIEPDFPaintDevice device(fBuilder, fBuilder.CurrentPage().Size);
        QPainter painter(&device);
        painter.setTransform(fToPaper);
        painter.setOpacity(layer.TotalOpacity());
        layer.Draw(painter);
    }

    void AddPixels(const TIEBitmap& bitmap, const QTransform& place, double opacity)
    {
        TIOParams params;
        params.AssignCompressionInfo(fParams);
        TProgressRec silent = fProgress.Silent();
        TIEPDFImage image = fBuilder.Encode(bitmap, params, silent);
        if (fProgress.Aborted())
            return;
        TIEPDFContent content(fBuilder);
        const QTransform fromUnitSquare(bitmap.Width(), 0, 0, -bitmap.Height(), 0, bitmap.Height());
        content.Transform(fromUnitSquare * place * fToPaper * content.FromTopLeft());
        content.FillOpacity(opacity);
        content.Image(std::move(image));
    }

    TIEPDFBuilder& fBuilder;
    const TIELayerSpan fLayers;
    const TIOParams& fParams;
    TProgressRec& fProgress;
    const QRect fPageRect;
    QTransform fToPaper; // from pixels to points
};

int TIEPDFBuilder::AddPageWithLayers(
    TIELayerSpan layers, const TIOParams& params, TProgressRec& progress, int insertIndex)
{
    TIEPDFLayerPage page(*this, layers, params, progress);
    return page.Add(IEPDFPaperFor(page.PictureRect().size(), params), { params.PDF_PageMargin, params.PDF_PageMargin },
        insertIndex);
}

int TIEPDFBuilder::AddPageWithLayers(TIELayerSpan layers, int pageWidth, int pageHeight, int pageVertMargin,
    int pageHorzMargin, TProgressRec& progress, int insertIndex)
{
    TIOParams params;
    params.PDF_Compression = ioPDF_LZW;
    return TIEPDFLayerPage(*this, layers, params, progress)
        .Add({ pageWidth, pageHeight }, { pageHorzMargin, pageVertMargin }, insertIndex);
}
