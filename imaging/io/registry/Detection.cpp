// Recognises a format by its content.
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/Formats.h"
#include "imaging/io/settings/IOSettings.h"
#include "platform/ByteReader.h"
#include "platform/FileToRead.h"

namespace {

struct TProbe
{
    QIODevice& Stream;
    qint64 Start; // position that every test begins at
    QByteArray Head; // the first bytes

    bool StartsWith(QByteArrayView text) const { return Head.startsWith(text); }
    bool Has(qsizetype offset, QByteArrayView text) const
    {
        return offset + text.size() <= Head.size() && QByteArrayView(Head).sliced(offset, text.size()) == text;
    }

    // The codec's own test. One that fails by an exception says no.
    bool CodecKnows(const TIEFileFormatInfo* format) const
    {
        if (!format || !format->TryFunction)
            return false;
        bool answer = false;
        try {
            Stream.seek(Start);
            answer = format->TryFunction(Stream);
        } catch (const std::exception&) { }
        Stream.seek(Start);
        return answer;
    }
    bool CodecKnows(int fileType) const { return CodecKnows(IEFileFormatInfoOf(fileType)); }
};

// A DICOM file may begin with anything, even with another format's signature.
bool HasSignature(const TProbe& probe, const TIEFormat& format)
{
    constexpr qsizetype ShortestFile = 14;
    const std::string_view signature = format.Signature;
    if (signature.empty() || probe.Head.size() <= ShortestFile || probe.Has(128, "DICM"))
        return false;
    const auto isMeant = [](char meant, char c) { return meant == '?' || meant == c; };
    return std::equal(signature.begin(), signature.end(), probe.Head.begin(), isMeant)
        && IEFileFormatInfoOf(format.FileType)->CanRead();
}

// The 12 bytes that the I/O hub writes before an image in a stream: a name, a zero, the length.
bool HasStreamHeader(const TProbe& probe, const TIEFormat& format)
{
    return format.StreamName && probe.Head.size() > 12 && probe.StartsWith(QByteArrayView(format.StreamName, 5));
}

int FormatThatSaysItself(const TProbe& probe)
{
    for (const TIEFormat& format : IEFormats())
        if (HasSignature(probe, format) || HasStreamHeader(probe, format))
            return format.FileType;
    return ioUnknown;
}

bool IsCameraRawSignature(const TProbe& probe)
{
    if (probe.Head.size() <= 16)
        return false;
    if (probe.StartsWith("FUJIFILM") || probe.Has(1, "MRM"))
        return true;
    if (!probe.StartsWith("MM") && !probe.StartsWith("II"))
        return false;
    return probe.Has(2, "RO") || probe.Has(2, "OR") || probe.Has(2, "RS") || probe.Has(8, "CR")
        || (probe.Has(6, "H") && probe.Has(11, "CDR"));
}

// The TIFF codec's test leaves out camera files that are TIFF in form only.
bool IsTIFF(const TProbe& probe)
{
    return !probe.CodecKnows(ioDICOM) && probe.CodecKnows(ioTIFF); // a DICOM preamble can look like TIFF
}

bool IsCameraRawInTIFF(const TProbe& probe)
{
    return IsCameraRawSignature(probe) && IsTIFF(probe);
}

bool IsJPEG(const TProbe& probe)
{
    return !IsCameraRawSignature(probe) && probe.CodecKnows(ioJPEG);
}

bool IsRIFFAVI(const TProbe& probe)
{
    return probe.StartsWith("RIFF") && probe.Has(8, "AVI ");
}

template <int FileType> bool IsOfSystemCodecs(const TProbe& probe)
{
    return IEIOSettings().WICFileTypes != u"-" && probe.CodecKnows(FileType);
}

struct TTest
{
    int FileType;
    bool (*Matches)(const TProbe&) = nullptr; // none: the codec's own test
};

// Tests that would also take files of others: in each list the first that matches decides.
constexpr TTest FirstTests[] = {
    { ioPCX },
    { ioHDP },
    { ioRAW, IsCameraRawInTIFF },
    { ioTIFF, IsTIFF },
    { ioDICOM },
    { ioICO },
    { ioCUR },
    { ioTGA },
    { ioPXM },
    { ioJP2 },
    { ioJ2K },
    { ioAVI, IsRIFFAVI },
    { ioDCX },
    { ioWMF },
    { ioEMF },
    { ioPSD },
    { ioIEN },
    { ioBMP },
    { ioJPEG, IsJPEG },
};
constexpr TTest LastTests[] = {
    { ioRAW },
    { ioSVG },
    { ioHEIF, IsOfSystemCodecs<ioHEIF> },
    { ioDDS, IsOfSystemCodecs<ioDDS> },
    { ioOtherWIC, IsOfSystemCodecs<ioOtherWIC> },
    { ioZIP },
};

int FirstMatch(std::span<const TTest> tests, const TProbe& probe)
{
    for (const auto& [fileType, matches] : tests)
        if (matches ? matches(probe) : probe.CodecKnows(fileType))
            return fileType;
    return ioUnknown;
}

int OtherThatKnows(const TProbe& probe)
{
    const auto isIn = [](std::span<const TTest> tests, int fileType) {
        return std::ranges::find(tests, fileType, &TTest::FileType) != tests.end();
    };
    for (const auto& format : IEFileFormats().All())
        if (!isIn(FirstTests, format->FileType) && !isIn(LastTests, format->FileType) && probe.CodecKnows(format.get()))
            return format->FileType;
    return ioUnknown;
}

} // namespace

int DetectFileFormat(QIODevice& stream)
{
    constexpr int HeadSize = 500;
    const qint64 start = stream.pos();
    const TProbe probe { stream, start, stream.read(HeadSize) };
    stream.seek(start);
    if (probe.Head.isEmpty())
        return ioUnknown;
    if (const int fileType = FormatThatSaysItself(probe))
        return fileType;
    if (const int fileType = FirstMatch(FirstTests, probe))
        return fileType;
    if (const int fileType = OtherThatKnows(probe))
        return fileType;
    return FirstMatch(LastTests, probe);
}

int IEFileTypeOfFile(const QString& fileName, TIEFileTypeMode mode)
{
    if (fileName.isEmpty() || !QFileInfo(fileName).isFile())
        return ioUnknown;
    TIEFileToRead file(fileName);
    (void)file.open(QIODevice::ReadOnly);
    return IEFileTypeOfFile(file, fileName, mode);
}

int IEFileTypeOfFile(QIODevice& file, const QString& fileName, TIEFileTypeMode mode)
{
    const int content = file.isOpen() ? DetectFileFormat(file) : ioUnknown;
    const QString extension = IEExtractFileExt(fileName);
    const TIEFileFormatInfo* format = IEFileFormatInfoOfExt(extension);

    if (format) {
        // Cameras write files that are TIFF in form.
        if (format->FileType == ioRAW && (content == ioTIFF || (content == ioOtherWIC && mode != ieftContent)))
            return ioRAW;
        if (!format->InternalFormat)
            return format->FileType;
        if (format->FileType == ioIEV || format->FileType == ioALL)
            return content;
    }
    if (mode == ieftBothAgree && content) {
        if (!format)
            return content == ioAVI && extension == u".avi" ? ioAVI : ioUnknown;
        const auto isIcon = [](int type) { return type == ioICO || type == ioCUR; };
        const bool agree = content == format->FileType || (isIcon(content) && isIcon(format->FileType));
        return agree ? format->FileType : ioUnknown;
    }
    if (mode == ieftContentFirst && !content && format)
        return format->FileType;
    return content;
}
