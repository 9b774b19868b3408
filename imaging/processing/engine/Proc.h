// The processing engine of one image: the frame in which every operation runs, with undo and redo.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/ResampleFilter.h"
#include "imaging/bitmap/Task.h"
#include "imaging/processing/engine/OperationCodes.h"
#include "imaging/processing/engine/UndoStore.h"
#include "imaging/processing/pixels/Area.h"

#include <QPoint>
#include <QRect>

#include <functional>
#include <optional>
#include <vector>

class QWidget;
class TIEImageEffect;
class TIEImageEffectsList;
class TIEMask;
class TIEProcView;
class TPreviewEffects;

// The operations' own types are only declared here; whoever names a value includes that operation's header.
enum TFlipDir : uint8_t;
enum TIECompareMethod : uint8_t;
enum TIEDitherType : uint8_t;
enum TIEMedFilType : uint8_t;
enum TIEPaletteType : uint8_t;
struct TGraphFilter;
struct THistogramItem;
struct TIEImageEquality;
enum TIEAntialiasMode : uint8_t;
enum TIECmpMode : uint8_t;
enum TIEEncryptionAlgorithm : uint8_t;
enum TIEFtImageType : uint8_t;
enum TIEThreshMode : uint8_t;
class TIEFtImage;
struct TIE3DLutArray;
struct TIEPencilStyle;
enum TIECopyPasteType : uint8_t;
enum TIEGDIPlusGradient : uint8_t;
enum TIEGradientDir : uint8_t;
enum TIEWeighting : uint8_t;
struct TFont;
struct TIETextFrame;
enum TIECropAlgorithm : uint8_t;
enum TIEDeinterlaceMode : uint8_t;
enum TIEShadowPosition : uint8_t;
enum TIEShape : uint8_t;
struct TDPoint;
struct TIECardPose;
struct TIEDensityHistogram;
struct TIEQuadCoords;
struct TIERadialPolynomial;
enum TIETransitionTiming : uint8_t;
enum TIETransitionType : uint8_t;
class TIETransitionEffects;
struct TIETransitionParams;

// Options of the previews dialog. Values are added up.
enum TPRPreviewsParam : uint8_t {
    prppDefaultLockPreview = 1, // the result doesn't follow the controls until the user unlocks it
    prppShowResetButton = 2,
    prppHardReset = 4, // Reset brings the defaults, not what the dialog was opened with
    prppResetSelectedTab = 8, // Reset leaves the other pages alone
    prppSingleEffectOnly = 16 // no Apply button, which stacks effects in one run
};
using TPRPreviewsParams = uint8_t;

// What an operation works on: a rectangle of a bitmap.
struct TIEProcArea : TIEArea
{
    TIEBitmap* Bitmap = nullptr; // the image, or the selected part cut out of it
    const TIEMask* Mask = nullptr;
    std::shared_ptr<const TIEMask> Rectangle; // the mask of a selection without a view
    std::unique_ptr<TIEBitmap> Extracted;
};

class TZidarUdProc
{
public:
    TZidarUdProc(); // with an empty image of its own
    explicit TZidarUdProc(TIEProcView* owner); // attached to the view, with automatic undo
    explicit TZidarUdProc(TIEBitmap& bitmap);
    explicit TZidarUdProc(QImage& image);
    virtual ~TZidarUdProc();
    TZidarUdProc(const TZidarUdProc&) = delete;
    TZidarUdProc& operator=(const TZidarUdProc&) = delete;

    // ---- The image worked on. Attaching one thing ends the attachment to another.
    void SetAttachedZidarUd(TIEProcView* view);
    void SetAttachedIEBitmap(TIEBitmap* bitmap);
    void SetAttachedBitmap(QImage* image);
    TIEProcView* AttachedZidarUd() const { return fZidarUdView; }
    QImage* AttachedBitmap() const { return fBitmap; }
    TIEBitmap& IEBitmap() { return *fIEBitmap; }

    static QString ZidarUdVersion() { return QStringLiteral("15.0.0"); }

    TColor Background() const;
    void SetBackground(TColor color);

    // A selection rectangle for images without a view; right and bottom exclusive.
    bool Selected() const;
    void SetSelected(bool selected) { fSelected = selected; }
    QRect SelectedRect(); // clipped to the image
    void SetSelectedRect(int left, int top, int right, int bottom);

    bool AutoUndo = false; // every operation saves the image first
    bool AutoConvertFormat = true; // an image whose format an operation doesn't take is converted
    int UndoLimit = 1;
    int MViewIndex = -1; // image of the thumbnail grid that owns the engine

    TIEProgressEvent OnProgress;
    std::function<void()> OnFinishWork;
    std::function<void(TIEUndoSource)> OnSaveUndo; // an undo entry was stored
    // Before an entry is restored; answering true says that the handler has restored it.
    std::function<bool(bool isUndo, TIEUndoSource source, const TIEUndoObject& object, int mviewIndex)> OnUndoRedo;

