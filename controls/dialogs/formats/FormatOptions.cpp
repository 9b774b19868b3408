#include "controls/dialogs/formats/FormatOptions.h"

#include "controls/commands/Translate.h"
#include "controls/dialogs/formats/SaveSample.h"
#include "imaging/documents/pdf/PdfImages.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/processing/analysis/Sample.h"

#include <QObject>

#include <map>

namespace {

using P = TIOParams;
using TValue = TFormatOption::TValue;
using TChoices = QList<std::pair<int, QString>>;
using TOptions = std::vector<TFormatOption>;

template <class T, class TFields> TValue Field(T TFields::*field)
{
    return { [=](P& params) { return int(params.*field); }, [=](P& params, int value) { params.*field = T(value); } };
}

template <class TFields> TValue Percent(double TFields::*field)
{
    return { [=](P& params) { return qRound(params.*field * 100); },
        [=](P& params, int value) { params.*field = value / 100.0; } };
}

TFormatOption Switch(const char* name, const QString& label, TValue value)
{
    return { name, label, TFormatOption::Switch, std::move(value) };
}

TFormatOption Number(const char* name, const QString& label, TValue value, int least, int most)
{
    return { name, label, TFormatOption::Number, std::move(value), least, most };
}

TFormatOption Choice(const char* name, const QString& label, TValue value, TChoices choices)
{
    return { name, label, TFormatOption::Choice, std::move(value), 0, 0, std::move(choices) };
}

TFormatOption When(std::function<bool(P&)> applies, TFormatOption option)
{
    option.Applies = std::move(applies);
    return option;
}

TFormatOption Advanced(TFormatOption option)
{
    option.IsAdvanced = true;
    return option;
}

TFormatOption Quality(TValue value)
{
    return Number("Quality", tr("&Quality:"), std::move(value), 1, 100);
}

TFormatOption Compression(TValue value, TChoices choices)
{
    return Choice("Compression", tr("Co&mpression:"), std::move(value), std::move(choices));
}

TFormatOption RunLength(TValue value)
{
    return Switch("RunLength", tr("Run-length co&mpression"), std::move(value));
}

QString Fax(const char* group)
{
    return tr("Fax, group %1, for black and white").arg(group);
}

TFormatOption Depth(int fileType, std::initializer_list<TIEPixelFormat> formats)
{
    const QHash<int, QString> names { { ie1g, tr("Black and white") }, { ie8g, tr("256 grays") },
        { ie8p, tr("256 colors") }, { ie16g, tr("16-bit gray") }, { ie24RGB, tr("24-bit color") },
        { ie48RGB, tr("48-bit color") }, { ieCMYK, tr("CMYK") } };
    TChoices choices { { ieNull, tr("As the image") } };
    for (const TIEPixelFormat format : formats)
        choices.append({ format, names[format] });
    return Choice("Depth", tr("&Depth:"),
        { [=](P& params) { return int(IEChosenFormat(params, fileType)); },
            [=](P& params, int format) { IESetChosenFormat(params, fileType, TIEPixelFormat(format)); } },
        choices);
}

TOptions JpegOptions()
{
    return { Quality(Field(&P::JPEG_Quality)), Depth(ioJPEG, { ie8g, ie24RGB }),
        Choice("Subsampling", tr("Color d&etail:"), Field(&P::JPEG_CromaSubsampling),
            { { ioJPEG_NONE, tr("Full (4:4:4)") }, { ioJPEG_MEDIUM, tr("Half (4:2:2)") },
                { ioJPEG_HIGH, tr("Quarter (4:2:0)") } }),
        Switch("Progressive", tr("&Progressive"), Field(&P::JPEG_Progressive)),
        Advanced(Switch("OptimalHuffman", tr("Optimi&ze the coding"), Field(&P::JPEG_OptimalHuffman))),
        Advanced(Number("Smooth", tr("Smoot&hing:"), Field(&P::JPEG_Smooth), 0, 100)) };
}

TOptions TiffOptions()
{
    return { Compression(Field(&P::TIFF_Compression),
                 { { ioTIFF_UNCOMPRESSED, tr("None") }, { ioTIFF_LZW, "LZW" }, { ioTIFF_ZIP, "ZIP" },
                     { ioTIFF_PACKBITS, "PackBits" }, { ioTIFF_JPEG, "JPEG" }, { ioTIFF_G4FAX, Fax("4") },
                     { ioTIFF_G3FAX2D, Fax("3 (2D)") }, { ioTIFF_G3FAX1D, Fax("3 (1D)") },
                     { ioTIFF_CCITT1D, tr("CCITT 1D, for black and white") } }),
        When([](P& params) { return params.TIFF_Compression == ioTIFF_JPEG; }, Quality(Field(&P::TIFF_JPEGQuality))),
        Depth(ioTIFF, { ie1g, ie8g, ie8p, ie16g, ie24RGB, ie48RGB, ieCMYK }),
        Advanced(When([](P& params) { return params.TIFF_Compression == ioTIFF_ZIP; },
            Choice("Effort", tr("&Effort:"), Field(&P::TIFF_ZIPCompression),
                { { 0, tr("Fastest") }, { 1, tr("Normal") }, { 2, tr("Smallest file") } }))) };
}

TOptions PngOptions()
{
    return { Number("Compression", tr("Co&mpression:"), Field(&P::PNG_Compression), 0, 9),
        Depth(ioPNG, { ie1g, ie8g, ie8p, ie16g, ie24RGB, ie48RGB }),
        Choice("Filter", tr("Filt&er:"), Field(&P::PNG_Filter),
            { { ioPNG_FILTER_NONE, tr("None") }, { ioPNG_FILTER_ALL, tr("Best of each row") },
                { ioPNG_FILTER_SUB, "Sub" }, { ioPNG_FILTER_UP, "Up" }, { ioPNG_FILTER_AVG, "Average" },
                { ioPNG_FILTER_PAETH, "Paeth" } }),
        Switch("Interlaced", tr("Inte&rlaced"), Field(&P::PNG_Interlaced)) };
}

TOptions LossyOrNot()
{
    return { When([](P& params) { return !params.Lossless; }, Quality(Percent(&P::ImageQuality))),
        Switch("Lossless", tr("Lossl&ess"), Field(&P::Lossless)) };
}

TOptions IconOptions()
{
    static const QList<QList<int>> edges { {}, { 16, 32, 48, 256 }, { 16 }, { 32 }, { 48 }, { 256 } };
    const auto get = [](P& params) {
        QList<int> present;
        for (size_t i = 0; i < params.ICO_Sizes.size() && !params.ICO_Sizes[i].isEmpty(); ++i)
            present += params.ICO_Sizes[i].width();
        return int(edges.indexOf(present));
    };
    const auto set = [](P& params, int choice) {
        params.ICO_Sizes = IENoSizes();
        params.ICO_BitCount.fill(32);
        std::ranges::transform(
            edges.value(choice), params.ICO_Sizes.begin(), [](int edge) { return QSize(edge, edge); });
    };
    return { Choice("Sizes", tr("Si&zes:"), { get, set },
                 { { 0, tr("As the image") }, { 1, "16, 32, 48, 256" }, { 2, "16" }, { 3, "32" }, { 4, "48" },
                     { 5, "256" } }),
        Compression(Field(&P::ICO_Format), { { ieifICO, tr("None") }, { ieifPNG, "PNG" } }) };
}

TOptions DicomOptions()
{
    const auto is = [](TIEDicomCompression wanted) {
        return [=](P& params) { return params.DICOM_Compression() == wanted; };
    };
    return { Compression({ [](P& params) { return int(params.DICOM_Compression()); },
                             [](P& params, int value) { params.SetDICOM_Compression(TIEDicomCompression(value)); } },
                 { { iedcUncompressed, tr("None") }, { iedcRLE, tr("Run-length") }, { iedcJPEG, "JPEG" },
                     { iedcJPEG2000, "JPEG 2000" }, { iedcLosslessJPEG2000, tr("JPEG 2000, lossless") } }),
        When(is(iedcJPEG), Quality(Field(&P::DICOM_JPEGQuality))),
        When(is(iedcJPEG2000), Number("Rate", tr("Si&ze in %:"), Percent(&P::DICOM_J2000Rate), 1, 100)) };
}

// With a picture, tells how it would be stored: also where nobody has chosen, which the encoder decides by its pixels.
TValue PdfCompression(const TIEBitmap* picture)
{
    const auto choose = [](P& params, int compression) {
        params.JPEG_Quality = IEPDFQualityOf(params); // that is shown
        params.PDF_Compression = TIOPDFCompression(compression);
    };
    const TValue chosen = { Field(&P::PDF_Compression).Get, choose };
    if (!picture || picture->IsEmpty())
        return chosen;
    using TSeen = std::map<std::pair<TIEPixelFormat, TIOPDFCompression>, TIOPDFCompression>;
    const auto seen = std::make_shared<TSeen>();
    const auto get = [=, sample = IESampleOf(*picture)](P& params) {
        const auto [stored, isNew] = seen->try_emplace({ IEChosenFormat(params, ioPDF), params.PDF_Compression });
        if (isNew) {
            TIEBitmap pixels(sample), copy;
            TIOParams record;
            record.Assign(params);
            const TIEBitmap* const written = IEPrepareToWrite(pixels, copy, ioPDF, record, true, {});
            stored->second = IEPDFCompressionOf(written ? *written : pixels, params.PDF_Compression);
        }
        return int(stored->second);
    };
    return { get, choose };
}

// Who chooses a quality has chosen JPEG.
TValue PdfQuality()
{
    const auto set = [](P& params, int quality) {
        params.JPEG_Quality = quality;
        if (IEIsPDFCompressionOpen(params.PDF_Compression))
            params.PDF_Compression = ioPDF_JPEG;
    };
    return { [](P& params) { return IEPDFQualityOf(params); }, set };
}

TOptions DocumentOptions(int fileType, TValue compression, int jpeg, TValue quality, TChoices choices)
{
    return { Compression(compression, std::move(choices)),
        When([=](P& params) { return compression.Get(params) == jpeg; }, Quality(std::move(quality))),
        Depth(fileType, { ie1g, ie24RGB }) };
}

// Not what was only tried for another format: a quality would choose JPEG for a PDF file. Where it counts there, that
// depends on the picture.
void ForEachChosen(
    int fileType, const TSaveSample& chosen, const std::function<void(const TValue& option, int value)>& copy)
{
    const TOptions options = FormatOptionsOf(fileType), shown = FormatOptionsOf(fileType, chosen.Bitmap.get());
    for (size_t i = 0; i < options.size(); ++i)
        if (!shown[i].Applies || shown[i].Applies(*chosen.Params))
            copy(options[i].Value, options[i].Value.Get(*chosen.Params));
}

} // namespace

