#include "suite/application/Extensions.h"

#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/Formats.h"

QStringList ExtensionsOf(std::initializer_list<int> fileTypes, bool forSaving)
{
    const int least = forSaving ? TIEExtension::Saved : TIEExtension::Shown;
    return IEExtensionsWhere([&](const TIEExtension& each, const TIEFormat& format) {
        return each.Use >= least && std::ranges::find(fileTypes, format.FileType) != fileTypes.end();
    });
}

const QStringList& ImageExtensions()
{
    static const QStringList extensions =
        IEExtensionsWhere([](const TIEExtension& each, const TIEFormat&) { return each.Use >= TIEExtension::Shown; });
    return extensions;
}

const QStringList& VideoExtensions()
{
    static const QStringList extensions = { "AVI", "MPE", "MPG", "MPEG", "WMV" };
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
    constexpr struct
    {
        const char* Name;
        int FileType;
        int SecondType = ioUnknown;
    } Formats[] = { { "Tiff", ioTIFF }, { "CompuServe Bitmap", ioGIF }, { "JPEG", ioJPEG }, { "PaintBrush", ioPCX },
        { "Multipage PCX", ioDCX }, { "Windows Bitmap", ioBMP }, { "Windows Icon", ioICO }, { "Windows Cursor", ioCUR },
        { "Portable Network Graphics", ioPNG }, { "Windows Metafile", ioWMF }, { "Enhanced Windows Metafile", ioEMF },
        { "Targa Bitmap", ioTGA }, { "Photoshop", ioPSD }, { "Scalable Vector Graphics", ioSVG },
        { "Portable Pixmap, GrayMap, BitMap", ioPXM }, { "Wireless Bitmap", ioWBMP }, { "JPEG2000", ioJP2, ioJ2K },
        { "DICOM Bitmap", ioDICOM }, { "Microsoft HD Photo and JPEG XR", ioHDP }, { "WebP", ioWEBP },
        { "WIC", ioDDS, ioHEIF }, { "Camera RAW", ioRAW } };
    constexpr int MostShown = 8;
    QString filter = "All Known Image Formats|" + PatternsOf(ImageExtensions(), u';') + u'|';
    for (const auto& [name, type, second] : Formats) {
        const QStringList extensions = ExtensionsOf({ type, second });
        filter += QStringLiteral("%1 (%2%3)|%4|")
                      .arg(name, PatternsOf(extensions.mid(0, MostShown), u';').toLower(),
                          extensions.size() > MostShown ? ".." : "", PatternsOf(extensions, u';').toLower());
    }
    return filter;
}