    // ---- The frame of an operation
    void CheckBitmapAvailable(); // raises "Active layer does not contain a bitmap"
    bool PrepareBitmap(TIEPixelFormats allowed, bool checkAvailable);
    void CheckNotChannel(); // raises "Method unsupported for this channel"
    bool GetReSel(int& x1, int& y1, int& x2, int& y2, const TIEMask*& mask);
    bool GetReSel(int& x1, int& y1, int& x2, int& y2, std::span<const QPoint>& polygon, const TIEMask*& mask);

    // Each runs `work` with all that surrounds an operation: format, undo entry, task, refresh and the end of work.
    // False: the image's format isn't accepted, and `work` didn't run. When `work` throws, the task and both lists
    // stay as they were and the image is put back from its undo copy, where one was made; so a worker takes all its
    // memory before it changes a pixel.
    using TSelectionWork = std::function<void(TIEBitmap& bitmap, const TIEProcArea& area)>;
    using TAnalysisWork = std::function<void(const TIEBitmap& bitmap, const TIEProcArea& area)>;
    bool ProcessSelection(const QString& opName, const TIEOperation& operation, TIEPixelFormats allowed,
        const TSelectionWork& work, bool extractRegion = true);
    bool AnalyseSelection(TIEPixelFormats allowed, const TAnalysisWork& work); // never changes the image
    bool AnalyseWholeImage(TIEPixelFormats allowed, const std::function<void(const TIEBitmap&)>& work);
    // For a worker that takes a whole bitmap: it gets the selection's bounding box.
    bool ProcessRegion(const QString& opName, const TIEOperation& operation, TIEPixelFormats allowed,
        const std::function<void(TIEBitmap&)>& work);
    // Whatever is selected. Without a name there is no undo entry.
    bool ProcessWholeImage(const QString& opName, const TIEOperation& operation, TIETask task,
        const std::function<void(TIEBitmap&)>& work);
    bool ProcessWholeImage(const QString& opName, const TIEOperation& operation, TIETask task, TIEPixelFormats allowed,
        const std::function<void(TIEBitmap&)>& work); // undo gives back the format too

    // The two halves of the first two, for work that can't be put into one function.
    bool BeginImageProcessing(
        TIEPixelFormats allowed, TIEProcArea& area, const QString& opName, int opId, bool extractRegion = true);
    void EndImageProcessing(TIEProcArea& area);
    bool BeginImageAnalysis(TIEPixelFormats allowed, TIEProcArea& area);
    void EndImageAnalysis(TIEProcArea& area) { area.Extracted.reset(); }

    void Update(QRect part = {}); // the image changed, all of it or there
    virtual void FinishWork();
    void SetProgressTask(TIETask task);
    TIETask ProgressTask() const { return fProgressTask; }
    int GetDefaultDpiX(); // what a new image made here should carry
    int GetDefaultDpiY();

    // ---- Undo and redo. Position 0 is the newest entry.
    bool CanUndo() const { return fUndoList.Count() > 0; }
    bool CanRedo() const { return fRedoList.Count() > 0; }
    int UndoCount() const { return fUndoList.Count(); }
    int RedoCount() const { return fRedoList.Count(); }
    QString UndoCaption(int position) const { return InfoAt(fUndoList, position).Caption; }
    QString RedoCaption(int position) const { return InfoAt(fRedoList, position).Caption; }
    void SetUndoCaption(int position, const QString& caption);
    TIEUndoStoreInfo GetUndoInfo(int position, int* undoIndex = nullptr) const;
    TIEUndoStoreInfo GetRedoInfo(int position, int* redoIndex = nullptr) const;

    void SaveUndo(TIEUndoSource source = ieuImage, bool clearRedo = true);
    void SaveUndo(const QString& caption, TIEUndoSource source, bool clearRedo, int operation,
        const TIEBitmap* undoBitmap = nullptr);
    void SaveUndoStep(const QString& caption, TIEUndoSource source, int operation, std::unique_ptr<TIEUndoStep> step);
    // One entry for all that `change` does, which `before` can take back. After a failure it has.
    void ChangeAtOnce(const QString& caption, int operation, std::unique_ptr<TIEUndoStep> before,
        const std::function<void()>& change);
    void SaveUndoCaptioned(const QString& caption, TIEUndoSource source = ieuImage);
    void SaveRedo(TIEUndoSource source = ieuImage) { SaveRedoCaptioned({}, source); }
    void SaveRedoCaptioned(const QString& caption, TIEUndoSource source = ieuImage);

    void Undo(bool autoUndoRedo = true) { UndoAt(0, autoUndoRedo); }
    void Redo(bool autoUndoRedo = true) { RedoAt(0, autoUndoRedo); }
    void UndoAt(int position, bool autoUndoRedo = true);
    void RedoAt(int position, bool autoUndoRedo = true);
    void UndoRect(int x1, int y1, int x2, int y2); // from the newest saved image; corners inclusive

    void ClearUndo() { ClearUndoAt(0); }
    void ClearRedo() { ClearRedoAt(0); }
    void ClearUndoAt(int position) { fUndoList.ClearAt(fUndoList.Count() - 1 - position); }
    void ClearRedoAt(int position) { fRedoList.ClearAt(fRedoList.Count() - 1 - position); }
    void ClearAllUndo() { fUndoList.ClearAll(); }
    void ClearAllRedo() { fRedoList.ClearAll(); }
    void ClearUndoOfLayer(int layerIndex);

