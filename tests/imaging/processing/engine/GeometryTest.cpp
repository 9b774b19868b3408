#include "imaging/processing/engine/Proc.h"

#include "imaging/processing/geometry/Flip.h"
#include "imaging/processing/geometry/Rotate.h"
#include "imaging/view/View.h"

TEST(Geometry, TurnsFlipsAndInvertsWithUndo)
{
    TIEView view;
    EXPECT_TRUE(view.CurrentBitmap().Allocate(30, 20, ie24RGB));
    view.CurrentBitmap().SetPixels(29, 0, { 255, 255, 255 });
    TZidarUdProc& proc = view.Proc();
    proc.UndoLimit = 9;
    int finished = 0;
    proc.OnFinishWork = [&] { ++finished; };
    const auto brightAt = [&](int x, int y) { return proc.IEBitmap().GetPixels(x, y).g == 255; };

    view.Select(0, 0, 4, 4); // of no matter to what moves the whole image
    proc.Rotate(90);
    EXPECT_EQ(proc.IEBitmap().Width(), 20);
    EXPECT_TRUE(brightAt(0, 0));
    EXPECT_EQ(proc.UndoCaption(0), QStringLiteral("Rotate -90°"));
    proc.Flip(fdVertical);
    EXPECT_TRUE(brightAt(0, 29));
    proc.Flip(fdNone);
    EXPECT_EQ(proc.UndoCount(), 2);
    EXPECT_EQ(finished, 3);
    proc.Undo();
    proc.Undo();
    EXPECT_TRUE(brightAt(29, 0));

    view.Select(0, 0, 4, 4);
    proc.Negative();
    EXPECT_TRUE(brightAt(2, 2));
    EXPECT_FALSE(brightAt(10, 10));
    EXPECT_EQ(finished, 4);
    proc.Rotate(10, ierBilinear, clNone);
    EXPECT_EQ(proc.UndoCaption(0), QStringLiteral("Rotate -10°"));
    EXPECT_TRUE(proc.IEBitmap().HasAlphaChannel(true));
}
