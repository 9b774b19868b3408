#include "imaging/documents/pdf/PdfPainting.h"

#include "imaging/documents/pdf/PdfContent.h"
#include "imaging/documents/pdf/PdfFonts.h"

#include <QPaintEngine>
#include <QPainter>

namespace {

TColor ColorOf(const QColor& color)
{
    return IEMakeColor(uint8_t(color.red()), uint8_t(color.green()), uint8_t(color.blue()));
}

void PutLineStyle(TIEPDFContent& content, const QPen& pen)
{
    const Qt::PenCapStyle cap = pen.capStyle();
    const Qt::PenJoinStyle join = pen.joinStyle();
    content.LineCap(cap == Qt::FlatCap ? iepdfButtCaps : cap == Qt::RoundCap ? iepdfRoundCaps : iepdfProjectingSqCaps);
    content.Put(join == Qt::RoundJoin ? "\n1 j" : join == Qt::BevelJoin ? "\n2 j" : "\n0 j");
    if (pen.style() == Qt::SolidLine)
        return;
    content.Put("\n[");
    for (const double length : pen.dashPattern())
        content.Put(IEPDFNumber(length * pen.widthF()) + ' ');
    content.Put("] 0 d");
}

// Keeps no state: each thing is drawn with what the painter has then.
class TEngine : public QPaintEngine
{
public:
    explicit TEngine(TIEPDFBuilder& builder)
        : QPaintEngine(AllFeatures)
        , fBuilder(builder)
    { }

    bool begin(QPaintDevice*) override { return true; }
    bool end() override { return true; }
    Type type() const override { return User; }
    void updateState(const QPaintEngineState&) override { }
    void drawPixmap(const QRectF&, const QPixmap&, const QRectF&) override { }

    void drawPath(const QPainterPath& path) override { Draw(path, painter()->pen(), painter()->brush()); }

    using QPaintEngine::drawPolygon;
    void drawPolygon(const QPointF* points, int count, PolygonDrawMode mode) override
    {
        QPainterPath path;
        path.setFillRule(mode == WindingMode ? Qt::WindingFill : Qt::OddEvenFill);
        path.addPolygon(QList<QPointF>(points, points + count));
        if (mode != PolylineMode)
            path.closeSubpath();
        Draw(path, painter()->pen(), mode == PolylineMode ? QBrush() : painter()->brush());
    }

    // Fonts that readers don't have keep their look as outlines; unseen text lies on those, so that it can be found.
    void drawTextItem(const QPointF& origin, const QTextItem& item) override
    {
        const QFont font = item.font();
        const TFontStyles style = (font.bold() ? fsBold : 0) | (font.italic() ? fsItalic : 0);
        const bool isEncodable = IEIsWinAnsi(item.text());
        const bool isStandard = isEncodable && !IEPDFStandardFontName(font.family(), style, false).isEmpty();
        if (!isStandard)
            QPaintEngine::drawTextItem(origin, item);
        if (!isEncodable)
            return;
        const QColor color = painter()->pen().color();
        TIEPDFContent content(fBuilder);
        Prepare(content);
        content.Transform({ 1, 0, 0, -1, origin.x(), origin.y() });
        content.Fill(ColorOf(color), OpacityOf(color));
        content.Text(item.text(), IEPDFStandardFontName(font.family(), style, true), font.pixelSize(),
            isStandard ? iepdfFillText : iepdfInvisibleText);
    }

private:
    double OpacityOf(const QColor& color) const { return double(color.alphaF()) * painter()->opacity(); }

    void Prepare(TIEPDFContent& content) const
    {
        content.Transform(painter()->transform() * content.FromTopLeft());
        if (painter()->hasClipping())
            content.Clip(painter()->clipPath());
    }

    void Draw(const QPainterPath& path, const QPen& pen, const QBrush& brush)
    {
        const bool fills = brush.style() != Qt::NoBrush, strokes = pen.style() != Qt::NoPen;
        if (path.isEmpty() || (!fills && !strokes))
            return;
        TIEPDFContent content(fBuilder);
        Prepare(content);
        if (fills)
            content.Fill(ColorOf(brush.color()), OpacityOf(brush.color()));
        if (strokes) {
            content.Stroke(ColorOf(pen.color()), OpacityOf(pen.color()), pen.widthF());
            PutLineStyle(content, pen);
        }
        content.Path(path);
        content.Put(!fills ? "\nS" : strokes ? "\nB" : "\nf");
        if (fills && path.fillRule() == Qt::OddEvenFill)
            content.Put("*");
    }

    TIEPDFBuilder& fBuilder;
};

} // namespace

TIEPDFPaintDevice::TIEPDFPaintDevice(TIEPDFBuilder& builder, QSize pageSize)
    : fEngine(std::make_unique<TEngine>(builder))
    , fPageSize(pageSize)
{ }

TIEPDFPaintDevice::~TIEPDFPaintDevice() = default;

int TIEPDFPaintDevice::metric(PaintDeviceMetric metric) const
{
    switch (metric) {
    case PdmWidth:
        return fPageSize.width();
    case PdmHeight:
        return fPageSize.height();
    case PdmDpiX:
    case PdmDpiY:
    case PdmPhysicalDpiX:
    case PdmPhysicalDpiY:
        return 72;
    case PdmDepth:
        return 32;
    case PdmDevicePixelRatio:
        return 1;
    case PdmDevicePixelRatioScaled:
        return int(devicePixelRatioFScale());
    default:
        return 0;
    }
}