    TIELocation UndoLocation() const { return fUndoLocation; }
    void SetUndoLocation(TIELocation location); // another place drops the newest entry

    // ---- Geometry
    void Flip(TFlipDir direction);
    // Degrees, counter-clockwise; -1 is the engine's own background, clNone leaves new corners transparent.
    void Rotate(double angle); // by three shears
    void Rotate(double angle, TIEAntialiasMode mode, TColor background = -1);
    void Rotate(double angle, bool antiAlias, TIEAntialiasMode mode, TColor background = -1);
    // Turns, and cuts off the new corners. `rate` is a page's width by its height, and counts at 45 degrees only.
    void RotateAndCrop(double angle, TIEAntialiasMode mode, double rate, TIECropAlgorithm algorithm);
    void RotateAndCrop(double angle, bool antiAlias, TIEAntialiasMode mode, double rate); // a page

    // ---- Size and cropping
    // A side of -1 follows the other in proportion, one of 0 stays. A background of -1 is the engine's own.
    void Resample(int newWidth, int newHeight, TResampleFilter filter = rfNone, bool maintainAspectRatio = false);
    void Resample(double scaleBy, TResampleFilter filter);
    void ResampleTo(
        TIEBitmap& dest, int destWidth, int destHeight, TResampleFilter filter, bool maintainAspectRatio = false);
    void ImageResize(int newWidth, int newHeight, TIEHAlign horizontal = iehLeft, TIEVAlign vertical = ievTop,
        int fillAlpha = 255, TColor background = -1);
    void ImageResize(int addLeft, int addTop, int addRight, int addBottom, int fillAlpha = 255, TColor background = -1);
    // Here rectangles name their last column and row; they may reach outside the image.
    void Crop(int x1, int y1, int x2, int y2, TColor fillColor = -1);
    void Crop(const QRect& rect, TColor fillColor = -1);
    void Crop(const QRect& rect, double rotation, TIEAntialiasMode mode);
    void Crop(const std::vector<TDPoint>& quadrilateral); // seen in perspective; clockwise from the top left
    // What lies outside the shape becomes `fillColor`, or with clNone transparent.
    void Crop(int x1, int y1, int x2, int y2, TIEShape shape, TColor fillColor = clNone, bool adjustAspectRatio = false,
        int angle = 0, int shapeModifier = 0, bool antiAlias = true);
    // These answer the rectangle of the content. A background of clNone is estimated.
    QRect AutoCrop(
        int tolerance, TRGB background, bool doCrop = true, bool innerCrop = false, double cropThreshold = 0);
    QRect AutoCrop(
        int tolerance, TColor background, bool doCrop = true, bool innerCrop = false, double cropThreshold = 0);
    QRect AutoCrop2(double borderRate, bool doCrop = true);
    QRect CropTransparentBorder(); // no undo entry
    void MakeTile(int columns, int rows);
    // nullptr is the engine's image. Answers the overlap that was removed; no undo entry.
    int JoinBitmaps(const TIEBitmap* source1, const TIEBitmap* source2, bool joinVertically, TColor background,
        bool stripOverlap = false, double minEquality = 0.99, bool exhaustive = false, double coverage = 1);

    // ---- Distortions
    void BumpMapping(int lightX, int lightY, int lampX, int lampY, int keptPercent, TRGB color);
    void Lens(int cx, int cy, int width, int height, double refraction);
    void Wave(int amplitude, int waveLength, int phase, bool reflective);
    void RadialStretch(
        const TIERadialPolynomial& red, const TIERadialPolynomial& green, const TIERadialPolynomial& blue);
    void PerspectiveDraw(const TIEBitmap& source, const TIEQuadCoords& quad, int alphaMin = -1, int alphaMax = -1,
        bool mergeAlpha = false);
    // The card is the source fitted into the pose's size, or scaled. Answers its corners.
    TIEQuadCoords ProjectDraw(const TIEBitmap& source, const TIECardPose& pose, int specularAlphaMin = -1,
        int specularAlphaMax = -1, bool mergeAlpha = false);
    TIEQuadCoords ProjectDraw(const TIEBitmap& source, double scale, const TIECardPose& pose, int specularAlphaMin = -1,
        int specularAlphaMax = -1, bool mergeAlpha = false);

    // ---- Tone
    void Negative(TIEChannels channels = 0); // none: all
    void IntensityRGBAll(int red, int green, int blue);
    void Contrast(double amount);
    void GammaCorrect(double gamma, TIEChannels channels = iecRed | iecGreen | iecBlue);
    void AdjustLevels(int shadow, int midTone, int highlight, int outShadow = 0, int outHighlight = 255);
    void Threshold(TRGB downLimit, TRGB upLimit, TRGB downValue, TRGB upValue);
    void Threshold(int low, int high, bool red, bool green, bool blue) { Threshold2(low, high, red, green, blue); }
    void Threshold2(int low, int high, bool red, bool green, bool blue);
    void HistEqualize(TRGB low, TRGB high);
    void HistAutoEqualize();

