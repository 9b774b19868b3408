// Recognises a format by its content.
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/settings/IOSettings.h"
#include "platform/ByteReader.h"

#include <QFile>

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
    int Byte(qsizetype offset) const { return offset < Head.size() ? uint8_t(Head[offset]) : -1; }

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

// The 12 bytes that the I/O hub writes before an image in a stream: a name, a zero, the length.
template <char... Name> bool HasBlockHeader(const TProbe& probe)
{
    constexpr char Letters[] = { Name..., 0 };
    return probe.Head.size() > 12 && probe.StartsWith(QByteArrayView(Letters, sizeof...(Name) + 1));
}

// What nearly all photos and drawings begin with. No other format's test would take them, so they needn't be asked.
bool IsPlainJPEG(const TProbe& probe)
{
    return probe.StartsWith("\xFF\xD8\xFF") && !probe.Has(128, "DICM");
}

bool IsPlainPNG(const TProbe& probe)
{
    return probe.Head.size() > 8 && probe.StartsWith("\x89PNG\r\n\x1A\n") && !probe.Has(128, "DICM");
}

bool IsGIF(const TProbe& probe)
{
    return probe.Head.size() > 13 && probe.StartsWith("GIF");
}

bool IsPCX(const TProbe& probe)
{
    return (probe.Head.size() > 4 && probe.StartsWith(QByteArrayView("PCX\0", 4)))
        || (probe.Head.size() > 128 && probe.Byte(0) == 0x0A && probe.Byte(1) <= 5);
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

bool IsBMP(const TProbe& probe)
{
    return probe.Head.size() > 14 && probe.StartsWith("BM");
}

bool IsRIFFAVI(const TProbe& probe)
{
    return probe.StartsWith("RIFF") && probe.Has(8, "AVI ");
}

bool IsRIFFWebP(const TProbe& probe)
{
    return probe.StartsWith("RIFF") && probe.Has(8, "WEBP") && IEIOSettings().ActiveWebPEngine != ieenNone;
}

bool IsPDF(const TProbe& probe)
{
    return probe.StartsWith("%PDF-") && IEIOSettings().ActivePDFEngine != ieenNone;
}

bool IsSVGText(const TProbe& probe)
{
    return probe.Head.contains("<svg");
}

bool IsZIP(const TProbe& probe)
{
    return probe.StartsWith("PK");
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

// In each list the first that matches decides.
constexpr TTest TestsBeforePlugIns[] = {
    { ioJPEG, IsPlainJPEG },
    { ioPNG, IsPlainPNG },
    { ioJPEG, HasBlockHeader<'J', 'F', 'I', 'F'> },
    { ioGIF, IsGIF },
    { ioPCX, HasBlockHeader<'P', 'C', 'X', '2'> },
    { ioPCX, IsPCX },
    { ioTIFF, HasBlockHeader<'T', 'I', 'F', 'F'> },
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
    { ioJPEG, IsJPEG },
    { ioBMP, IsBMP },
};
constexpr TTest TestsAfterPlugIns[] = {
    { ioRAW },
    { ioPDF, IsPDF },
    { ioSVG, IsSVGText },
    { ioWEBP, IsRIFFWebP },
    { ioHEIF, IsOfSystemCodecs<ioHEIF> },
    { ioDDS, IsOfSystemCodecs<ioDDS> },
    { ioOtherWIC, IsOfSystemCodecs<ioOtherWIC> },
    { ioZIP, IsZIP },
};

int FirstMatch(std::span<const TTest> tests, const TProbe& probe)
{
    for (const auto& [fileType, matches] : tests)
        if (matches ? matches(probe) : probe.CodecKnows(fileType))
            return fileType;
    return ioUnknown;
}

int PlugInThatKnows(const TProbe& probe)
{
    for (const auto& format : IEFileFormats().All())
        if (!format->InternalFormat && probe.CodecKnows(format.get()))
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
    if (const int fileType = FirstMatch(TestsBeforePlugIns, probe))
        return fileType;
    if (const int fileType = PlugInThatKnows(probe))
        return fileType;
    return FirstMatch(TestsAfterPlugIns, probe);
}

int IEFileTypeOfFile(const QString& fileName, TIEFileTypeMode mode)
{
    if (fileName.isEmpty() || !QFileInfo(fileName).isFile())
        return ioUnknown;
    QFile file(fileName);
    file.open(QIODevice::ReadOnly);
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
