// Collects the pages of a PDF document (version 1.4) and writes it.
//
//     TIEPDFBuilder pdf;
//     pdf.AddPageWithImage(bitmap, params, progress);
//     pdf.AddText(20, 20, "Draft", 12, TFont());
//     pdf.SaveToStream(stream, { .Title = title });
//
// Places are in points from the top left corner of the page; angles are degrees, counter-clockwise. Pixels wait in a
// temporary file, so that pages take next to no memory. Failures raise EIEException.
#pragma once

#include "imaging/documents/pdf/PdfImages.h"
#include "imaging/drawing/Shapes.h"
#include "imaging/io/registry/ParamTypes.h"
#include "imaging/layers/Layer.h"

#include <QDateTime>

#include <bitset>

class TIEPDFContent;
struct TIOPDFFields;

enum TIEPDFRenderingMode : uint8_t {
    iepdfFillText,
    iepdfStrokeText,
    iepdfFillStroke,
    iepdfInvisibleText // can be found and selected
};
enum TIEPDFEndingCap : uint8_t { iepdfButtCaps, iepdfRoundCaps, iepdfProjectingSqCaps };

struct TIEPDFPaint
{
    TColor LineColor = clBlack; // clNone: no line
    double LineWidth = 1;
    double LineOpacity = 1;
    TColor FillColor = clNone; // clNone: not filled
    double FillOpacity = 1;
};

struct TIEPDFInfo
{
    QString Title = {}, Author = {}, Subject = {}, Keywords = {}, Creator = {}, Producer = {};
    QDateTime CreationDateTime = {}; // none: now

    static TIEPDFInfo Of(const TIOPDFFields& params);
};

class TIEPDFBuilder
{
public:
    TIEPDFBuilder();

    // ---- Pages. A new one becomes the current one, and its index is the answer. An index of -1 appends.
    int AddPage(int paperWidth, int paperHeight, int insertIndex = -1);
    int AddPage(TIOPDFPaperSize size, TIEPageLayout layout, int insertIndex = -1);
    // Paper, margin, placement and compression are the record's; without a paper size the page takes the picture's.
    // A stop in the image leaves no page, and the answer -1.
    int AddPageWithImage(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, int insertIndex = -1);
    int AddPageWithLayers(TIELayerSpan layers, const TIOParams& params, TProgressRec& progress, int insertIndex = -1);
    int AddPageWithLayers(TIELayerSpan layers, int pageWidth, int pageHeight, int pageVertMargin, int pageHorzMargin,
        TProgressRec& progress, int insertIndex = -1);
    int PageCount() const { return int(fPages.size()); }
    int CurrentPageIndex() const { return fPageIndex; }
    void SetCurrentPageIndex(int index);

    // ---- Images. A side of -1 is in proportion to the other. They turn about their middle.
    void AddImage(double x, double y, int width, int height, const TIEBitmap& bitmap, double rotation, double opacity,
        TIOParams& params, TProgressRec& progress);
    void AddImage(double x, double y, int width, int height, const TIEBitmap& bitmap, double rotation, double opacity,
        TIOPDFCompression compression);

    // ---- Text, in the fourteen standard fonts and Windows-1252. (x, y) is its top left corner.
    void AddText(double x, double y, const QString& text, double fontSize, const QString& fontName, double rotation,
        const TIEPDFPaint& paint, TIEPDFRenderingMode mode);
    void AddText(double x, double y, const QString& text, double fontSize, const TFont& font, double rotation = 0,
        double opacity = 1);
    void AddText(const QRect& rect, const QString& text, double fontSize, const TFont& font, double rotation = 0,
        double opacity = 1); // broken into lines

    // ---- Outlines. Break markers split a list of points into several paths.
    void AddLinePath(
        std::span<const TDPoint> points, bool closed, const TIEPDFPaint& paint, TIEPDFEndingCap cap = iepdfButtCaps);
    void AddEllipse(double x1, double y1, double x2, double y2, const TIEPDFPaint& paint);
    void AddShape(double x1, double y1, double x2, double y2, TIEShape shape, int angle, const TIEPDFPaint& paint);

    // ---- Once, at the end
    void SaveToStream(QIODevice& stream, const TIEPDFInfo& info = {});
    void SaveToFile(const QString& fileName, const TIEPDFInfo& info = {});

private:
    friend class TIEPDFContent;
    friend class TIEPDFLayerPage;

    struct TPage
    {
        TIEPDFDictionaryObject* Dictionary;
        TIEPDFStreamObject* Content;
        QSize Size;
    };

    template <typename Object> Object& Register(std::unique_ptr<Object> object = std::make_unique<Object>());
    const TPage& CurrentPage() const;
    TIEPDFImage Encode(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
    void PlaceImage(TIEPDFImage image, const QRectF& box, double rotation, double opacity);
    void AddOnePath(std::span<const TDPoint> points, bool closed, const TIEPDFPaint& paint, TIEPDFEndingCap cap);
    void AddInfo(const TIEPDFInfo& info);
    void AddPageTree();

    // The names of resources, which are made at their first use.
    QByteArray ImageName(TIEPDFImage image);
    QByteArray FontName(const QString& standardName);
    QByteArray OpacityName(bool ofStroke, double opacity);

    std::vector<TIEPDFValue> fIndirectObjects; // by their numbers, from 1
    TIEPDFDictionaryObject& fCatalog;
    TIEPDFDictionaryObject& fResources; // of all pages
    TIEPDFDictionaryObject& fInfo;
    TIEPDFDictionaryObject *fXObjects, *fFontObjects, *fStates; // in the resources
    std::vector<TPage> fPages;
    int fPageIndex = -1;
    int fImageCount = 0; // with soft masks
    QStringList fFonts;
    std::bitset<256> fUsedStrokeTransps, fUsedFillTransps;
    std::shared_ptr<QIODevice> fCache;
};

// The page for a picture: the record's paper, which is turned for a scan of the same paper on its side. As long as it
// is the usual one, which nobody has chosen, a scan keeps the sheet that its resolution tells of, and the paper lies or
// stands as other pictures do.
QSize IEPDFPaperFor(QSize picture, const TIOParams& params);
// Where a picture of so many points goes in the printable area.
QRect IEPDFPictureRect(QSize picture, const QRect& printable, TIOPDFImageOptions options);