    // ---- Colour
    void HSLvar(int hue, int saturation, int lightness);
    void HSVvar(int hue, int saturation, int value);
    void ConvertToGray();
    void ConvertToSepia(int depth = 20);
    void Merge(const TIEBitmap& source, int percentKept);
    void Merge(const QImage& source, int percentKept);
    void Merge(const TIEBitmap& source, const TIEBitmap& mask);
    void CastColorRange(TRGB beginColor, TRGB endColor, TRGB castColor);
    void CastColorRange(TColor beginColor, TColor endColor, TColor castColor);
    void CastColorRange(TRGB oldColor, TRGB newColor, int tolerance);
    int MatchHSVRange(int hueBegin, int hueEnd, int satBegin, int satEnd, int valBegin, int valEnd,
        bool colorizeMatched, TRGB matchColor, bool colorizeNonMatched, TRGB nonMatchColor);

    // ---- Channels and pixel formats
    // Channels as gray pictures of the whole image; nullptr where its format isn't accepted.
    std::unique_ptr<TIEBitmap> GetRGBChannel(TIEChannel channel, double& percent, TIEPixelFormat format = ie24RGB);
    std::unique_ptr<TIEBitmap> GetRGBChannel(TIEChannel channel, TIEPixelFormat format = ie24RGB);
    std::unique_ptr<TIEBitmap> GetRGBChannel(int byte); // 0 is blue
    void GetRGBChannel(TIEBitmap* red, TIEBitmap* green, TIEBitmap* blue, TIEPixelFormat format);
    void GetRGBChannel(TIEBitmap* red, TIEBitmap* green, TIEBitmap* blue, TIEBitmap* alpha, TIEPixelFormat format);
    void GetRGBChannelAll(TIEBitmap* r, TIEBitmap* g, TIEBitmap* b) { GetRGBChannel(r, g, b, ie24RGB); }
    std::unique_ptr<TIEBitmap> GetHSVChannel(int channel);
    void GetHSVChannel(TIEBitmap* hue, TIEBitmap* saturation, TIEBitmap* value);
    void GetHSVChannelAll(TIEBitmap* h, TIEBitmap* s, TIEBitmap* v) { GetHSVChannel(h, s, v); }
    std::unique_ptr<TIEBitmap> GetCMYKChannels(int channel);
    void GetCMYKChannels(TIEBitmap* c, TIEBitmap* m, TIEBitmap* y, TIEBitmap* k);
    void SetFromRGBChannels(const TIEBitmap& red, const TIEBitmap& green, const TIEBitmap& blue);
    void SetFromRGBChannels(TIEChannel channel, const TIEBitmap& picture);
    // Below 3 colours the image gets 1 bit, with ieDithering and up to 256 a palette; above 1024 it stays.
    void ConvertTo(int numColors, TIEDitherMethod method = ieOrdered);
    bool ConvertTo(TIEPixelFormat format, TIEPaletteType palette, TIEDitherType dither, bool checkOnly = false);
    bool ConvertTo(TIEPixelFormat format, std::span<const TRGB> palette, TIEDitherType dither, bool checkOnly = false);
    void ConvertToPalette(int numColors, std::span<TRGB> outPalette, TIEDitherMethod method = ieOrdered);
    void ConvertToBWOrdered(bool allowAlpha = false);
    int ConvertToBWThreshold(int threshold = -1, bool allowAlpha = false); // answers the one that was used
    void ConvertTo24Bit(); // of 1-bit images only

    // ---- Filters
    void Blur(double radius); // Gaussian
    void Convolve(std::span<const double> kernel, int kernelWidth, int kernelHeight, double factor);
    void ApplyFilter(const TGraphFilter& filter);
    void ApplyFilterPreset(int index);
    void MedianFilter(int windowX = 5, int windowY = 5, int brightness = 50, int contrast = 50, int multiplier = 1,
        int threshold = 50, TIEMedFilType type = {});
    void WallisFilter(int winWidth = 2, int winHeight = 2, int mean = 50, int stDev = 50, int inGain = 50,
        int edge = 10, int limit = 50, bool thresholding = false);

    // ---- Morphology and noise
    void Maximum(int windowSize); // the window's radius
    void Minimum(int windowSize);
    void Opening(int windowSize);
    void Closing(int windowSize);
    // A noise colour of 0 or 1 makes the image black and white and means that bit; any other means every colour.
    void RemoveIsolatedPixels(int noiseColor, int pixelsCount, bool checkDiagonals = true);
    void RemoveNoise(int iterations = 2, bool invertImage = false); // makes the image black and white
    void PaintMark(int frequency, TRGB color);
    void Deinterlace(TIEDeinterlaceMode mode);
    void ConvertToBW_FloydSteinberg(bool allowAlpha = false);
    void EdgeDetect_Sobel();
    void EdgeDetect_ShenCastan(
        double ratio = 0.99, double smooth = 0.9, int windowSize = 7, int thinFactor = 0, bool doHysteresis = true);

