#include "imaging/io/sources/PdfSource.h"

#include "imaging/io/params/IOParams.h"
#include "imaging/io/params/PaperSizes.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/FrameCount.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/sources/PdfModule.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "platform/Module.h"

#include <atomic>
#include <charconv>

namespace {

constexpr double PointsPerInch = 72, UsualDpi = 200, FinestDpi = 300;
constexpr double MostPixels = 1e7, MostPixelsOfScan = 2e7;
constexpr double LongestSide = 1e6;
constexpr qint64 EnoughForPictures = 1 << 20; // of the file
// Of the processor. A map takes long, and the user sees it being loaded; but other thumbnails wait for one.
constexpr int SecondsForSharpPage = 5, SecondsForPage = 30, SecondsForThumbnail = 10;

const TIEFileFormatInfo* PlugIn()
{
    for (const int fileType : { 9222, 8196 })
        if (const TIEFileFormatInfo* format = IEFileFormatInfoOf(fileType); format && format->ReadFunction)
            return IEIOSettings().ActivePDFEngine == ieenLegacy ? format : nullptr;
    return nullptr;
}

bool Explain(TIEPDFDocument::TOpened opened, bool hasPassword, const TProgressRec& progress)
{
    switch (opened) {
    case TIEPDFDocument::Opened:
        return true;
    case TIEPDFDocument::WrongPassword:
        return progress.Abort(hasPassword ? QStringLiteral("The password of the document is wrong.")
                                          : QStringLiteral("The document is protected by a password."));
    case TIEPDFDocument::UnknownEncryption:
        return progress.AbortUnsupported("the document's kind of encryption");
    default:
        return progress.AbortDamaged("it can't be opened as a PDF document");
    }
}

// 0 also where the file tells it in another place.
int NumberBehind(const QByteArray& key, const QByteArray& dictionary)
{
    int number = 0;
    const qsizetype at = dictionary.indexOf(key);
    const char* const start = dictionary.constData() + (at < 0 ? dictionary.size() : at + key.size());
    return *std::from_chars(start, dictionary.constEnd(), number).ptr == 'R' ? 0 : number;
}

// Whatever is compressed in a file, the dictionary before a picture's stream isn't.
std::vector<QSize> SizesOfPictures(const QByteArray& startOfFile)
{
    std::vector<QSize> sizes;
    for (qsizetype from = 0, to = 0; (to = startOfFile.indexOf("stream", from)) >= 0; from = to + 1) {
        const QByteArrayView part = QByteArrayView(startOfFile).sliced(from, to - from);
        const qsizetype object = part.lastIndexOf("obj");
        if (object < 0) // these are pixels
            continue;
        const QByteArray dictionary = part.sliced(object).toByteArray().simplified().replace(" ", "");
        if (dictionary.contains("/Subtype/Image"))
            sizes.emplace_back(NumberBehind("/Width", dictionary), NumberBehind("/Height", dictionary));
    }
    return sizes;
}

// Pixels a point, of a picture in the shape of the page, which may lie on its side there. Of several the finest: many
// scans have a coarse background under sharp text. 0: the page is no scan.
double ScaleOfScan(QSizeF page, const std::vector<QSize>& pictures)
{
    constexpr double SameShape = 0.02;
    double finest = 0;
    for (QSizeF picture : pictures) {
        if (picture.height() == 0) // scanners that feed paper know it last
            picture.setHeight(picture.width() * page.height() / page.width());
        if ((picture.width() > picture.height()) != (page.width() > page.height()))
            picture.transpose();
        const double across = picture.width() / page.width(), down = picture.height() / page.height();
        if (std::abs(across - down) <= SameShape * down)
            finest = std::max(finest, std::min(across, down)); // no more pixels than it has, or it grows with each save
    }
    return finest;
}

// Pixels a point. Whole ones on large pages: some are scans that tell a point for each of their pixels.
double OwnScale(QSizeF page, double ofScan)
{
    constexpr double Usual = UsualDpi / PointsPerInch, Finest = FinestDpi / PointsPerInch;
    const double area = page.width() * page.height(), sharp = std::min(ofScan, Finest);
    if (sharp > Usual && sharp * sharp * area <= MostPixelsOfScan)
        return sharp;
    const double most = std::sqrt(MostPixels / area);
    return most >= Usual ? Usual : std::max(std::floor(most), 1.0);
}

double ScaleToFit(QSizeF page, QSize box, double ownScale)
{
    const double across = box.width() / page.width(), down = box.height() / page.height();
    if (across > 0 && down > 0)
        return std::min(across, down);
    return across > 0 ? across : down > 0 ? down : ownScale;
}

QSize PixelsOf(QSizeF size)
{
    return size.boundedTo({ LongestSide, LongestSide }).toSize().expandedTo({ 1, 1 });
}

void TakeInformation(const TIEPDFInformation& information, TIOParams& params)
{
    params.PDF_Title = information.Title;
    params.PDF_Author = information.Author;
    params.PDF_Subject = information.Subject;
    params.PDF_Keywords = information.Keywords;
    params.PDF_Creator = information.Creator;
    params.PDF_Producer = information.Producer;
    params.PDF_CreateDate = IEDateTimeToPDFDate(information.Created);
    params.PDF_ModifyDate = IEDateTimeToPDFDate(information.Modified);
}

// The last that couldn't be drawn sharp, of all documents: to open one may draw its first page twice.
std::atomic<size_t> SlowPage;

void LayOnWhite(const QImage& page, TIEBitmap& bitmap)
{
    for (int y = 0; y < bitmap.Height(); ++y) {
        const auto* const source = reinterpret_cast<const QRgb*>(page.constScanLine(y));
        TRGB* const row = bitmap.Scanline<TRGB>(y);
        for (int x = 0; x < bitmap.Width(); ++x) {
            const QRgb ink = qPremultiply(source[x]);
            const int paper = 255 - qAlpha(ink);
            row[x] = { uint8_t(qBlue(ink) + paper), uint8_t(qGreen(ink) + paper), uint8_t(qRed(ink) + paper) };
        }
    }
}

} // namespace

