// Why loads fail, and what they may cost.
#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/FrameCount.h"
#include "imaging/io/settings/IOSettings.h"
#include "platform/ByteReader.h"
#include "platform/Streams.h"
#include "tests/support/Codecs.h"
#include "tests/support/Setting.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>
#include <sys/stat.h>

namespace {

QByteArray FileOf(int fileType)
{
    TIEBitmap bitmap = Rainbow(64, 48);
    TIEMemoryStream file;
    EXPECT_TRUE(TZidarUdIO(bitmap).SaveToStream(file, fileType));
    return file.data();
}

TIEFailure FailureOf(const QByteArray& file, int fileType, int index = 0)
{
    TZidarUdIO io;
    io.Params().SetImageIndex(index);
    EXPECT_FALSE(io.LoadFromBuffer(file, fileType));
    return io.Failure();
}

} // namespace

TEST(Failures, EveryReaderKeepsTheBudgetAndTellsDamage)
{
    for (const int fileType : { ioTIFF, ioGIF, ioJPEG, ioPCX, ioBMP, ioICO, ioPNG, ioTGA, ioPXM, ioJP2, ioJ2K, ioWBMP,
             ioDCX, ioPSD, ioHDP, ioDDS, ioHEIF, ioWEBP, ioDICOM }) {
        SCOPED_TRACE(qPrintable(IEFileFormatInfoOf(fileType)->FullName));
        const QByteArray file = FileOf(fileType);
        const TIEFailure cutOff = FailureOf(file.first(16), fileType);
        EXPECT_EQ(cutOff.Kind, iefkDamaged);
        EXPECT_TRUE(cutOff.Reason.startsWith("The image is damaged: ")) << qPrintable(cutOff.Reason);

        TZidarUdIO io;
        const auto base = WithSetting(IEIOSettings().DecodingBudgetBase, 100);
        EXPECT_TRUE(io.LoadFromBuffer(file, fileType)) << "the file's size pays for it";
        const auto share = WithSetting(IEIOSettings().DecodingBudgetPerByte, 0);
        EXPECT_FALSE(io.LoadFromBuffer(file, fileType));
        EXPECT_EQ(io.Failure().Kind, iefkOverBudget);
        EXPECT_TRUE(io.Error().contains("budget of 100 bytes")) << qPrintable(io.Error());
        EXPECT_TRUE(io.IEBitmap()->IsEmpty());
    }
}

TEST(Failures, AllFramesShareOneBudget)
{
    TZidarUdMIO saver;
    for (int i = 0; i < 20; ++i)
        saver.IEMBitmap()->Add(Rainbow(64, 48));
    const auto base = WithSetting(IEIOSettings().DecodingBudgetBase, 64 * 48 * 3 * 10);
    const auto share = WithSetting(IEIOSettings().DecodingBudgetPerByte, 0);
    for (const int fileType : { ioTIFF, ioGIF, ioDCX }) {
        TIEMemoryStream file;
        ASSERT_TRUE(saver.SaveToStream(file, fileType));
        TZidarUdMIO loader;
        loader.AllowMalformedPages = true;
        EXPECT_FALSE(loader.LoadFromBuffer(file.data()));
        EXPECT_EQ(loader.Failure().Kind, iefkOverBudget);
        EXPECT_GE(loader.IEMBitmap()->Count(), 4);
        EXPECT_LE(loader.IEMBitmap()->Count(), 10);
    }
}

TEST(Failures, SoundFilesAreNotCalledDamaged)
{
    QByteArray hierarchical = FileOf(ioJPEG);
    hierarchical[hierarchical.indexOf("\xFF\xC0") + 1] = '\xC5';
    EXPECT_EQ(FailureOf(hierarchical, ioJPEG).Reason, "This kind of image is not supported: hierarchical JPEG.");

    QByteArray floats = FileOf(ioDDS);
    IEStoreLE32(floats.data() + 80, 4); // named by a code
    IEStoreLE32(floats.data() + 84, 116);
    EXPECT_EQ(FailureOf(floats, ioDDS).Kind, iefkUnsupported);

    QByteArray inks = FileOf(ioHDP);
    inks[inks.indexOf("\x24\xC3\xDD\x6F") + 15] = 0x1C; // the last byte of the pixel format's identifier
    EXPECT_EQ(FailureOf(inks, ioHDP).Kind, iefkUnsupported);

    for (const int fileType : { ioTIFF, ioICO, ioHDP })
        EXPECT_EQ(FailureOf(FileOf(fileType), fileType, 4).Reason, "The file has no page or frame 5.") << fileType;
}

TEST(Failures, AFailedReadOfParametersSaysWhyAndEnds)
{
    TZidarUdIO io;
    int ends = 0;
    io.OnFinishWork = [&] { ++ends; };
    EXPECT_FALSE(io.ParamsFromBuffer(FileOf(ioPNG).first(20)));
    EXPECT_EQ(io.Failure().Kind, iefkDamaged);
    EXPECT_EQ(ends, 1);
}

TEST(Failures, NobodyWaitsOnAPipe)
{
    const QTemporaryDir folder;
    const QString pipe = folder.filePath("pipe.tif");
    ASSERT_EQ(mkfifo(qPrintable(pipe), 0600), 0);
    EXPECT_EQ(IEGetFileFramesCount(pipe), 0);
    TZidarUdMIO frames;
    EXPECT_FALSE(frames.LoadFromFile(pipe));
    EXPECT_FALSE(frames.LoadFromFileAuto(pipe));
    EXPECT_FALSE(frames.ParamsFromFile(pipe));
    TIEBitmap bitmap(2, 2);
    TZidarUdIO io(bitmap);
    EXPECT_FALSE(io.InjectJpegEXIF(pipe));
    EXPECT_EQ(io.InsertToFileTIFF(pipe), 0);
    EXPECT_EQ(io.InsertToFileGIF(pipe), 0);
}