    // ---- Alpha and shadows
    TRGB GuessChromaKeyColor(double* tolerance = nullptr); // of the selection, where there is one
    // The key's place counts within the selection; (-1, -1) has it guessed.
    void RemoveChromaKey(int keyX, int keyY, double tolerance, int saturation = 30, int featherEdges = 0,
        int hueReduction = 0, bool removeNoise = false);
    void RemoveChromaKey(TRGB key, double tolerance, int saturation = 30, int featherEdges = 0, int hueReduction = 0,
        bool removeNoise = false);
    void SetTransparentColors(TRGB minColor, TRGB maxColor, int alpha);
    void SetTransparentColors(TColor minColor, TColor maxColor, int alpha);
    void SetTransparentColors(TRGB color, int tolerance, int alpha);

    void AddSoftShadow(double radius, int offsetX, int offsetY, bool adaptSize = true, TColor shadowColor = clBlack,
        int intensity = 100, int bgAlphaThreshold = 0);
    void AddSoftShadow(double radius, int offset, TIEShadowPosition position, bool adaptSize = true,
        TColor shadowColor = clBlack, int intensity = 100, int bgAlphaThreshold = 0);
    void AddInnerShadow(double radius, int offsetX, int offsetY, TColor shadowColor = clBlack);
    void RoundImage(int roundWidth, int roundHeight);

    // ---- Fills, text and drawing
    void Clear(); // with the background, as the next
    void ClearSel(bool clearAlpha = false, uint8_t alpha = 0);
    void CropSel(bool transparencyOnly = false, TColor fillColor = clNone);
    void PaintPenMarker(int x, int y, int width, TColor color, TColor background, int tolerance); // without undo

    void Fill(TRGB fillColor, double opacity = 1);
    void Fill(TColor fillColor, double opacity = 1);
    void GradientFill(TColor startColor, TColor endColor, TIEGradientDir direction, TIEWeighting weighting = {});
    void GradientFill(TColor startColor, TColor endColor, TIEGDIPlusGradient direction);
    void AlphaFill(uint8_t value);
    void AlphaFill(uint8_t startValue, uint8_t endValue, TIEGradientDir direction, TIEWeighting weighting = {});
    // The selection doesn't limit a text. For x and y these stand for places; the margin is a twentieth of the image.
    static constexpr int TextAtMargin = -901, TextCentered = -902, TextAtFarMargin = -903, TextAtFarEdge = -904;
    // Each answers the box around the turned text. An empty name and a size of 0 are those of the default font.
    QRect TextOut(int x, int y, const QString& text, const TFont& font, int angle = 0, bool antiAlias = true,
        bool autoEnlarge = false, bool measureOnly = false);
    QRect TextOut(int x, int y, const QString& text, const QString& fontName, int fontSize, TColor fontColor,
        uint8_t fontStyles, int angle = 0, bool antiAlias = true, bool autoEnlarge = false, bool measureOnly = false);
    QRect TextOut(const QRect& rect, const QString& text, const TFont& font, int angle = 0, bool measureOnly = false);
    QRect TextOut(const QRect& rect, const QString& text, const QString& fontName, int fontSize, TColor fontColor,
        uint8_t fontStyles, int angle = 0, bool measureOnly = false);
    // A width or height of 0 is what the text needs. The frame's angle counts counter-clockwise here.
    QSize TextOutEx(int x, int y, int width, int height, const QString& text, const TFont& font,
        const TIETextFrame& frame, bool antiAlias = true, bool calculateOnly = false);

    // ---- Enhancement
    // Points count from the corner of the selection's bounding box, here and in the next four groups.
    void WhiteBalance_Coef(double red, double green, double blue);
    void WhiteBalance_GrayWorld();
    void WhiteBalance_WhiteAt(int whiteX, int whiteY);
    void WhiteBalance_AutoWhite();
    void AdjustGainOffset();
    void AutoEnhance1(int subsampledSize = 60, int slope = 20, int cut = 25, int neighbour = 2); // colour equalisation
    void AutoEnhance2( // retinex
        int scaleCount = 3, int scaleCurve = 2, double variance = 1.8, int scaleHigh = 200, bool luminance = true);
    void AutoEnhance3(double gamma = 0.35, int saturation = 80); // local adaptation
    void Sharpen(int intensity = 10, int neighbourhood = 4);
    void AutoSharp(int intensity = 68, double rate = 0.035);
    void UnsharpMask(double radius, double amount = 1, double threshold = 0.05);
    void RemoveRedEyes();