TIEPDFSource::TIEPDFSource() = default;

TIEPDFSource::TIEPDFSource(QSize size, const QString& password)
    : fSize(size)
    , fPassword(password)
{ }

TIEPDFSource::~TIEPDFSource() = default;

int TIEPDFSource::Open(QIODevice& stream, TProgressRec& progress)
{
    fStream = &stream;
    if (PlugIn()) {
        TIOParams params;
        ReadByPlugIn(nullptr, params, progress);
        return params.ImageCount;
    }
    if (IEIOSettings().ActivePDFEngine != ieenDLL && IsModuleInstalled(TIEPDFModule::ModuleName))
        return progress.Abort(QStringLiteral("This image format is switched off."), iefkUnsupported);
    const auto& module = LoadModule<TIEPDFModule>();
    if (!module)
        return progress.Abort(module.Problem, iefkUnsupported);

    constexpr qint64 Head = 1024;
    stream.seek(0);
    const QByteArray start = stream.read(EnoughForPictures);
    const QByteArray head = start.left(Head); // readers allow so much before the header
    const qsizetype header = head.indexOf("%PDF-");
    if (header < 0)
        return Explain(TIEPDFDocument::Damaged, false, progress);
    fVersion = QString::fromLatin1(head.mid(header + 5, 3));
    fPictures = SizesOfPictures(start);
    stream.seek(std::max<qint64>(stream.size() - head.size(), 0));
    fHash = qHashMulti(0, stream.size(), stream.read(head.size())); // its end has an identifier
    fDocument = module->MakeDocument();
    const auto opened = fDocument->Open(stream, fPassword, [&] { return progress.Report(0); });
    return Explain(opened, !fPassword.isEmpty(), progress) ? fDocument->PageCount() : 0;
}

// A stream is scaled whenever a size is set; a file only when asked to.
QSize TIEPDFSource::SizeWanted(const TIOParams& params) const
{
    const bool scales = params.AutoScaleImport || params.Filename.isEmpty();
    return fSize.value_or(scales ? QSize(params.LoadToWidth, params.LoadToHeight) : QSize());
}

