#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/Formats.h"

#include "imaging/io/registry/FrameCount.h"
#include "imaging/io/settings/IOSettings.h"

#include <QBuffer>
#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

int Detect(QByteArray content, qint64 start = 0)
{
    QBuffer stream(&content);
    stream.open(QIODevice::ReadOnly);
    stream.seek(start);
    const int fileType = DetectFileFormat(stream);
    EXPECT_EQ(stream.pos(), start);
    return fileType;
}

QByteArray Padded(QByteArray start, int size = 200)
{
    return start.leftJustified(size, '\0');
}

// Adds a format for as long as it lives.
struct TPlugIn
{
    int FileType;

    explicit TPlugIn(TIEFileFormatInfo format)
        : FileType(format.FileType)
    {
        IERegisterFileFormat(std::move(format));
    }
    ~TPlugIn() { IEUnregisterFileFormat(FileType); }
};

struct TSettingsGuard
{
    TIEIOSettings Saved = IEIOSettings();
    ~TSettingsGuard() { IEIOSettings() = Saved; }
};

class TFolder
{
public:
    QString Write(const QString& name, const QByteArray& content) const
    {
        QFile file(fFolder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        return file.fileName();
    }

private:
    QTemporaryDir fFolder;
};

const QByteArray Gif = Padded("GIF89a");
const QByteArray Bmp = Padded("BM");

} // namespace

TEST(FileFormats, ExtensionsNameTheirFormat)
{
    for (const auto& [extension, fileType] :
        std::initializer_list<std::pair<const char*, int>> { { "jpg", ioJPEG }, { ".JPG", ioJPEG }, { ".jfif", ioJPEG },
            { "tif", ioTIFF }, { ".cr2", ioRAW }, { ".psb", ioPSD }, { ".webp", ioWEBP }, { ".avif", ioHEIF } }) {
        const TIEFileFormatInfo* format = IEFileFormatInfoOfExt(extension);
        ASSERT_TRUE(format) << extension;
        EXPECT_EQ(format->FileType, fileType) << extension;
    }
    for (const char* unknown : { "", ".", "xyz", "jp", "jpg;jpe" })
        EXPECT_FALSE(IEFileFormatInfoOfExt(unknown)) << unknown;
    EXPECT_FALSE(IEFileFormatInfoOf(ioUnknown));
    EXPECT_EQ(IEFileFormatExt(ioTIFF, 4), "G3N");
    EXPECT_EQ(IEFileFormatExt(ioTIFF, 6), "");
    EXPECT_EQ(IEFileFormatExtCount(ioTIFF), 6);
    for (const TIEFormat& format : IEFormats())
        for (const TIEExtension& each : format.Extensions)
            EXPECT_EQ(IEFileTypeOfExtText(each.Name), format.FileType) << each.Name;
    EXPECT_EQ(IEExtensionsOfGroup(13).join(' '), "G3N G3F PIX XIF");
    EXPECT_EQ(IEFileFormatInfoOf(ioJPEG)->SuitableExtension(), "jpeg");
    EXPECT_EQ(IEExtractFileExt("/a.b/c"), "");
    EXPECT_EQ(IEExtractFileExt("/a.b/c.Tar.GZ"), ".gz");
}

TEST(FileFormats, FurtherExtensionsOfTheSettingsComeFirst)
{
    const TSettingsGuard guard;
    IEIOSettings().WICFileTypes = "*.JXL;*.ABC";
    EXPECT_EQ(IEFileFormatInfoOfExt(".jxl")->FileType, ioOtherWIC);
    EXPECT_EQ(IEFileFormatExt(ioOtherWIC, 1), "ABC");
    EXPECT_EQ(IEFileFormatInfoOf(ioOtherWIC)->SuitableExtension(), "jxl");
    EXPECT_EQ(IEFileFormatInfoOfExt(".jpg")->FileType, ioJPEG);
}

TEST(FileFormats, WhatOnlyPlugInsReadIsAPictureToo)
{
    EXPECT_EQ(IEFileTypeOfExtension("a.xpm"), ioOtherWIC);
    EXPECT_FALSE(IEWICExtensions().contains("JPG"));
}

TEST(FileFormats, DetectsByContent)
{
    EXPECT_EQ(Detect(Gif), ioGIF);
    EXPECT_EQ(Detect("in front" + Gif, 8), ioGIF);
    EXPECT_EQ(Detect(Bmp), ioBMP);
    QByteArray pink = Bmp, withJpegInside = Bmp;
    for (QByteArray* bitmap : { &pink, &withJpegInside })
        bitmap->replace(14, 1, "\x28").replace(54, 3, "\xFF\xD8\xFF");
    EXPECT_EQ(Detect(pink), ioBMP);
    EXPECT_EQ(Detect(withJpegInside.replace(30, 1, "\x04")), ioJPEG);
    EXPECT_EQ(Detect(Padded(QByteArray("JFIF\0\0\0\0\x10\0\0\0", 12))), ioJPEG);
    EXPECT_EQ(Detect(Padded("RIFF....AVI LIST")), ioAVI);
    EXPECT_EQ(Detect(Padded("RIFF....WEBPVP8 ")), ioWEBP);
    EXPECT_EQ(Detect(Padded("\x0A\x05\x01\x08")), ioPCX);
    EXPECT_EQ(Detect(QByteArray("\x0A\x05\x01\x08").leftJustified(128)), ioUnknown); // no room for a PCX header
    EXPECT_EQ(Detect("<?xml version='1.0'?>\n<svg width='1'/>"), ioSVG);
    for (const QByteArray& nothing : { QByteArray(), QByteArray("B"), QByteArray("plain text, long enough") })
        EXPECT_EQ(Detect(nothing), ioUnknown);
}