std::vector<TFormatOption> FormatOptionsOf(int fileType, const TIEBitmap* picture)
{
    switch (fileType) {
    case ioJPEG:
        return JpegOptions();
    case ioTIFF:
        return TiffOptions();
    case ioPNG:
        return PngOptions();
    case ioGIF:
        return { Depth(fileType, { ie1g, ie8g, ie8p }),
            Switch("Interlaced", tr("Inte&rlaced"), Field(&P::GIF_Interlaced)) };
    case ioBMP:
        return { Depth(fileType, { ie1g, ie8g, ie8p, ie24RGB }), RunLength(Field(&P::BMP_Compression)) };
    case ioPCX:
    case ioDCX:
        return { Depth(fileType, { ie1g, ie24RGB }), RunLength(Field(&P::PCX_Compression)) };
    case ioTGA:
        return { Depth(fileType, { ie1g, ie24RGB }), RunLength(Field(&P::TGA_Compressed)) };
    case ioPXM:
        return { Depth(fileType, { ie1g, ie24RGB, ie48RGB }) };
    case ioJP2:
    case ioJ2K:
        return { Number("Rate", tr("Si&ze in %:"), Percent(&P::J2000_Rate), 1, 100),
            Depth(fileType, { ie8g, ie16g, ie24RGB, ie48RGB }) };
    case ioWEBP:
    case ioHEIF:
    case ioHDP:
        return LossyOrNot();
    case ioICO:
        return IconOptions();
    case ioDICOM:
        return DicomOptions();
    case ioPDF:
        return DocumentOptions(fileType, PdfCompression(picture), ioPDF_JPEG, PdfQuality(),
            { { ioPDF_JPEG, "JPEG" }, { ioPDF_LZW, "LZW" }, { ioPDF_RLE, tr("Run-length") }, { ioPDF_G4FAX, Fax("4") },
                { ioPDF_G3FAX2D, Fax("3 (2D)") }, { ioPDF_UNCOMPRESSED, tr("None") } });
    case ioPS:
        return DocumentOptions(fileType, Field(&P::PS_Compression), ioPS_JPEG, Field(&P::JPEG_Quality),
            { { ioPS_JPEG, "JPEG" }, { ioPS_RLE, tr("Run-length") }, { ioPS_G4FAX, Fax("4") },
                { ioPS_G3FAX2D, Fax("3 (2D)") } });
    case ioSVG:
        return { Compression(Field(&P::SVG_ImageCompression), { { ioPNG, "PNG" }, { ioJPEG, "JPEG" } }) };
    default:
        return {};
    }
}

std::vector<int> FormatOptionValues(int fileType, TIOParams& params)
{
    std::vector<int> values;
    for (const TFormatOption& option : FormatOptionsOf(fileType))
        values.push_back(!option.Applies || option.Applies(params) ? option.Value.Get(params) : 0);
    return values;
}

void CopyFormatOptions(int fileType, const TSaveSample& chosen, TIOParams& destination)
{
    ForEachChosen(fileType, chosen, [&](const TValue& option, int value) {
        if (value != option.Get(destination))
            option.Set(destination, value);
    });
}

void CopyFormatOptions(int fileType, const TSaveSample& chosen, TZidarUdMIO& allFrames)
{
    ForEachChosen(fileType, chosen, [&](const TValue& option, int value) {
        if (!allFrames.Params(0) || value == option.Get(*allFrames.Params(0)))
            return;
        TIOMultiParams& records = allFrames.ParamsList();
        for (int i = 0; i < records.Count(); ++i)
            option.Set(*records.Params(i), value);
    });
}
