#include "imaging/io/registry/FileFormats.h"

#include "imaging/io/registry/DialogFilter.h"
#include "imaging/io/registry/Formats.h"
#include "imaging/io/settings/IOSettings.h"
#include "platform/FileId.h"
#include "platform/Volumes.h"

#include <QFileInfo>

#include <map>
#include <mutex>
#include <tuple>

void IERegisterCodecs(TIEFileFormats& formats); // written by the build: calls every codec's function

QStringList TIEFileFormatInfo::ExtensionList() const
{
    const QString& extensions = FileType == ioOtherWIC ? IEWICExtensions() : Extensions;
    return extensions.isEmpty() ? QStringList() : extensions.split(u';');
}

QString TIEFileFormatInfo::SuitableExtension() const
{
    return ExtensionList().value(0).toLower();
}

TIEFileFormats::TIEFileFormats()
{
    for (const TIEFormat& format : IEFormats()) {
        auto info = std::make_unique<TIEFileFormatInfo>();
        info->FileType = format.FileType;
        info->FullName = QString::fromLatin1(format.FullName);
        const auto isItsOwn = [&](const TIEExtension&, const TIEFormat& of) { return &of == &format; };
        info->Extensions = IEExtensionsWhere(isItsOwn, &TIEExtension::Place).join(u';');
        info->InternalFormat = true;
        fFormats.push_back(std::move(info));
    }
    for (const int fileType : { ioAVI, ioWMV, ioMPEG })
        fVideos.push_back(std::make_unique<TIEFileFormatInfo>(TIEFileFormatInfo { fileType }));
    IERegisterCodecs(*this);
    IndexExtensions();
}

TIECodecSlots& TIEFileFormats::SetCodec(
    int fileType, TIEReadImageStream read, TIEWriteImageStream write, TIETryImageStream test, TIECountImageStream count)
{
    TIEFileFormatInfo* format = Find(fileType);
    if (!format)
        throw std::logic_error("A codec's format has no row in Formats.h: " + std::to_string(fileType));
    format->ReadFunction = std::move(read);
    format->WriteFunction = std::move(write);
    format->TryFunction = std::move(test);
    format->CountFunction = std::move(count);
    return format->Slots;
}

TIEFileFormatInfo* TIEFileFormats::Find(int fileType) const
{
    const auto found = std::ranges::find(fFormats, fileType, [](const auto& format) { return format->FileType; });
    return found == fFormats.end() ? nullptr : found->get();
}

TIEFileFormatInfo* TIEFileFormats::FindWithVideos(int fileType) const
{
    for (const auto& video : fVideos)
        if (video->FileType == fileType)
            return video.get();
    return Find(fileType);
}

TIEFileFormatInfo* TIEFileFormats::FindExtension(const QString& extension) const
{
    return fByExtension.value(extension);
}

void TIEFileFormats::Add(TIEFileFormatInfo format)
{
    fFormats.push_back(std::make_unique<TIEFileFormatInfo>(std::move(format)));
    IndexExtensions();
}

void TIEFileFormats::Remove(int fileType)
{
    const auto found = std::ranges::find(fFormats, fileType, [](const auto& format) { return format->FileType; });
    if (found != fFormats.end())
        fFormats.erase(found);
    IndexExtensions();
}

void TIEFileFormats::IndexExtensions()
{
    fByExtension.clear();
    for (const auto& format : fFormats)
        for (const QString& extension : format->Extensions.toLower().split(u';', Qt::SkipEmptyParts))
            if (!fByExtension.contains(extension)) // the first format that names it has it
                fByExtension.insert(extension, format.get());
}

TIEFileFormats& IEFileFormats()
{
    static TIEFileFormats formats;
    return formats;
}

void IERegisterFileFormat(TIEFileFormatInfo format)
{
    IEFileFormats().Add(std::move(format));
}

void IEUnregisterFileFormat(int fileType)
{
    IEFileFormats().Remove(fileType);
}

const TIEFileFormatInfo* IEFileFormatInfoOf(int fileType)
{
    return fileType == ioUnknown ? nullptr : IEFileFormats().Find(fileType);
}

const TIEFileFormatInfo* IEFileFormatInfoOfExt(const QString& extension)
{
    QString text = extension.toLower();
    if (text.startsWith(u'.'))
        text.remove(0, 1);
    const TIEFileFormats& formats = IEFileFormats(); // its codecs fill the setting
    const QString& furtherTypes = IEIOSettings().WICFileTypes;
    if (!furtherTypes.isEmpty() && IEMatchesPatterns(text, furtherTypes))
        return formats.Find(ioOtherWIC);
    return formats.FindExtension(text);
}

const TIECodecSlots& IECodecSlotsOf(int fileType)
{
    static const TIECodecSlots none;
    const TIEFileFormatInfo* format = IEFileFormats().FindWithVideos(fileType);
    return format ? format->Slots : none;
}

