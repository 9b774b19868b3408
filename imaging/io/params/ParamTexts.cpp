#include "imaging/io/params/ParamTexts.h"

#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"

#include <QCoreApplication>
#include <QLocale>

namespace {

constexpr const char* TiffCompressions[] = { "Uncompressed", "Huffman", "Group 3 Fax", "Group 3 Fax 2D", "Group 4 Fax",
    "LZW", "Jpeg v5", "Jpeg", "PackBits RLE", "ZIP", "Deflate", "" };
constexpr const char* JpegColorSpaces[] = { "", "Gray Scale", "YCbCr", "CMYK", "YCbCrK" };
constexpr const char* BmpVersions[] = { "v1", "v3", "OS/2 v1", "OS/2 v2", "", "v4", "v5" };
constexpr const char* J2000ColorSpaces[] = { "Gray Scale", "RGB", "YCbCr" };

template <size_t N> QString Entry(const char* const (&texts)[N], size_t index)
{
    return QString::fromLatin1(index < N ? texts[index] : "");
}

QString FormatDetail(const TIOParams& params)
{
    switch (params.FileType) {
    case ioTIFF:
        return Entry(TiffCompressions, params.TIFF_Compression);
    case ioGIF:
        return params.GIF_Interlaced ? "Interlaced" : "";
    case ioPNG:
        return params.PNG_Interlaced ? "Interlaced" : "";
    case ioJPEG:
        return Entry(JpegColorSpaces, params.JPEG_ColorSpace);
    case ioBMP:
        return Entry(BmpVersions, params.BMP_Version);
    case ioJP2:
    case ioJ2K:
        return Entry(J2000ColorSpaces, params.J2000_ColorSpace);
    case ioRAW: {
        const QByteArray camera = params.RAW_Camera.trimmed();
        return camera.size() <= 15 ? QString::fromUtf8(camera) : QString();
    }
    default:
        return {};
    }
}

QString Word(const char* word)
{
    return QCoreApplication::translate("ParamTexts", word);
}

QString ColorText(int samples, int bits)
{
    if (samples == 3 && bits == 32)
        return "RGB HDR";
    if (samples == 3 && bits == 16)
        return "48 bit " + Word("Colors");
    const bool trueColor = (samples == 4 && bits == 8) || samples * bits == 24;
    const QString count =
        trueColor ? Word("16M") : QLocale().toString(std::exp2(std::clamp(samples * bits, 0, 64)), 'f', 0);
    return count + ' ' + Word("Colors");
}

} // namespace

QString FileTypeStr(const TIOParams& params)
{
    const TIEFileFormatInfo* format = IEFileFormatInfoOf(params.FileType);
    if (!format)
        return {};
    const QString detail = FormatDetail(params);
    const QString extension = format->SuitableExtension().toUpper();
    return QString("%1 (%2)").arg(format->FullName, detail.isEmpty() ? extension : extension + ' ' + detail);
}

QString ImageInfoStr(const TIOParams& params)
{
    if (params.OriginalWidth <= 0 || params.OriginalHeight <= 0)
        return {};
    return QString("%1 x %2 %3, %4")
        .arg(params.OriginalWidth)
        .arg(params.OriginalHeight)
        .arg(Word("pixels"), ColorText(params.SamplesPerPixel, params.BitsPerSample));
}