TEST(FileFormats, PlugInsAreAskedAndAFailingTestIsPassedOver)
{
    TIEFileFormatInfo failing { .FileType = 5001, .Extensions = "BAD" };
    failing.TryFunction = [](QIODevice& stream) -> bool {
        stream.readAll();
        throw std::runtime_error("broken");
    };
    TIEFileFormatInfo knowing { .FileType = 5002, .Extensions = "OWN" };
    knowing.TryFunction = [](QIODevice& stream) { return stream.read(3) == "OWN"; };
    const TPlugIn first(failing), second(knowing);
    EXPECT_EQ(Detect("OWN format"), 5002);
    EXPECT_EQ(Detect("another"), ioUnknown);
    EXPECT_EQ(IEFileFormatInfoOfExt(".own")->FileType, 5002);

    // The extension of a plug-in's format decides, whatever the file holds.
    const TFolder folder;
    EXPECT_EQ(IEFileTypeOfFile(folder.Write("a.own", Gif), ieftContent), 5002);
}

TEST(FileFormats, ContentAndExtensionTogetherDecide)
{
    const TFolder folder;
    const struct
    {
        const char* Name;
        QByteArray Content;
        int ByContent, BothAgree, ContentFirst;
    } cases[] = {
        { "right.gif", Gif, ioGIF, ioGIF, ioGIF },
        { "wrong.tif", Gif, ioGIF, ioUnknown, ioGIF },
        { "none", Gif, ioGIF, ioUnknown, ioGIF },
        { "empty.gif", {}, ioUnknown, ioUnknown, ioGIF },
        { "text.xyz", "nothing", ioUnknown, ioUnknown, ioUnknown },
        { "film.avi", Padded("RIFF....AVI "), ioAVI, ioAVI, ioAVI },
        { "film.xyz", Padded("RIFF....AVI "), ioAVI, ioUnknown, ioAVI },
    };
    for (const auto& [name, content, byContent, bothAgree, contentFirst] : cases) {
        const QString path = folder.Write(name, content);
        EXPECT_EQ(IEFileTypeOfFile(path, ieftContent), byContent) << name;
        EXPECT_EQ(IEFileTypeOfFile(path, ieftBothAgree), bothAgree) << name;
        EXPECT_EQ(IEFileTypeOfFile(path, ieftContentFirst), contentFirst) << name;
    }
    EXPECT_EQ(IEFileTypeOfFile("/does/not/exist.gif", ieftContentFirst), ioUnknown);
}

TEST(FileFormats, KnownMeansThatItCanBeShown)
{
    const TIEReadImageStream read = [](QIODevice&, TIEBitmap&, TIOParams&, TProgressRec&, bool) {};
    const TPlugIn readable({ .FileType = 5001, .Extensions = "CAN", .ReadFunction = read });
    const TPlugIn writable({ .FileType = 5002, .Extensions = "CANNOT" });
    EXPECT_TRUE(IsKnownImageFormat("/x/a.can"));
    EXPECT_TRUE(IsKnownImageFormat("A.CAN"));
    EXPECT_FALSE(IsKnownImageFormat("a.cannot"));
    EXPECT_FALSE(IsKnownImageFormat("a.ps"));
    EXPECT_FALSE(IsKnownImageFormat("a.iev"));
    EXPECT_FALSE(IsKnownImageFormat("can"));
    EXPECT_FALSE(IsKnownImageFormat("film.MP4"));
    EXPECT_TRUE(IsKnownImageFormat("film.MP4", true));
}

TEST(FrameCount, OfPDFWithoutEngine)
{
    const auto count = [](QByteArray text) {
        QBuffer stream(&text);
        stream.open(QIODevice::ReadOnly);
        return IEScanPDFPageCount(stream);
    };
    const QByteArray tree = "<< /Type /Pages /Kids [ ] /Count 12 >>";
    EXPECT_EQ(count("%PDF-1.4 << /A 1 >> " + tree), 12);
    EXPECT_EQ(count(QByteArray(1 << 20, ' ').replace((1 << 20) - 10, 10, tree.first(10)) + tree.sliced(10)), 12);
    EXPECT_EQ(count("<< /Type /Pages /Parent 1 0 R /Count 5 >>"), 0);
    EXPECT_EQ(count("<< /Type /Pages /Count -5 >>"), 0);
    EXPECT_EQ(count("<< << <<"), 0);
}