int IEFileFormatExtCount(int fileType)
{
    const TIEFileFormatInfo* format = IEFileFormatInfoOf(fileType);
    return format ? int(format->ExtensionList().size()) : 0;
}

QString IEFileFormatExt(int fileType, int index)
{
    const TIEFileFormatInfo* format = IEFileFormatInfoOf(fileType);
    return format ? format->ExtensionList().value(index) : QString();
}

QString IEWICExtensions()
{
    std::ignore = IEFileFormats(); // its codecs fill the setting
    QString patterns = IEIOSettings().WICFileTypes;
    return patterns.remove(u'*').remove(u'.').toUpper();
}

TIEMetaInfoItems IEMetaInfoSupport(int fileType)
{
    constexpr TIEMetaInfoItems All = ierOtherResources * 2 - 1;
    return IEFormatOf(fileType).Holds & All;
}

QString IEExtractFileExt(const QString& fileName)
{
    const auto name = QStringView(fileName).mid(fileName.lastIndexOf(u'/') + 1);
    const auto dot = name.lastIndexOf(u'.');
    return dot < 0 ? QString() : name.mid(dot).toString().toLower();
}

bool IEMatchesPatterns(const QString& extension, const QString& patterns)
{
    if (patterns == u"*.*" || patterns == u"*.*;")
        return true;
    const QString dotted = (extension.startsWith(u'.') ? extension : u'.' + extension);
    return dotted.size() >= 2 && (patterns + u';').contains(dotted + u';', Qt::CaseInsensitive);
}

int IEFileTypeOfExtText(const QString& extension)
{
    if (const TIEFileFormatInfo* format = IEFileFormatInfoOfExt(extension))
        return format->FileType;
    for (const int fileType : { ioMPEG, ioWMV })
        if (IEMatchesPatterns(extension, IEFormatPatterns(fileType)))
            return fileType;
    return ioUnknown;
}

int IEFileTypeOfExtension(const QString& fileName)
{
    return IEFileTypeOfExtText(IEExtractFileExt(fileName));
}

int IEExtensionToFileType(const QString& fileName)
{
    if (IEIsArchiveName(fileName))
        return ioZIP;
    return IEExtractFileExt(fileName) == u".avi" ? ioAVI : IEFileTypeOfExtension(fileName);
}

int IEFileTypeOrVideo(const QString& fileName, int fileType)
{
    const int byName = fileType ? fileType : IEExtensionToFileType(fileName);
    return byName == ioAVI || byName == ioWMV || byName == ioMPEG ? byName : fileType;
}

bool IEIsArchiveName(const QString& fileName)
{
    static const QString archives =
        QStringLiteral("*.7Z;*.TAR;*.ZIP;*.ZIPX;*.BZIP2;*.BZ2;*.GZIP;*.CAB;*.RAR;*.EPUB;*.ISO;*.CHM;*.LZH");
    return IEMatchesPatterns(IEExtractFileExt(fileName), archives);
}

bool IsKnownImageFormat(const QString& fileName, bool includeVideo)
{
    const TIEFileFormatInfo* format = IEFileFormatInfoOfExt(IEExtractFileExt(fileName));
    if (!format || format->FileType == ioAVI)
        return (includeVideo && IEIsFilm(fileName)) || IEIsUnnamedDICOM(fileName);
    return format->CanRead() && format->FileType != ioZIP;
}

bool IEIsFilm(const QString& fileName)
{
    static const QString films = IEVideoPatterns();
    return IEMatchesPatterns(IEExtractFileExt(fileName), films);
}

bool IEMayBeUnnamedDICOM(const QString& fileName)
{
    const auto namesFormat = [](QChar c) { return c != u'.' && !c.isDigit(); };
    return std::ranges::none_of(IEExtractFileExt(fileName), namesFormat);
}

static bool HoldsDICOM(const QString& path)
{
    constexpr qint64 PreambleSize = 128;
    QFile file(path);
    return QFileInfo(path).isFile() && file.open(QIODevice::ReadOnly) && file.read(PreambleSize + 4).endsWith("DICM");
}

// Lists, commands and views ask again and again, and a network takes its time to open a file.
bool IEIsUnnamedDICOM(const QString& path)
{
    using TVersion = std::tuple<quint64, quint64, qint64, qint64>;
    constexpr size_t Many = 100'000;
    static std::mutex lock;
    static std::map<TVersion, bool> known;

    if (!path.startsWith(u'/') || !IEMayBeUnnamedDICOM(path) || !VolumeAnswers(path))
        return false;
    const TFileStamp now = IEStampOfFile(path);
    const TVersion version(now.Device, now.File, now.Size, now.Time);
    std::unique_lock locked(lock);
    if (const auto found = known.find(version); found != known.end())
        return found->second;
    locked.unlock();
    const bool holds = HoldsDICOM(path);
    locked.lock();
    if (known.size() >= Many)
        known.clear();
    return known[version] = holds;
}
