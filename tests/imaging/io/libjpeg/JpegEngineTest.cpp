#include "imaging/io/libjpeg/JpegEngine.h"

#include <QBuffer>

#include <gtest/gtest.h>

#include <vector>

namespace {

constexpr int Size = 64;
using TRow = std::vector<uint8_t>;

// A file whose left half is blue and right half red, so that the order of the channels shows.
QByteArray BlueAndRed(bool progressive = false)
{
    std::atomic<bool> aborting = false;
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    auto engine = IECreateJpegEngine();
    engine->CreateErrorManager(&aborting);
    engine->Comp_CreateCompress();
    engine->Comp_SetupWriteStream(file);
    engine->Comp_SetImageSize(Size, Size);
    engine->Comp_SetInColorSpace(iejcRGB);
    engine->Comp_SetDefaults();
    engine->Comp_SetQuality(95, true);
    if (progressive)
        engine->Comp_SimpleProgression();
    engine->Comp_StartCompress(true);
    engine->Comp_WriteMarker(iejmCOM, "a comment");
    TRow row(Size * 3, 0);
    for (int x = 0; x < Size; ++x)
        row[size_t(x * 3 + (x < Size / 2 ? 0 : 2))] = 255;
    const uint8_t* rows[] = { row.data() };
    while (engine->Comp_GetNextScanlineIndex() < Size)
        engine->Comp_WriteScanlines(rows, 1);
    engine->Comp_FinishCompress();
    EXPECT_FALSE(aborting);
    return file.data();
}

struct TDecoded
{
    std::vector<TRow> Rows;
    std::string Error;
    int Warnings = 0;
    bool Aborted = false;
};

TDecoded Decode(const QByteArray& file, int rowLimit = Size)
{
    TDecoded result;
    std::atomic<bool> aborting = false;
    QBuffer stream;
    stream.setData(file);
    stream.open(QIODevice::ReadOnly);
    auto engine = IECreateJpegEngine();
    try {
        engine->CreateErrorManager(&aborting);
        engine->Decomp_CreateDecompress();
        engine->Decomp_SetupReadStream(stream);
        engine->Decomp_ReadHeader(true);
        engine->Decomp_SetOutColorSpace(iejcRGB);
        engine->Decomp_StartDecompress();
        while (engine->Decomp_GetOutputScanline() < std::min(engine->Decomp_GetOutputHeight(), rowLimit)) {
            TRow row(size_t(engine->Decomp_GetOutputWidth()) * 3);
            uint8_t* rows[] = { row.data() };
            engine->Decomp_ReadScanlines(rows, 1);
            result.Rows.push_back(row);
        }
        engine->Decomp_FinishDecompress();
    } catch (const EIEJpegException& error) {
        result.Error = error.what();
    }
    result.Warnings = engine->GetNumWarnings();
    result.Aborted = aborting;
    return result;
}

} // namespace

TEST(JpegEngine, PixelsAreBlueGreenRed)
{
    for (const bool progressive : { false, true }) {
        const TDecoded image = Decode(BlueAndRed(progressive));
        EXPECT_EQ(image.Error, "");
        ASSERT_EQ(image.Rows.size(), size_t(Size));
        const TRow& row = image.Rows[Size / 2];
        EXPECT_GT(row[3 * 8 + 0], 240);
        EXPECT_LT(row[3 * 8 + 2], 15);
        EXPECT_LT(row[3 * 56 + 0], 15);
        EXPECT_GT(row[3 * 56 + 2], 240);
    }
}

TEST(JpegEngine, DamagedStreams)
{
    const QByteArray file = BlueAndRed();
    QByteArray lossless = file;
    lossless[lossless.indexOf("\xFF\xC0") + 1] = '\xC3';

    EXPECT_EQ(Decode(lossless).Error, "Unsupported JPEG process (#61)");
    EXPECT_TRUE(Decode(lossless).Aborted);

    EXPECT_EQ(Decode("").Error, "JPEG Corrupted (#54)"); // no start of image
    EXPECT_TRUE(Decode("").Aborted);

    const TDecoded cut = Decode(file.left(file.size() - 40));
    EXPECT_EQ(cut.Error, "");
    EXPECT_FALSE(cut.Aborted);
    EXPECT_EQ(cut.Rows.size(), size_t(Size));
    EXPECT_GT(cut.Warnings, 0);
}

TEST(JpegEngine, StopsBeforeTheEnd)
{
    const TDecoded part = Decode(BlueAndRed(), 10);
    EXPECT_EQ(part.Error, "");
    EXPECT_FALSE(part.Aborted);
    EXPECT_EQ(part.Rows.size(), 10u);
}

TEST(JpegEngine, FullDisk)
{
    struct : QIODevice
    {
        qint64 readData(char*, qint64) override { return -1; }
        qint64 writeData(const char*, qint64) override { return -1; }
    } full;
    full.open(QIODevice::WriteOnly);
    std::atomic<bool> aborting = false;
    auto engine = IECreateJpegEngine();
    engine->CreateErrorManager(&aborting);
    engine->Comp_CreateCompress();
    engine->Comp_SetupWriteStream(full);
    engine->Comp_SetImageSize(8, 1);
    engine->Comp_SetInColorSpace(iejcGray);
    engine->Comp_SetDefaults();
    engine->Comp_StartCompress(true);
    const uint8_t row[8] = {};
    const uint8_t* rows[] = { row };
    engine->Comp_WriteScanlines(rows, 1);
    engine->Comp_FinishCompress();
    EXPECT_TRUE(aborting);
}
