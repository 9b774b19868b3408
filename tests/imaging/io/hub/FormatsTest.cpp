// The hub with the codecs that the library has.
#include "imaging/io/registry/Formats.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/processing/analysis/ColorCounts.h"
#include "imaging/processing/pixels/ColorRows.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

TIEBitmap SlowGradient(int width, int height)
{
    TIEBitmap bitmap(width, height, ie24RGB);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            bitmap.SetPixels(x, y, { uint8_t(40 + y), uint8_t(40 + x), uint8_t(200 - x) });
    return bitmap;
}

// The largest difference of a channel, over every seventh pixel.
int LargestDifference(const TIEBitmap& first, const TIEBitmap& second)
{
    int largest = 0;
    for (int y = 0; y < first.Height(); y += 7)
        for (int x = 0; x < first.Width(); x += 7) {
            const TRGB a = first.GetPixels(x, y), b = second.GetPixels(x, y);
            largest = std::max({ largest, std::abs(a.r - b.r), std::abs(a.g - b.g), std::abs(a.b - b.b) });
        }
    return largest;
}

} // namespace

TEST(Formats, WhatIsSavedComesBack)
{
    constexpr int Lossy = 30; // quality and palettes
    const QTemporaryDir folder;
    TIEBitmap picture = SlowGradient(90, 70);
    int formats = 0;
    for (const auto& format : IEFileFormats().All()) {
        if (!format->ReadFunction || !format->WriteFunction || format->Extensions.isEmpty())
            continue;
        if (format->FileType == ioPDF) // comes back as a sheet of paper
            continue;
        SCOPED_TRACE(format->FullName.toStdString());
        const QString path = folder.filePath("picture." + format->SuitableExtension());
        TZidarUdIO saver(picture);
        ASSERT_TRUE(saver.SaveToFile(path)) << qPrintable(saver.Error());
        EXPECT_EQ(picture.PixelFormat(), ie24RGB);

        TZidarUdIO loader;
        EXPECT_TRUE(loader.ParamsFromFile(path)) << qPrintable(loader.Error());
        EXPECT_EQ(loader.Params().FileType, format->FileType);
        EXPECT_EQ(loader.Params().Width, 90);
        EXPECT_EQ(loader.Params().Height, 70);
        ASSERT_TRUE(loader.LoadFromFile(path)) << qPrintable(loader.Error());
        ASSERT_EQ(loader.IEBitmap()->Width(), 90);
        ASSERT_EQ(loader.IEBitmap()->Height(), 70);
        const bool onlyTwoColors = loader.IEBitmap()->PixelFormat() == ie1g;
        EXPECT_LE(LargestDifference(picture, *loader.IEBitmap()), onlyTwoColors ? 255 : Lossy);
        ++formats;
    }
    EXPECT_GE(formats, 3);
}

TEST(Formats, RowsTellWhatFilesHold)
{
    constexpr TIEMetaInfoItems Metadata = ierEXIF | ierICC | ierIPTC | ierXMP;
    const QTemporaryDir folder;
    TIEBitmap picture = SlowGradient(40, 30);
    picture.AlphaFillRect(0, 0, 19, 29, 0);
    for (const TIEFormat& format : IEFormats()) {
        const TIEFileFormatInfo* codec = IEFileFormatInfoOf(format.FileType);
        if (!codec->ReadFunction || !codec->WriteFunction || !format.Extensions.size() || format.FileType == ioPDF)
            continue;
        TZidarUdIO saver(picture), loader;
        TIOParams& params = saver.Params();
        params.BMP_HandleTransparency = loader.Params().BMP_HandleTransparency = true;
        params.EXIF_HasEXIFData = true;
        params.EXIF_Artist = "An artist";
        params.InputICCProfile().Assign_AdobeRGB1998();
        params.IPTC_Info->AddStringItem(2, 80, "An artist");
        params.XMP_Info = "<x:xmpmeta/>";
        params.UpdateDpi(150, 150);
        const QString path = folder.filePath("all." + codec->SuitableExtension());
        ASSERT_TRUE(saver.SaveToFile(path)) << qPrintable(saver.Error());
        ASSERT_TRUE(loader.LoadFromFile(path)) << qPrintable(loader.Error());
        EXPECT_EQ(loader.Params().ContainsInfo() & Metadata, format.Holds & Metadata) << format.FullName;
        EXPECT_EQ(loader.IEBitmap()->HasAlphaChannel(true), format.Alpha != ieahNone) << format.FullName;
        TIEBitmap copy;
        const TIEBitmap& colors = IEBitmapAs24(*loader.IEBitmap(), copy);
        EXPECT_EQ(format.IsLossy || IECountColors(colors, TIEArea::Of(colors)) > 256, format.MostColors > 256)
            << format.FullName;
        EXPECT_EQ(loader.Params().DpiX == 150, format.HoldsOneOf(iehResolution | ierEXIF)) << format.FullName;
    }
}

TEST(Formats, AWrongNameDoesNotMatter)
{
    const QTemporaryDir folder;
    TIEBitmap picture = SlowGradient(20, 10);
    const QString path = folder.filePath("x.jpg");
    TZidarUdIO saver(picture);
    ASSERT_TRUE(saver.SaveToFile(path, ioPNG));

    TZidarUdIO loader;
    EXPECT_FALSE(loader.LoadFromFile(path, false));
    EXPECT_TRUE(loader.LoadFromFile(path, true));
    EXPECT_EQ(loader.Params().FileType, ioPNG);
    EXPECT_EQ(LargestDifference(picture, *loader.IEBitmap()), 0);
}
