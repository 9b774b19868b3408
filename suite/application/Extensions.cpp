#include "suite/application/Extensions.h"

#include "imaging/io/registry/FileFormats.h"

namespace {

QStringList Words(const char* text)
{
    return QString::fromLatin1(text).split(' ');
}

} // namespace

const QStringList& ImageExtensions()
{
    static const QStringList extensions =
        Words("TIF TIFF FAX G3N G3F XIF GIF JPG JPEG JPE JIF PCX BMP DIB RLE ICO CUR PNG DCM DIC DICOM V2 WMF EMF TGA "
              "TARGA VDA ICB VST PIX PXM PPM PGM PBM WBMP JP2 J2K JPC J2C DCX")
        + CameraRawExtensions() + Words("PSD PSB SVG PDF WDP WEBP HDP JXR") + SystemCodecExtensions();
    return extensions;
}

const QStringList& CameraRawExtensions()
{
    static const QStringList extensions =
        Words("CRW CR2 CR3 DNG NEF RAW RAF X3F ORF SRF MRW DCR BAY PEF SR2 ARW KDC MEF 3FR K25 ERF CAM CS1 DC2 DCS FFF "
              "MDC MOS NRW PTX PXN RDC RW2 RWL IIQ SRW");
    return extensions;
}

const QStringList& SystemCodecExtensions()
{
    static const QStringList extensions = Words("DDS HEIC HEIF HEICS AVCS HEIFS AVIF");
    return extensions;
}

const QStringList& VideoExtensions()
{
    static const QStringList extensions = Words("AVI MPE MPG MPEG WMV");
    return extensions;
}

bool HasJpegExtension(const QString& path)
{
    const QString extension = IEExtractFileExt(path);
    return extension == ".jpg" || extension == ".jpeg" || extension == ".jpe";
}

QString PatternsOf(const QStringList& extensions, QChar separator)
{
    return extensions.isEmpty() ? QString() : "*." + extensions.join(separator + QStringLiteral("*."));
}

QString ImageDialogFilter()
{
    const std::pair<const char*, QStringList> formats[] = { { "Tiff", Words("tif tiff fax g3n g3f xif") },
        { "CompuServe Bitmap", { "gif" } }, { "JPEG", Words("jpg jpeg jpe jif") }, { "PaintBrush", { "pcx" } },
        { "Multipage PCX", { "dcx" } }, { "Windows Bitmap", Words("bmp dib rle") }, { "Windows Icon", { "ico" } },
        { "Windows Cursor", { "cur" } }, { "Portable Network Graphics", { "png" } }, { "Windows Metafile", { "wmf" } },
        { "Enhanced Windows Metafile", { "emf" } }, { "Targa Bitmap", Words("tga targa vda icb vst pix") },
        { "Photoshop", Words("psd psb") }, { "Scalable Vector Graphics", { "svg" } },
        { "Portable Pixmap, GrayMap, BitMap", Words("pxm ppm pgm pbm") }, { "Wireless Bitmap", { "wbmp" } },
        { "JPEG2000", Words("jp2 j2k jpc j2c") }, { "DICOM Bitmap", Words("dcm dic dicom") },
        { "Microsoft HD Photo and JPEG XR", Words("wdp hdp jxr") }, { "WebP", { "webp" } },
        { "WIC", SystemCodecExtensions() }, { "Camera RAW", CameraRawExtensions() } };
    constexpr int MostShown = 8;
    QString filter = "All Known Image Formats|" + PatternsOf(ImageExtensions(), u';') + u'|';
    for (const auto& [name, extensions] : formats)
        filter += QStringLiteral("%1 (%2%3)|%4|")
                      .arg(name, PatternsOf(extensions.mid(0, MostShown), u';').toLower(),
                          extensions.size() > MostShown ? ".." : "", PatternsOf(extensions, u';').toLower());
    return filter;
}