    // ---- Adjustments
    void Contrast2(double amount);
    void Contrast3(int change, int midpoint, bool doRed = true, bool doGreen = true, bool doBlue = true);
    void Intensity(int loLimit, int hiLimit, int change, bool useAverageRGB, bool doRed = true, bool doGreen = true,
        bool doBlue = true);
    void AdjustBrightnessContrastSaturation(int brightness, int contrast, int saturation);
    void AdjustLumSatHistogram(double saturation, double luminance);
    void AdjustSaturation(int amount); // -100 is gray
    void AdjustTint(int amount); // degrees; the other two leave some colours as they are
    void AdjustTint(int amount, TRGB fixedColorStart, TRGB fixedColorEnd);
    void AdjustTint(int amount, QPoint fixedColorPos);
    void AdjustTemperature(int temperature); // kelvin
    void Colorize(int hue, int saturation, double luminosity);
    void MapGrayToColor(std::span<const TRGB> map);
    void ApplyCubeLUT(const TIE3DLutArray& lut3D, bool interpolate = true);
    void ApplyCubeLUT(const QString& lutFile, bool interpolate = true);
    void ShiftChannel(int offsetX, int offsetY, TIEChannel channel, int fillValue);
    void DisposeChannels(const QString& newDispo); // "BGR" changes nothing
    void ConvertToBWLocalThreshold(int winSize, TIEThreshMode mode, int offset, bool allowAlpha = false);

    // ---- Artistic effects
    void MotionBlur(double angle, int radius, int sigma);
    void Random(double mean, double stdDev);
    void SymmetricNearestNeighbour(int radius);
    void Cartoonify(int radius, int removeNoiseSize, int thresholdWinSize, int thresholdOffset, int contrastLevel);
    void Cartoonify(TColor lineColor, bool overlay, int radius, int removeNoiseSize, int thresholdWinSize,
        int thresholdOffset, int contrastLevel);
    void PencilSketch(const TIEPencilStyle& style);
    void Pixelize(double amount, bool amountIsPercentage); // in pixels, or as a fraction of the mean side
    void Swirl(double twists); // in the selection's bounds
    void Swirl(int centerX, int centerY, int radius, double twists); // in the image's coordinates
    void Warp(QPoint origin, QPoint dest, int brushSize);
    void Warp(QPoint origin, int warpX, int warpY, int brushSize);

    // ---- Flood fills and alpha levels. A negative alpha and clNone leave what they stand for.
    void CastColor(int bmpX, int bmpY, TColor newColor, int tolerance, int sampleSize = 1, bool maxFilter = false,
        int newAlpha = -1);
    void CastColor(int bmpX, int bmpY, TRGB newColor, int tolerance, int sampleSize = 1, bool maxFilter = false,
        int newAlpha = -1);
    void CastAlpha(int bmpX, int bmpY, int newAlpha, int tolerance, int sampleSize = 1, bool maxFilter = false,
        TColor colorFill = clNone);
    void CastAlphaRange(int beginAlpha, int endAlpha, int castAlpha, int outerValue = -1);
    void FeatherAlphaEdges(int featherDepth);
    void Reflection(int minAlpha = 0, int maxAlpha = 200, int percentage = 100);

    // ---- Frequencies and scrambling
    // Of the whole image, or of a copy of another size; a negative side follows the other.
    std::unique_ptr<TIEFtImage> FTCreateImage(TIEFtImageType imageType, int newWidth = -1, int newHeight = -1);
    void FTConvertFrom(const TIEFtImage& ft); // neither makes an undo entry
    void FTDisplayFrom(const TIEFtImage& ft);
    void FTClearZone(int tx1, int ty1, int tx2, int ty2, bool grayScale);
    // The key is 16 bytes or any text. This is no protection; see Scramble.h.
    void Encrypt(std::span<const uint8_t> passkey, TIEEncryptionAlgorithm algorithm);
    void Encrypt(const QByteArray& passkey, TIEEncryptionAlgorithm algorithm);
    void Decrypt(std::span<const uint8_t> passkey, TIEEncryptionAlgorithm algorithm);
    void Decrypt(const QByteArray& passkey, TIEEncryptionAlgorithm algorithm);

    // ---- Single frames of a transition. The two pictures are changed: fitted to the frames' size, which is that of
    // the larger where a side is negative, and padded. With `stretchSmall` they are only ever shrunk. Pan-and-zoom
    // moves from `startRect` to `endRect` of the start picture, and needs no end picture.
    void PrepareTransitionBitmaps(TIEBitmap& start, TIEBitmap* end, TIETransitionType effect, const QRect& startRect,
        const QRect& endRect, bool rectMaintainAspectRatio, int width, int height, bool stretchSmall, TColor background,
        TResampleFilter filter, const TIETransitionParams* params);
    void PrepareTransitionBitmaps(TIEBitmap& start, TIEBitmap* end, TIETransitionType effect, const QRect& startRect,
        const QRect& endRect, bool rectMaintainAspectRatio, int width, int height, bool stretchSmall, TColor background,
        TResampleFilter filter, int smoothing, TIETransitionTiming timing);
    void PrepareTransitionBitmaps(TIEBitmap& start, TIEBitmap* end, TIETransitionType effect, int width = -1,
        int height = -1, TColor background = -1, TResampleFilter filter = rfNone,
        const TIETransitionParams* params = nullptr);
    // These leave the pictures alone; a null image is a missing one.
    void PrepareTransitionBitmapsEx(const QImage& start, const QImage& end, TIETransitionType effect,
        const QRect& startRect, const QRect& endRect, bool rectMaintainAspectRatio, int width, int height,
        bool stretchSmall, TColor background, TResampleFilter filter, int smoothing, TIETransitionTiming timing);
    void PrepareTransitionBitmaps(const QImage& start, const QImage& end, TIETransitionType effect, int width = -1,
        int height = -1, TColor background = -1, TResampleFilter filter = rfNone);
    void CreateTransitionBitmap(float progress, QImage& dest); // 0 to 100
    void CreateTransitionBitmap(float progress, TIEBitmap& dest);

