#include "imaging/codecs/gif/GifOptimizer.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "platform/SafeFile.h"

#include <QFileInfo>
#include <QImageReader>
#include <QRandomGenerator>
#include <QTemporaryDir>

namespace {

// By a decoder that isn't ours.
QList<QImage> PicturesOf(const QString& path)
{
    QList<QImage> pictures;
    for (QImageReader reader(path); reader.canRead();)
        pictures += reader.read().convertToFormat(QImage::Format_ARGB32_Premultiplied);
    return pictures;
}

TEST(GifOptimizer, StoresWhatChangesAndShowsTheSamePictures)
{
    QImage picture(60, 50, QImage::Format_ARGB32);
    picture.fill(Qt::red);
    picture.setPixel(59, 49, 0);
    const std::vector<std::pair<QPoint, QRgb>> changes[] = { {},
        { { { 10, 20 }, 0xFF0000FF }, { { 30, 40 }, 0xFF000000 } }, { { { 5, 5 }, 0xFF00FF00 } }, { { { 50, 2 }, 0 } },
        { { { 50, 2 }, 0xFFFF0000 } }, {} };
    TZidarUdMIO animation;
    for (const auto& change : changes) {
        for (const auto& [place, color] : change)
            picture.setPixel(place, color);
        animation.IEMBitmap()->Add(TIEBitmap(picture));
    }
    const QTemporaryDir folder;
    const QString source = folder.filePath("a.gif"), target = folder.filePath("b.gif");
    ASSERT_TRUE(animation.SaveToFile(source));
    OptimizeAnimatedGif(source, target);
    ASSERT_EQ(PicturesOf(target).size(), 6);
    EXPECT_TRUE(PicturesOf(target) == PicturesOf(source));

    TZidarUdIO io;
    io.Params().GIF_RAWLoad = true;
    ASSERT_TRUE(io.LoadFromFile(target));
    EXPECT_EQ(io.Params().GIF_Action, ioGIF_DontRemove);
    ASSERT_TRUE(io.LoadFromFile(target + "::1"));
    EXPECT_EQ(QRect(io.Params().GIF_XPos, io.Params().GIF_YPos, io.IEBitmap()->Width(), io.IEBitmap()->Height()),
        QRect(10, 20, 21, 21));
    EXPECT_THROW(OptimizeAnimatedGif(folder.filePath("none.gif"), target), std::runtime_error);
}

TEST(GifOptimizer, MakesNoAnimationLarger)
{
    QRandomGenerator random(1);
    QImage noise(200, 200, QImage::Format_RGB32), plain = noise;
    plain.fill(Qt::white);
    for (int i = 0; i < 200 * 200; ++i)
        noise.setPixel(i % 200, i / 200, random.bounded(2) ? 0xFFFFFFFF : 0xFF000000);
    TZidarUdMIO animation;
    for (const QImage& picture : { noise, plain }) // which is smaller than what changes
        animation.IEMBitmap()->Add(TIEBitmap(picture));
    const QTemporaryDir folder;
    const QString source = folder.filePath("a.gif"), target = folder.filePath("b.gif");
    ASSERT_TRUE(animation.SaveToFile(source));
    OptimizeAnimatedGif(source, target);
    EXPECT_LE(QFileInfo(target).size(), QFileInfo(source).size());
    EXPECT_TRUE(PicturesOf(target) == PicturesOf(source));
}

TEST(GifOptimizer, AFewBytesCantFillTheMemory)
{
    const QTemporaryDir folder;
    const QString source = folder.filePath("a.gif");
    ASSERT_TRUE(IEReplaceFile(
        source, QByteArray::fromHex("474946383961 0100 0100 800000 000000ffffff 2c 00ff00ff01000100 00 02024401003b")));
    EXPECT_THROW(OptimizeAnimatedGif(source, folder.filePath("b.gif")), std::runtime_error);
}

} // namespace
