// What a picture looks like to programs that heed colour profiles, transparency and orientation stays when it is saved.
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/params/ExifValues.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/processing/geometry/Rotate.h"
#include "platform/ByteReader.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

// With the tone curve of a power of 1.8.
QByteArray GrayProfile()
{
    const QByteArray white = QByteArray::fromHex("0000f6d6000100000000d32d"), head = QByteArray(12, '\0');
    const std::pair<const char*, QByteArray> tags[] = { { "wtpt", "XYZ " + QByteArray(4, '\0') + white },
        { "kTRC", "curv" + QByteArray(4, '\0') + QByteArray::fromHex("0000000101cd0000") } };
    QByteArray table, data;
    IEAppendBE(table, uint32_t(std::size(tags)));
    for (const auto& [name, value] : tags) {
        table += name;
        IEAppendBE(table, uint32_t(128 + 4 + 12 * std::size(tags) + size_t(data.size())));
        IEAppendBE(table, uint32_t(value.size()));
        data += value;
    }
    QByteArray profile;
    IEAppendBE(profile, uint32_t(128 + table.size() + data.size()));
    profile += QByteArray(4, '\0') + QByteArray::fromHex("02100000") + "mntrGRAYXYZ " + head + "acsp";
    return (profile + QByteArray(28, '\0') + white).leftJustified(128, '\0') + table + data;
}

TIEBitmap Managed(const QString& path)
{
    TZidarUdIO io;
    IEGlobalSettings().EnableCMS = true; // which each load takes at its start
    EXPECT_TRUE(io.LoadFromFile(path)) << qPrintable(io.Error());
    IEGlobalSettings().EnableCMS = false;
    TIEBitmap bitmap = std::move(*io.IEBitmap());
    bitmap.SetPixelFormat(ie24RGB);
    return bitmap;
}

class SavedLook : public testing::Test
{
protected:
    QString Save(TIEBitmap& bitmap, const QString& name, const std::function<void(TIOParams&)>& describe)
    {
        TZidarUdIO io(bitmap);
        describe(io.Params());
        const QString path = fFolder.filePath(name);
        EXPECT_TRUE(io.SaveToFile(path)) << qPrintable(io.Error());
        return path;
    }

private:
    const QTemporaryDir fFolder;
};

} // namespace

TEST_F(SavedLook, ColorsWithoutAPlaceForTheirProfileAreConverted)
{
    TIEBitmap bitmap(16, 16, ie24RGB);
    bitmap.Fill(IEMakeColor(100, 200, 60)); // in sRGB there is less red in it
    for (const char* type : { "png", "jpg", "tif", "psd", "jp2", "gif", "bmp", "ico", "pcx", "ppm", "tga" }) {
        const auto describe = [](TIOParams& params) { params.InputICCProfile().Assign_AdobeRGB1998(); };
        const TRGB color = Managed(Save(bitmap, QStringLiteral("a.") + type, describe)).GetPixels(8, 8);
        EXPECT_LT(color.r, 45) << type;
        EXPECT_NEAR(color.g, 201, 4) << type;
    }
    EXPECT_EQ(bitmap.GetPixels(8, 8).r, 100);
}

