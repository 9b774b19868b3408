#include "imaging/io/hub/IO.h"
#include "imaging/io/metafile/Metafile.h"
#include "imaging/io/settings/IOSettings.h"
#include "platform/Streams.h"
#include "tests/imaging/io/metafile/Records.h"
#include "tests/support/Setting.h"

#include <QTemporaryFile>

#include <gtest/gtest.h>

namespace {

// A black ellipse that leaves the corners unpainted.
QByteArray Drawing(int width = 400, int height = 200)
{
    return Emf(width, height, { { 37, 0x80000004 }, { 42, 0, 0, width, height } });
}

class MetafileImport : public testing::Test
{
protected:
    QString Saved(const QByteArray& content)
    {
        EXPECT_TRUE(fFile.open() && fFile.resize(0) && fFile.write(content) == content.size());
        fFile.close();
        return fFile.fileName();
    }
    QSize Size() const { return { Bitmap.Width(), Bitmap.Height() }; }
    TColor Color(int x, int y) const { return TRGB2TColor(Bitmap.GetPixels(x, y)); }
    int Alpha(int x, int y) { return Bitmap.AlphaChannel().Scanline(y)[x]; }

    TIEBitmap Bitmap;
    TZidarUdIO IO { Bitmap };

private:
    QTemporaryFile fFile;
};

TEST_F(MetafileImport, GivesTheSizeAskedForWithinTheLimits)
{
    const auto side = WithSetting(IEIOSettings().MaxImageEMFSize, 1000);
    const auto area = WithSetting(IEIOSettings().MaxImageEMFMatrixSize, 250000);
    const struct
    {
        QSize Own, Asked;
        bool MaintainAR;
        QSize Result;
    } cases[] = { { { 400, 200 }, { -1, 300 }, true, { 600, 300 } }, { { 400, 200 }, { 500, 500 }, true, { 500, 250 } },
        { { 400, 200 }, { 50, 70 }, false, { 50, 70 } }, { { 400, 200 }, { 100, -1 }, false, { 100, 50 } },
        { { 400, 200 }, { 0, 50 }, true, { 400, 200 } }, { { 2000, 2000 }, { -1, -1 }, true, { 500, 500 } },
        { { 40000, 1 }, { -1, -1 }, true, { 1000, 1 } } };
    for (const auto& c : cases) {
        const QString name = Saved(Drawing(c.Own.width(), c.Own.height()));
        EXPECT_TRUE(IO.ImportMetafile(name, c.Asked.width(), c.Asked.height(), c.MaintainAR));
        EXPECT_EQ(Size(), c.Result);
        EXPECT_EQ(IO.Params().OriginalWidth, c.Result.width());
        EXPECT_EQ(IO.Params().FileType, ioEMF);
    }
    EXPECT_FALSE(IO.ImportMetafile(Saved(Drawing()), 0, 0));
    EXPECT_FALSE(IO.ImportMetafile(Saved("no drawing")));
    EXPECT_TRUE(IO.Aborting());
    EXPECT_EQ(Size(), QSize(1000, 1));
}

TEST_F(MetafileImport, ADrawingIsMadeNoLargerThanItsFileAccountsFor)
{
    constexpr int64_t Budget = 3 << 20;
    const auto base = WithSetting(IEIOSettings().DecodingBudgetBase, Budget);
    const auto each = WithSetting(IEIOSettings().DecodingBudgetPerByte, 0);
    ASSERT_TRUE(IO.LoadFromFile(Saved(Drawing(5000, 5000)))) << qPrintable(IO.Error());
    EXPECT_GT(Size().width(), 400);
    EXPECT_LT(int64_t(Size().width()) * Size().height() * 7, Budget);
}

TEST_F(MetafileImport, StreamsAreAlwaysScaledAndFilesWhenAsked)
{
    IO.Params().LoadToWidth = 100;
    IO.Params().AutoScaleImport = false;
    ASSERT_TRUE(IO.LoadFromFile(Saved(Drawing())));
    EXPECT_EQ(Size(), QSize(400, 200));
    ASSERT_TRUE(IO.LoadFromBuffer(Drawing()));
    EXPECT_EQ(Size(), QSize(100, 50));
    ASSERT_TRUE(IO.ParamsFromBuffer(Wmf(30, 20, {})));
    EXPECT_EQ(IO.Params().Width, 30);
    EXPECT_EQ(IO.Params().FileType, ioWMF);
}

TEST_F(MetafileImport, WithoutBackgroundWhatIsNotPaintedIsTransparent)
{
    const auto none = WithSetting(IEIOSettings().EMFBackgroundColor, clNone);
    IO.SetBackground(Blue);
    const QByteArray file = Drawing();
    TIEBlockStream stream(file);
    const auto expectCorner = [&](bool isLoaded, TColor corner) {
        ASSERT_TRUE(isLoaded);
        EXPECT_EQ(Color(0, 0), corner);
        EXPECT_EQ(Alpha(0, 0), 0);
        EXPECT_EQ(Color(200, 100), clBlack);
        EXPECT_EQ(Alpha(200, 100), 255);
    };
    expectCorner(IO.LoadFromBuffer(file), Blue);
    expectCorner(IO.ImportMetafile(Saved(file)), clWhite);
    expectCorner(IO.ImportMetafile(TMetafile(stream), -1, -1, true, Red, true), Red);
}

TEST_F(MetafileImport, MergingDrawsOverThePictureInNoMoreThanTheLargestSize)
{
    EXPECT_TRUE(Bitmap.Allocate(60, 60, ie24RGB, Red));
    IO.MergeMetafile(Saved(Drawing()), 10, 20, 40, -1);
    EXPECT_EQ(Color(30, 30), clBlack);
    EXPECT_EQ(Color(11, 21), Red);
    EXPECT_EQ(Color(30, 45), Red);

    IO.MergeMetafile(Saved(Drawing(20000, 10000)), -15970, -4000, -1, -1);
    EXPECT_FALSE(IO.Aborting());
    EXPECT_EQ(Color(25, 1), clBlack);
    EXPECT_EQ(Color(35, 1), Red);
}

} // namespace