    // ---- Objects and likeness. No list when the image can't be analysed.
    std::optional<std::vector<QRect>> SeparateObjects(int quality, bool mergeCommonAreas, int minSize);
    std::optional<std::vector<QRect>> SeparateObjects(
        int quality, bool mergeCommonAreas, TRGB backgroundColorBegin, TRGB backgroundColorEnd, int minSize);
    double CompareHistogramWith(const TIEBitmap& secondImage, TIECmpMode mode, bool grayScale);

    // ---- Effects by their descriptions, and the dialog that makes one: effects/Previews.cpp. No effects means all.
    TPRPreviewsParams PreviewsParams = prppShowResetButton | prppHardReset;
    TFont& PreviewFont();
    bool PreviewFontEnabled = false;
    QString FiltersInitialDir; // where the dialog loads and saves user filters
    std::function<void(QWidget& form)> OnPreview; // before the dialog is shown
    TIEImageEffect& IPDialogParams(); // what the dialog had last, and where it stood
    TIEImageEffect InitialEffect() const; // what it begins with: new corners have the engine's background
    const QStringList& PreviewsLog(); // of the last run that was confirmed

    // True when the user confirmed; the effect is applied then. -1 for size and place: as last time.
    bool DoPreviews(TPreviewEffects effects, bool isResizeable = true, int formWidth = -1, int formHeight = -1,
        int formLeft = -1, int formTop = -1);
    bool DoPreviews(TPreviewEffects effects, TIEImageEffect& dest); // only fills `dest`
    // To all of `dest`, or else of the engine's image; without a description that of the dialog. They answer the log
    // text of what was applied. A `maxIndex` of -1 is the last.
    QString ApplyPreviews(TIEBitmap* dest = nullptr, const TIEImageEffect* sourceParams = nullptr);
    QString ApplyPreviews(TIEBitmap* dest, const TIEImageEffectsList* sourceList, int minIndex, int maxIndex);
    QString ApplyPreviews(TIEProcView& dest, const TIEImageEffect* sourceParams = nullptr);
    QString ApplyPreviews(TIEProcView& dest, const TIEImageEffectsList* sourceList, int minIndex, int maxIndex);

    // ---- Analysis and hidden data
    TIEDensityHistogram CalcDensityHistogram(int vertMax, int horzMax);
    int CalcOrientation(); // 0: lines of text run across the page; 90: down it
    // The angle by which Rotate makes the lines of a page level.
    double SkewDetection(int resampleWidth, int angleRange, double precision, bool edgeDetect);
    double SkewDetectionFine(double startingAngle, double resolution, int range, bool highAccuracy);
    std::vector<THistogramItem> GetHistogram(uint8_t content); // a THistogramKind
    void GetHistogram(std::span<THistogramItem, 256> histogram, uint8_t content); // the first 256 levels
    static constexpr int BorderSamples = -9;
    TRGB CalcAverageRGB(int sampleCount = 0); // 0: of every pixel
    double CalcStdDev();
    int CalcImageNumColors();
    double CalcImageTransparency(uint8_t maxAlpha = 0); // percent
    int CalcImagePalette(std::span<TRGB> palette, int maxColors); // answers how many it found
    // The colour's percentage, or -1 without one.
    double GetDominantColor(TRGB& color);
    double GetDominantColor(TColor& color, std::span<const TColor> excluded = {});
    int GetDominantColor(std::span<TColor> colors, int count, double lighterThan = -1, double darkerThan = -1);
    double CompareWith(const TIEBitmap& second, TIEBitmap* diff = nullptr, bool checkAlpha = false, double coverage = 1,
        TIECompareMethod method = {});
    double CompareWith(const QRect& rect, const TIEBitmap& second, const QRect& secondRect, TIEBitmap* diff = nullptr,
        double coverage = 1, TIECompareMethod method = {});
    bool ComputeImageEquality(const TIEBitmap& second, TIEImageEquality& statistics);
    int WriteHiddenData(const void* data, int count); // 0 when it doesn't fit; a count of -1 spoils the header
    int WriteHiddenText(const QByteArray& text);
    int ReadHiddenData(void* data, int maxLength); // answers the whole length
    QByteArray ReadHiddenText();
    int GetHiddenDataSpace();
    void ClearHiddenText();

