#include "imaging/processing/engine/Proc.h"
#include "tests/support/Layers.h"

#include <QPainter>

namespace {

constexpr QRect Page(0, 0, 200, 150);

QImage Seen(const TIEView& view)
{
    const TIEBitmap& picture = view.BackgroundBitmap();
    const QRect all = view.LayersRect();
    return Merged(view)
        .ToQImage()
        .convertToFormat(QImage::Format_RGB32)
        .copy(-all.x(), -all.y(), picture.Width(), picture.Height());
}

} // namespace

TEST(LayerPlaces, StayOnThePictureWhateverChangesItsSize)
{
    struct TCase
    {
        const char* Name;
        std::function<void(TZidarUdProc&)> Change;
        QTransform Moved;
        QSize Size;
    };
    const TCase cases[] = {
        { "right", [](auto& proc) { proc.Rotate(-90); }, QTransform(0, 1, -1, 0, 150, 0), { 150, 200 } },
        { "left", [](auto& proc) { proc.Rotate(90); }, QTransform(0, -1, 1, 0, 0, 200), { 150, 200 } },
        { "around", [](auto& proc) { proc.Rotate(180); }, QTransform(-1, 0, 0, -1, 200, 150), { 200, 150 } },
        { "mirrored", [](auto& proc) { proc.Flip(fdHorizontal); }, QTransform(-1, 0, 0, 1, 200, 0), { 200, 150 } },
        { "upside down", [](auto& proc) { proc.Flip(fdVertical); }, QTransform(1, 0, 0, -1, 0, 150), { 200, 150 } },
        { "double", [](auto& proc) { proc.Resample(400, 300); }, QTransform::fromScale(2, 2), { 400, 300 } },
        { "canvas", [](auto& proc) { proc.ImageResize(220, 160, iehCenter, ievBottom); },
            QTransform::fromTranslate(10, 10), { 220, 160 } },
        { "crop", [](auto& proc) { proc.Crop(QRect(20, 10, 150, 120)); }, QTransform::fromTranslate(-20, -10),
            { 150, 120 } },
    };
    for (const TCase& each : cases) {
        TIEView view;
        AddAllKindsOfLayers(view);
        view.LayersFollowPicture = true;
        view.SetLayersCurrent(0);
        view.Select(0, 0, 199, 149);
        const QImage before = Seen(view);
        each.Change(view.Proc());
        EXPECT_FALSE(view.Selected()) << each.Name;
        ASSERT_EQ(Seen(view).size(), each.Size) << each.Name;

        const QRect kept = each.Moved.mapRect(Page) & QRect({}, each.Size);
        QImage expected(each.Size, QImage::Format_RGB32);
        QPainter painter(&expected);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.setTransform(each.Moved);
        painter.drawImage(0, 0, before);
        painter.end();
        constexpr double OfSmoothing = 8; // labels stay upright; layers elsewhere differ by more than 20
        EXPECT_LT(MeanDifference(Seen(view).copy(kept), expected.copy(kept)), OfSmoothing) << each.Name;

        ASSERT_EQ(view.Proc().UndoCount(), 1) << each.Name;
        view.Proc().Undo();
        EXPECT_EQ(Seen(view), before) << each.Name;
        view.Proc().Redo();
        EXPECT_EQ(Seen(view).size(), each.Size) << each.Name;
    }
}

TEST(LayerPlaces, AnImageLayerDoesNotWander)
{
    TIEView view;
    ASSERT_TRUE(view.CurrentBitmap().Allocate(200, 150, ie24RGB, clWhite));
    view.LayersFollowPicture = true;
    auto& layer = AddLayer<TIEImageLayer>(view);
    *layer.Bitmap() = NoisyPicture(21, 16); // turned it begins between pixels
    layer.SetRect({ 10, 7, 0, 0 });
    view.SetLayersCurrent(0);
    const QImage before = Seen(view);
    view.Proc().Rotate(-90);
    EXPECT_EQ(Seen(view), before.transformed(QTransform().rotate(90)));
    for (int i = 0; i < 3; ++i)
        view.Proc().Rotate(-90);
    EXPECT_EQ(Seen(view), before);
    view.Proc().Rotate(-90); // neither undo nor a file moves it from between the pixels
    const QImage turned = Seen(view);
    view.Proc().SaveUndo(ieuFullLayer);
    view.Proc().SaveUndo(ieuLayer);
    view.Proc().Undo();
    EXPECT_EQ(Seen(view), turned);
    view.Proc().Undo();
    EXPECT_EQ(Seen(view), turned);
    TIEView stored;
    TIEMemoryStream file;
    view.LayersSaveToStream(file);
    file.seek(0);
    ASSERT_TRUE(stored.LayersLoadFromStream(file));
    EXPECT_EQ(Seen(stored), turned);
    view.SetLayersCurrent(0); // undo has shown the selected one
    view.Proc().Rotate(90);
    EXPECT_EQ(Seen(view), before);
    view.Proc().Resample(301, 226);
    view.Proc().Resample(200, 150);
    EXPECT_EQ(layer.Rect(), QRectF(10, 7, 21, 16));
}

TEST(LayerPlaces, ASelectionDoesNotOutliveItsImage)
{
    TIEView view;
    ASSERT_TRUE(view.CurrentBitmap().Allocate(40, 20, ie24RGB, clWhite));
    view.Select(0, 0, 39, 19);
    view.Proc().Negative();
    EXPECT_TRUE(view.Selected());
    view.Proc().AddSoftShadow(3, 3, 3);
    EXPECT_FALSE(view.Selected());
    view.Select(0, 0, 9, 9);
    view.Proc().Undo();
    EXPECT_EQ(view.SelectionMask().Bounds(), QRect(0, 0, 40, 20)); // the old image has its own again
}
