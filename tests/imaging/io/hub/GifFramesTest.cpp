#include "imaging/io/hub/IO.h"
#include "imaging/view/View.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

constexpr int Frames = 7;

TRGB ColorOf(int frame)
{
    return { uint8_t(frame * 30), uint8_t(255 - frame * 20), 100 };
}

// Every frame draws one column further and leaves the others.
class GifFrames : public testing::Test
{
protected:
    void SetUp() override
    {
        for (int i = 0; i < Frames; ++i) {
            TIEBitmap column(i == 0 ? Frames : 1, 4);
            column.Fill(TRGB2TColor(ColorOf(i)));
            TZidarUdIO io(column);
            io.Params().GIF_Action = ioGIF_DontRemove;
            io.Params().GIF_XPos = i;
            io.Params().ImageIndex = i;
            if (i == 0)
                ASSERT_TRUE(io.SaveToFile(Path));
            else
                ASSERT_EQ(io.InsertToFileGIF(Path), i + 1) << qPrintable(io.Error());
        }
    }
    void Load(TZidarUdIO& io, int frame) const
    {
        SCOPED_TRACE(frame);
        io.Params().ImageIndex = frame;
        ASSERT_TRUE(io.LoadFromFile(Path));
        ASSERT_EQ(io.IEBitmap()->Width(), Frames);
        for (int x = 0; x < Frames; ++x)
            EXPECT_EQ(io.IEBitmap()->GetPixels(x, 3), ColorOf(x <= frame ? x : 0)) << x;
        EXPECT_EQ(io.Params().ImageCount, Frames);
    }

    const QTemporaryDir Folder;
    const QString Path = Folder.filePath("a.gif");
};

} // namespace

TEST_F(GifFrames, EveryWayOfKeepingThemShowsTheSame)
{
    for (const TIEGIFFrameCaching caching : { iefcNever, iefcAuto, iefcAlways, iefcAllFrames }) {
        TIEView view;
        TZidarUdIO ofView(view), ofBitmap;
        for (TZidarUdIO* io : { &ofView, &ofBitmap }) {
            io->GIFFrameCaching = caching;
            for (const int frame : { 0, 1, 2, 5, 6, 3, 4, 0 })
                Load(*io, frame);
        }
    }
}

TEST_F(GifFrames, AChangedFileIsReadAnew)
{
    TZidarUdIO viewer;
    viewer.GIFFrameCaching = iefcAlways;
    Load(viewer, 2);

    TIEBitmap column(1, 4);
    column.Fill(clWhite);
    TZidarUdIO editor(column);
    editor.Params().ImageIndex = 3;
    editor.Params().GIF_XPos = 3;
    EXPECT_EQ(editor.ReplaceFileGIF(Path), Frames);

    viewer.Params().ImageIndex = 3;
    ASSERT_TRUE(viewer.LoadFromFile(Path));
    EXPECT_EQ(viewer.IEBitmap()->GetPixels(3, 0), TColor2TRGB(clWhite));
    EXPECT_EQ(viewer.IEBitmap()->GetPixels(2, 0), ColorOf(2));

    EXPECT_EQ(editor.InsertToFileGIF(Folder.filePath("none.gif")), 0);
    EXPECT_FALSE(editor.Error().isEmpty());
}