// They mark their photos in the EXIF data, which have no profile.
TEST_F(SavedLook, PhotosOfCamerasSetToAdobeRGBKeepTheirColors)
{
    constexpr int sRGB = 1, Uncalibrated = 65535;
    TIEBitmap bitmap(16, 16, ie24RGB);
    bitmap.Fill(IEMakeColor(100, 200, 60)); // in sRGB there is less red in it
    const auto photo = [&](int colorSpace) {
        const QString path = Save(bitmap, "photo.jpg", [&](TIOParams& params) {
            params.EXIF_HasEXIFData = true;
            params.EXIF_InteropIndex = "R03";
            IESetExifNumber(params, &TIOEXIFFields::EXIF_ColorSpace, colorSpace);
            params.InputICCProfile().Assign_AdobeRGB1998();
        });
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::ReadWrite));
        const QByteArray bytes = file.readAll().replace("ICC_PROFILE", "icc_profile"); // which nobody reads
        file.seek(0);
        file.write(bytes);
        return path;
    };
    EXPECT_NEAR(Managed(photo(sRGB)).GetPixels(8, 8).r, 100, 2);
    const QString path = photo(Uncalibrated);
    for (const bool isManaged : { true, false })
        for (const char* type : { "jpg", "png", "tif" }) {
            IEGlobalSettings().EnableCMS = isManaged;
            TZidarUdIO io, saved;
            ASSERT_TRUE(io.LoadFromFile(path));
            IEGlobalSettings().EnableCMS = false;
            EXPECT_EQ(io.IEBitmap()->GetPixels(8, 8).r < 45, isManaged);
            const QString copy = path + '.' + type;
            ASSERT_TRUE(io.SaveToFile(copy));
            EXPECT_LT(Managed(copy).GetPixels(8, 8).r, 45) << type;
            ASSERT_TRUE(saved.ParamsFromFile(copy));
            EXPECT_EQ(saved.Params().InputICCProfile_Assigned(), !isManaged) << type;
            EXPECT_EQ(saved.Params().EXIF_InteropIndex, isManaged ? "" : "R03") << type;
            EXPECT_EQ(saved.Params().EXIF_ColorSpace, isManaged ? sRGB : Uncalibrated) << type;
        }
}

TEST_F(SavedLook, ColorsAreConvertedBeforeTheyAreBlendedOrBecomeInks)
{
    TIEBitmap bitmap(16, 16, ie24RGB);
    bitmap.Fill(IEMakeColor(100, 200, 60)); // no red at all in sRGB
    const auto describe = [](TIOParams& params) {
        params.InputICCProfile().Assign_AdobeRGB1998();
        IESetChosenFormat(params, ioTIFF, ieCMYK);
    };
    EXPECT_LT(Managed(Save(bitmap, "a.tif", describe)).GetPixels(8, 8).r, 45);
    bitmap.AlphaFillRect(0, 0, 15, 15, 128);
    EXPECT_NEAR(Managed(Save(bitmap, "a.ppm", describe)).GetPixels(8, 8).r, 127, 4);
}

TEST_F(SavedLook, GrayStaysGrayAndAsLight)
{
    TIEBitmap bitmap(16, 16, ie24RGB);
    bitmap.Fill(IEMakeColor(100, 100, 100));
    const auto describe = [](TIOParams& params) {
        params.SamplesPerPixel = 1;
        params.InputICCProfile().LoadFromBuffer(GrayProfile());
    };
    for (const char* type : { "png", "jpg", "tif", "psd", "gif", "bmp", "pgm" }) {
        const QString path = Save(bitmap, QStringLiteral("a.") + type, describe);
        TZidarUdIO io;
        ASSERT_TRUE(io.ParamsFromFile(path));
        EXPECT_EQ(io.Params().SamplesPerPixel, 1) << type;
        EXPECT_NEAR(Managed(path).GetPixels(8, 8).g, 118, 2) << type;
    }
    EXPECT_NEAR(Managed(Save(bitmap, "a.ien", describe)).GetPixels(8, 8).g, 118, 2);
    bitmap.SetPixels(0, 0, { 0, 0, 255 }); // now colours have to be written
    EXPECT_NEAR(Managed(Save(bitmap, "b.png", describe)).GetPixels(8, 8).g, 118, 2);
}

TEST_F(SavedLook, PixelsThatWereTurnedAreNotTurnedAgain)
{
    const auto describe = [](TIOParams& params) {
        params.EXIF_HasEXIFData = true;
        params.SetOrientation(6);
    };
    for (const char* type : { "jpg", "tif", "png", "bmp" }) {
        TIEBitmap bitmap(20, 10, ie24RGB);
        TZidarUdIO io(bitmap), saved;
        describe(io.Params());
        IETurnBitmap(bitmap, 3);
        const QString path = Save(bitmap, QStringLiteral("a.") + type, describe);
        saved.Params().SetEnableAdjustOrientation(true);
        ASSERT_TRUE(saved.LoadFromFile(path));
        EXPECT_EQ(QSize(saved.IEBitmap()->Width(), saved.IEBitmap()->Height()), QSize(10, 20)) << type;
        EXPECT_EQ(io.Params().EXIF_Orientation, 6);
    }
}