    // ---- Clipboard and layers, on the window thread: imaging/view/ClipboardCommands.cpp. The first type is iecpAuto:
    // the selection, else the selected layers, else the image. False: nothing was done.
    bool CanCopyToClipboard(TIECopyPasteType source = {});
    bool CanCutToClipboard(TIECopyPasteType source = {});
    bool CanPasteFromClipboard(TIECopyPasteType dest = {}, bool inclImagesAsLayers = true);
    bool IsClipboardAvailable() { return CanPasteFromClipboard(); }
    bool CopyToClipboard(TIECopyPasteType source = {});
    bool CutToClipboard(TIECopyPasteType source = {}, bool cutAlpha = false, bool deleteOnly = false);
    bool PasteFromClipboard(
        TIECopyPasteType dest = {}, bool mergeAlpha = true, bool maintainAspectRatio = true, bool canStretch = false);
    bool PointPasteFromClip(int xDest, int yDest, bool mergeAlpha = true); // a point of the image
    // The selection, or without one the whole image.
    bool SelCopyToClip();
    bool SelCutToClip(bool cutAlpha = false); // the selection only
    bool SelPasteFromClip(bool mergeAlpha = true, bool maintainAspectRatio = true, bool canStretch = false);
    bool SelPasteFromClipStretch(bool mergeAlpha = true) { return SelPasteFromClip(mergeAlpha, false, true); }

private:
    static const TIEUndoStoreInfo& InfoAt(const TIEUndoStore& store, int position)
    {
        return store.Info(store.Count() - 1 - position);
    }
    TColor OrBackground(TColor color) const { return color == -1 ? Background() : color; }
    QRect InternalTextOut(const QRect& rect, const QString& text, const TFont& font, int angle, bool antiAlias,
        bool autoEnlarge, bool measureOnly);
    TIEQuadCoords ProjectCard(
        const TIEBitmap& source, const TIECardPose& card, int specularAlphaMin, int specularAlphaMax, bool mergeAlpha);
    // The whole image, or a converted copy of it, without events. The area is the selection's bounding box.
    bool LookAtImage(TIEPixelFormats allowed, const TAnalysisWork& look);
    bool AnalyseImage(TIEPixelFormats allowed, const TAnalysisWork& work); // with task and end of work
    bool Analyse(const TIEProcArea& area, const TAnalysisWork& work);
    bool ConvertForAnalysis(TIEProcArea& area, TIEPixelFormats allowed);
    bool WorksOnChannel() const;
    TIEBitmap& AllChannels() const;
    void PrepareView();
    void UpdateAttachedImage();
    void Detach();
    void OwnBitmap();
    void SelectArea(TIEProcArea& area, bool extract, bool withAlpha);
    void WriteBack(TIEProcArea& area);
    bool ChangeImage(const QString& opName, const TIEOperation& operation, TIEPixelFormats allowed,
        const std::function<bool()>& change);
    void ViewChanged(bool destroyed);
    bool StoreUndoEntry(
        TIEUndoStore& list, const QString& caption, const TIEBitmap* undoBitmap, int operation, TIEUndoSource source);
    void AddUndoEntry(
        TIEUndoStore& list, TIEUndoObject object, const QString& caption, int operation, TIEUndoSource source);
    void AddChange(TIEUndoObject before, const QString& caption, int operation, TIEUndoSource source);
    void TellPictureMoved(const QTransform& moved); // turned, scaled or moved within the image
    TIEUndoObject MakeUndoObject(TIEUndoSource source, const TIEBitmap* undoBitmap);
    void ApplyUndoRedo(bool isUndo, int position, bool autoUndoRedo);
    void TransferStep(bool isUndo, TIEUndoStore& from, TIEUndoStore& to);
    void TransferStates(bool isUndo, TIEUndoStore& from, TIEUndoStore& to, int target);
    void RestoreEntry(bool isUndo, int position, bool autoUndoRedo);
    TIEBitmap* ImageOf(const TIEUndoStoreInfo& info) const;
    bool CanExchange(const TIEUndoObject& object, const TIEUndoStoreInfo& info) const;
    void Restore(const TIEUndoObject& object, const TIEUndoStoreInfo& info, bool exchange);

    // In effects/Previews.cpp
    struct TPreviews;
    TPreviews& Previews();
    bool ShowPreviewsDialog(TPreviewEffects effects, bool isResizeable, TIEImageEffect& effect, bool applyResult,
        QPoint formPlace, QSize formSize);
    QString ApplyEffects(TIEBitmap* dest, const std::function<QString(TIEBitmap&)>& apply);

    TIEProcView* fZidarUdView = nullptr;
    int fZidarUdViewChangeHandle = 0;
    std::unique_ptr<TIEBitmap> fOwnBitmap;
    TIEBitmap* fIEBitmap = nullptr; // own or borrowed, never nullptr
    QImage* fBitmap = nullptr;
    TColor fBackground = clBlack;
    bool fSelected = false;
    int fSelectedLeft = 0, fSelectedTop = 0, fSelectedRight = 0, fSelectedBottom = 0;
    std::optional<QTransform> fPictureMove; // by the operation that runs; none while it hasn't told
    TIEUndoStore fUndoList;
    TIEUndoStore fRedoList;
    TIELocation fUndoLocation = ieFile;
    TIETask fProgressTask = ietUnknown;
    std::shared_ptr<TPreviews> fPreviews; // made on first use
    std::shared_ptr<TIETransitionEffects> fTransition; // by the first preparation
};