// What is too much work is drawn with a pixel a point and enlarged, so that it has the size that is told.
QImage TIEPDFSource::DrawSharp(int index, QSize size, QSize paper, int mostSeconds, const std::function<bool()>& goOn)
{
    const size_t hash = qHashMulti(0, fHash, index);
    if (SlowPage != hash) {
        if (QImage picture = fDocument->Render(index, size, SecondsForSharpPage, goOn); !picture.isNull() || !goOn())
            return picture;
        SlowPage = hash;
    }
    const QImage picture = fDocument->Render(index, paper, mostSeconds, goOn);
    return picture.isNull()
        ? picture
        : picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).convertToFormat(QImage::Format_ARGB32);
}

void TIEPDFSource::ReadFrame(int index, TIEBitmap* bitmap, TIOParams& params, TProgressRec& progress)
{
    if (!fDocument)
        return ReadByPlugIn(bitmap, params, progress);
    const QSizeF page = fDocument->PageSize(index);
    if (!(page.width() > 0 && page.height() > 0)) {
        progress.AbortDamaged("the page has no size");
        return;
    }
    double ofScan = ScaleOfScan(page, fPictures);
    if (ofScan == 0 && fStream->size() > EnoughForPictures) // its picture may lie behind those that were looked at
        ofScan = ScaleOfScan(fDocument->PageSize(0), fPictures);
    const double ownScale = OwnScale(page, ofScan);
    const double scale = bitmap ? ScaleToFit(page, SizeWanted(params), ownScale) : ownScale;
    const QSize own = PixelsOf(page * ownScale), paper = PixelsOf(page);
    params.Width = params.OriginalWidth = own.width();
    params.Height = params.OriginalHeight = own.height();
    params.PDF_PaperWidth = paper.width();
    params.PDF_PaperHeight = paper.height();
    params.TIFF_Compression = ioTIFF_LZW; // else a scan takes a hundred times its size
    params.SetBitDepthFromPixelFormat(ie24RGB);
    params.UpdateDpi(std::round(PointsPerInch * scale), std::round(PointsPerInch * scale));
    params.PDF_FileVersion = fVersion;
    TakeInformation(fDocument->Information(), params);

    const QSize size = PixelsOf(page * scale);
    if (!bitmap || !progress.Report(0) || !IEClaimDecoded(size.width(), size.height(), 32, progress))
        return;
    const int mostSeconds = params.AutoScaleImport ? SecondsForThumbnail : SecondsForPage;
    const auto goOn = [&] { return progress.Report(0); };
    const QImage picture = size.width() >= own.width() && size != paper
        ? DrawSharp(index, size, paper, mostSeconds, goOn)
        : fDocument->Render(index, size, mostSeconds, goOn);
    if (fDocument->Excess() == TIEPDFDocument::OfTime)
        progress.Abort(QStringLiteral("Drawing this page takes too long."), iefkDamaged);
    else if (fDocument->Excess() == TIEPDFDocument::OfMemory)
        progress.Abort(QStringLiteral("Drawing this page takes too much memory."), iefkDamaged);
    else if (picture.size() != size)
        progress.Abort(QStringLiteral("Read Error"), iefkDamaged);
    else if (bitmap->Allocate(size.width(), size.height()) || progress.AbortNoMemory())
        LayOnWhite(picture, *bitmap);
}

void TIEPDFSource::ReadByPlugIn(TIEBitmap* bitmap, TIOParams& params, TProgressRec& progress)
{
    if (const QSize size = SizeWanted(params); !size.isEmpty()) {
        params.Dict().Insert("PDF:DesiredWidth", QString::number(size.width()));
        params.Dict().Insert("PDF:DesiredHeight", QString::number(size.height()));
    }
    TIEBitmap noPixels;
    fStream->seek(0);
    IERunGuarded(
        progress, [&] { PlugIn()->ReadFunction(*fStream, bitmap ? *bitmap : noPixels, params, progress, !bitmap); });
}

int IEPDFPageCount(QIODevice& stream, const QString& password)
{
    if (IEIOSettings().ActivePDFEngine != ieenDLL && IEIOSettings().ActivePDFEngine != ieenLegacy)
        return IEScanPDFPageCount(stream);
    TProgressRec progress;
    return TIEPDFSource({}, password).Count(stream, progress);
}

int IEPDFPageCountFile(const QString& fileName, const QString& password)
{
    QFile file(fileName);
    return IEOpenForReading(file) ? IEPDFPageCount(file, password) : 0;
}
