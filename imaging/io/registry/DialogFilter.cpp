#include "imaging/io/registry/DialogFilter.h"

#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/Formats.h"

#include <QCoreApplication>

#include <set>

namespace {

constexpr int MainFormats[] = { ioJPEG, ioPNG, ioBMP, ioTIFF, ioGIF, ioDICOM, ioRAW, ioIEN, ioPSD, ioSVG, ioPDF, ioPS,
    ioJP2, ioJ2K, ioHEIF, ioWEBP, ioHDP, ioWMF, ioEMF, ioICO, ioCUR };
bool IsMultiImage(TIEShowFormats kind)
{
    return kind == iesfMultiImagesAndVideos || kind == iesfMultiImagesOnly;
}

// "a;b;c;" cut after so many patterns, without the last ";".
QString FirstPatterns(const QString& patterns, int count)
{
    const QStringList all = patterns.split(u';', Qt::SkipEmptyParts);
    return all.mid(0, count).join(u';');
}

QString Tr(const char* text)
{
    return QCoreApplication::translate("ImageFormats", text);
}

QString Entry(const QString& name, const QString& shownPatterns, const QString& patterns)
{
    return QStringLiteral("%1 (%2)|%3").arg(name, shownPatterns, patterns);
}

class TFilterBuilder
{
public:
    TFilterBuilder(bool save, TIEShowFormats kind, int defaultFileType, int maxAllPatterns)
        : fSave(save)
        , fKind(kind)
        , fDefaultFileType(defaultFileType)
        , fMaxAllPatterns(maxAllPatterns ? maxAllPatterns : INT_MAX)
    { }

    void AddFormat(const TIEFileFormatInfo* format)
    {
        if (!format || fListed.contains(format->FileType) || !Belongs(*format))
            return;
        const QString patterns = IEFormatPatterns(format->FileType);
        if (patterns.isEmpty())
            return;
        fAll += FirstPatterns(patterns, fMaxAllPatterns) + u';';
        fFirst += FirstPatterns(patterns, 1) + u';';
        const QString shown = FirstPatterns(patterns, IEFormatOf(format->FileType).PatternsShown);
        AddEntry(format->FileType, Entry(format->FullName, shown, patterns));
        fListed.insert(format->FileType);
    }

    void AddMedia(int fileType, const char* name)
    {
        const QString patterns = IEFormatPatterns(fileType).toLower();
        fAll += patterns + u';';
        fFirst += patterns + u';';
        AddEntry(fileType, Entry(Tr(name), patterns, patterns));
    }

    void AddExtended(const QString& filters)
    {
        const QStringList parts = filters.split(u'|');
        QStringList patterns;
        for (qsizetype i = 1; i < parts.size(); i += 2)
            patterns += parts[i].trimmed();
        if (!filters.trimmed().isEmpty()) {
            fFilter += u'|' + filters.trimmed();
            if (!fDefaultEntry.isEmpty())
                fDefaultEntry += u'|' + filters.trimmed();
        }
        if (!patterns.isEmpty())
            fAll += patterns.join(u';') + u';';
    }

    QString Result() const
    {
        if (fSave)
            return fDefaultEntry.isEmpty() ? fFilter.mid(1) : fDefaultEntry;
        const QString everything = AllEntry() + Entry(Tr("All Files"), QStringLiteral("*.*"), QStringLiteral("*.*"));
        return fDefaultEntry.isEmpty() ? everything + fFilter : fDefaultEntry + u'|' + everything;
    }

private:
    bool Belongs(const TIEFileFormatInfo& format) const
    {
        if (!(fSave ? format.CanWrite() : format.CanRead()))
            return false;
        return !IsMultiImage(fKind) || (fSave ? IEMIOCanSave(format.FileType) : IEMIOCanLoad(format.FileType));
    }

    void AddEntry(int fileType, const QString& entry)
    {
        fFilter += u'|' + entry;
        if (fileType == fDefaultFileType)
            fDefaultEntry = entry;
    }

    // The first entry of an open dialog: whatever the others show.
    QString AllEntry() const
    {
        const QString all = FirstPatterns(fAll, INT_MAX);
        const auto shortened = [&](const char* name) {
            constexpr int Shown = 5;
            return Entry(Tr(name), FirstPatterns(fFirst, Shown) + QStringLiteral("..."), all) + u'|';
        };
        switch (fKind) {
        case iesfAllOnly:
            return {};
        case iesfVideosOnly:
            return Entry(Tr("All Video Files"), all, all) + u'|';
        case iesfLayerFormatsOnly:
            return shortened("All Layer Image Files");
        case iesfMultiImagesAndVideos:
        case iesfMultiImagesOnly:
            return shortened("All Multi-Image Files");
        default:
            return shortened("All Image Files");
        }
    }

