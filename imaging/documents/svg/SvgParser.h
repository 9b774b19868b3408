// Reads Scalable Vector Graphics 1.1 into a bitmap, into layers, or into a list of its elements. Filters, masks,
// clipping paths, patterns and markers are passed over.
//
// What was read before a fault stays in the result. A parser belongs to one thread; any number may work at once.
#pragma once

#include "imaging/documents/svg/SvgTags.h"
#include "imaging/documents/svg/SvgWalk.h"

struct TIESVGHeader
{
    QRectF Place = {}; // in pixels
    QRectF ViewBox = {};
    TColor Background = clNone;
    bool SizeUnspecified = false;
};

class TIESVGParser
{
public:
    TIESVGParser() = default;
    // Reports, stops, fails and spends with the caller's record.
    explicit TIESVGParser(const TProgressRec& progress, int nesting = 0);

    bool ProcessDefines = false; // style elements and gradients count
    TIEProgressEvent OnProgress;

    // ---- From a text, or from a stream where there is one and else from the file
    [[nodiscard]] bool ParseSVG(const QString& content, std::vector<TIESVGTag>& tags, bool convertTags);
    [[nodiscard]] bool ParseSVG(
        const QString& fileName, QIODevice* stream, std::vector<TIESVGTag>& tags, bool convertTags);

    // As ie32RGB, transparent where nothing is. A negative side follows from the other; one of 0 asks for the own size.
    [[nodiscard]] bool ParseSVG(const QString& content, TIEBitmap& bitmap, int importWidth = -1, int importHeight = -1,
        bool maintainAR = true, bool nativePixelFormat = false);
    [[nodiscard]] bool ParseSVG(const QString& fileName, QIODevice* stream, TIEBitmap& bitmap, int importWidth = -1,
        int importHeight = -1, bool maintainAR = true, bool nativePixelFormat = false, bool paramsOnly = false);

    // A layer for each drawable element. How many were added; -1 after a fault.
    [[nodiscard]] int ParseSVG(const QString& content, TIELayerList& layers);
    [[nodiscard]] int ParseSVG(const QString& fileName, QIODevice* stream, TIELayerList& layers);

    // ---- Of the last document
    double SvgX() const { return fHeader.Place.x(); }
    double SvgY() const { return fHeader.Place.y(); }
    double SvgWidth() const { return fHeader.Place.width(); }
    double SvgHeight() const { return fHeader.Place.height(); }
    QRectF SvgViewBox() const { return fHeader.ViewBox; }
    TColor SvgBackground() const { return fHeader.Background; }
    bool SvgSizeUnspecified() const { return fHeader.SizeUnspecified; }
    int SvgTagCount() const { return fSvgTagCount; }
    const QString& SvgTitle() const { return fSvgTitle; }
    const QString& SvgRawContent() const { return fSvgRawFileContent; }
    const QStringList& Definitions() const { return fDefineList; }
    const TIEFailure& Failure() const { return fProgress.Failure ? *fProgress.Failure : fFailure; }
    void Reset();

private:
    struct TOutput
    {
        bool ConvertTags = true;
        std::function<QSizeF(const TProgressRec&)> Begin = {}; // after the header; the size in pixels to fit it into
        TIESVGWalk::TOutput Take = {};
        TIESVGCanvas* Canvas = nullptr;
    };
    QString LoadText(const QString& fileName, QIODevice* stream);
    bool ParseContent(const QString& content, const TOutput& output);
    void Walk(const TOutput& output, TProgressRec& progress);
    void CheckTagCount() const;

    TProgressRec fProgress;
    int fNesting = 0;
    TIEFailure fFailure;
    QString fFolder; // of the file that is being read
    TIESVGHeader fHeader;
    int fSvgTagCount = 0;
    QString fSvgTitle, fSvgRawFileContent;
    QStringList fDefineList;
};

// What was packed with gzip, as far as the budget goes; all else as it is.
QByteArray IESVGUnpack(const QByteArray& content, const TProgressRec& progress);