    const bool fSave;
    const TIEShowFormats fKind;
    const int fDefaultFileType;
    const int fMaxAllPatterns;
    std::set<int> fListed;
    QString fFilter; // every entry, each behind a "|"
    QString fDefaultEntry;
    QString fAll;
    QString fFirst; // one pattern of each format
};

} // namespace

QString IEBuildDialogFilter(bool isSaveDialog, TIEShowFormats showFormats, int defaultFileType,
    const QString& extendedFilters, int maxAllPatterns)
{
    TFilterBuilder builder(isSaveDialog, showFormats, defaultFileType, maxAllPatterns);
    const auto isOneOf = [=](std::initializer_list<TIEShowFormats> kinds) {
        return std::ranges::find(kinds, showFormats) != kinds.end();
    };
    if (isOneOf({ iesfLayerFormatsOnly, iesfLayerFormatsPriority }))
        for (const int fileType : MainFormats)
            if (IEFormatOf(fileType).HoldsOneOf(iehLayers))
                builder.AddFormat(IEFileFormatInfoOf(fileType));
    if (isOneOf({ iesfImagesAndVideos, iesfImagesOnly, iesfAllOnly, iesfLayerFormatsPriority }))
        for (const int fileType : MainFormats)
            builder.AddFormat(IEFileFormatInfoOf(fileType));
    if (!isOneOf({ iesfVideosOnly, iesfLayerFormatsOnly }))
        for (const auto& format : IEFileFormats().All())
            builder.AddFormat(format.get());
    if (isOneOf({ iesfImagesAndVideos, iesfVideosOnly, iesfAllOnly, iesfMultiImagesAndVideos })) {
        builder.AddMedia(ioAVI, "AVI Video");
        if (!isSaveDialog) {
            builder.AddMedia(ioMPEG, "MPEG Video");
            builder.AddMedia(ioWMV, "Windows Media Video");
        }
    }
    builder.AddExtended(extendedFilters);
    return builder.Result();
}

QStringList IENameFilters(const QString& dialogFilter)
{
    const QStringList parts = dialogFilter.split(u'|');
    QStringList filters;
    for (qsizetype i = 0; i + 1 < parts.size(); i += 2) {
        const QString name = parts[i].section(QStringLiteral(" ("), 0, 0);
        const QString patterns =
            parts[i + 1] == u"*.*" ? QStringLiteral("*") : QString(parts[i + 1]).replace(u';', u' ');
        filters += QStringLiteral("%1 (%2)").arg(name, patterns);
    }
    return filters;
}

QString IEFormatPatterns(int fileType)
{
    switch (fileType) {
    case ioAVI:
        return QStringLiteral("*.AVI");
    case ioWMV:
        return QStringLiteral("*.WMV");
    case ioMPEG:
        return QStringLiteral("*.MPEG;*.MPG;*.MPE;*.MP4;*.MKV;*.MOV;*.M4V;*.MTS;*.M2TS;*.3GP;*.WEBM");
    default: {
        const TIEFileFormatInfo* format = IEFileFormatInfoOf(fileType);
        const QStringList extensions = format ? format->ExtensionList() : QStringList();
        return extensions.isEmpty() ? QString() : QStringLiteral("*.") + extensions.join(u";*.").toLower();
    }
    }
}

QString IEAllFormatsPatterns(bool forReading, bool forWriting, bool includeVideo)
{
    QStringList patterns;
    for (const auto& format : IEFileFormats().All())
        if ((forReading && format->ReadFunction) || (forWriting && format->WriteFunction))
            patterns += IEFormatPatterns(format->FileType);
    if (includeVideo)
        patterns += forReading ? IEVideoPatterns() : IEFormatPatterns(ioAVI);
    patterns.removeAll(QString());
    return patterns.join(u';');
}

QString IEVideoPatterns()
{
    return QStringList { IEFormatPatterns(ioAVI), IEFormatPatterns(ioMPEG), IEFormatPatterns(ioWMV) }.join(u';');
}

bool IEMIOCanLoad(int fileType)
{
    const TIEFileFormatInfo* format = IEFileFormats().FindWithVideos(fileType);
    const bool isImage = format && format == IEFileFormatInfoOf(fileType);
    return format && format->ReadFunction && (!isImage || IEFormatOf(fileType).HoldsOneOf(iehPages));
}

bool IEMIOCanSave(int fileType)
{
    return fileType == ioAVI || IECodecSlotsOf(fileType).MakeFrameWriter;
}
