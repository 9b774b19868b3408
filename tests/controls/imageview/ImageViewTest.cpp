#include "controls/imageview/ImageView.h"

#include "imaging/io/hub/IO.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/processing/geometry/Flip.h"

#include <QtTest>

namespace {

// Smooth colours with a grid of fine lines: shows shifts of single pixels as well as wrong levels.
void FillWithPattern(TIEBitmap& bitmap, int width, int height, TIEPixelFormat format = ie24RGB)
{
    EXPECT_TRUE(bitmap.Allocate(width, height, ie24RGB));
    for (int y = 0; y < height; ++y) {
        TRGB* row = bitmap.Scanline<TRGB>(y);
        for (int x = 0; x < width; ++x)
            row[x] = { uint8_t(x * 255 / width), uint8_t(y * 255 / height),
                uint8_t(x % 7 == 0 || y % 5 == 0 ? 255 : 60) };
    }
    bitmap.SetPixelFormat(format);
}

struct ShownView : TZidarUdView
{
    explicit ShownView(QSize size = { 200, 150 })
    {
        resize(size);
        show();
    }
    void Load(int width, int height, TIEPixelFormat format = ie24RGB)
    {
        FillWithPattern(CurrentBitmap(), width, height, format);
        Update();
    }
    QImage Painted() { return Picture().copy(); }
    void Drag(QPoint from, QPoint to)
    {
        QTest::mousePress(viewport(), Qt::LeftButton, {}, from);
        QTest::mouseMove(viewport(), (from + to) / 2);
        QTest::mouseMove(viewport(), to);
        QTest::mouseRelease(viewport(), Qt::LeftButton, {}, to);
    }
    void Wheel(int delta)
    {
        const QPointF place = viewport()->rect().center();
        QWheelEvent event(place, viewport()->mapToGlobal(place), {}, { 0, delta }, Qt::NoButton, Qt::NoModifier,
            Qt::NoScrollPhase, false);
        QApplication::sendEvent(viewport(), &event);
    }
};

int LargestDifference(const QImage& a, const QImage& b)
{
    int largest = a.size() == b.size() ? 0 : 256;
    for (int y = 0; y < a.height() && largest < 256; ++y) {
        for (int x = 0; x < a.width(); ++x) {
            const QRgb p = a.pixel(x, y), q = b.pixel(x, y);
            largest = std::max({ largest, std::abs(qRed(p) - qRed(q)), std::abs(qGreen(p) - qGreen(q)),
                std::abs(qBlue(p) - qBlue(q)) });
        }
    }
    return largest;
}

} // namespace

TEST(ImageView, ShowsItsBackgroundWithoutAPicture)
{
    TZidarUdView view;
    view.SetBackground(IEMakeColor(10, 20, 30));
    view.resize(200, 150);
    EXPECT_EQ(view.Picture().pixel(50, 50), qRgb(10, 20, 30));
}

TEST(ImageView, ShadowsLieBesideThePictureAlsoAfterScrolling)
{
    for (const TIEBackgroundStyle style : { iebsCropShadow, iebsSoftShadow, iebsGlow }) {
        ShownView view;
        view.SetBackground(IEMakeColor(128, 128, 128));
        view.Load(400, 60);
        view.SetZoom(100);
        const QImage plain = view.Painted();
        view.SetBackgroundStyle(style);
        const QImage shaded = view.Painted();
        const QRect picture(0, 45, 200, 60);
        EXPECT_EQ(shaded.copy(picture), plain.copy(picture));
        EXPECT_NE(shaded.pixel(100, 106), plain.pixel(100, 106));
        view.ScrollBy(17, 0);
        const QImage scrolled = view.Painted();
        view.SetBackgroundStyle(style);
        EXPECT_LE(LargestDifference(scrolled, view.Painted()), 1);
    }
}

TEST(ImageView, ShowsThePixelsThemselvesAtFullSize)
{
    for (const TIEPixelFormat format : { ie24RGB, ie32RGB, ie8p, ie48RGB, ieCMYK }) {
        ShownView view;
        view.Load(500, 400, format);
        view.ScrollBy(10000, 37 - 125); // to the right edge, 37 rows down
        const QImage expected =
            view.CurrentBitmap().ToQImage().convertToFormat(QImage::Format_RGB32).copy(300, 37, 200, 150);
        EXPECT_LE(LargestDifference(view.Painted(), expected), 1) << IEPixelFormatName(format);
    }
}

TEST(ImageView, DrawsThePartThatScrollingBringsInAsItDrawsTheWhole)
{
    for (int i = rfNone; i <= rfProjectWB; ++i) {
        const auto filter = TResampleFilter(i);
        for (const double zoom : { 23.7, 61.0, 100.0, 340.0 }) {
            ShownView view;
            view.SetZoomFilter(filter);
            view.Load(1200, 1000);
            view.SetZoom(zoom);
            view.Painted();
            for (const QPoint by : { QPoint(13, -7), QPoint(-40, 25), QPoint(3, 0), QPoint(0, -500) }) {
                view.ScrollBy(by.x(), by.y());
                const QImage scrolled = view.Painted();
                view.SetZoomFilter(filter); // draws everything anew
                EXPECT_EQ(LargestDifference(scrolled, view.Painted()), 0) << filter << ' ' << zoom;
            }
        }
    }
}

TEST(ImageView, ReducesWithoutShiftOrLoss)
{
    ShownView view({ 100, 80 });
    view.Load(1600, 1280);
    view.SetAutoShrink(true);
    EXPECT_DOUBLE_EQ(view.Zoom(), 6.25);
    const QImage expected =
        view.CurrentBitmap().PixelsAsQImage().scaled(100, 80, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    for (const TResampleFilter filter : { rfFastLinear, rfTriangle, rfBilinear, rfMitchell, rfLanczos3 }) {
        view.SetZoomFilter(filter);
        EXPECT_LE(LargestDifference(view.Painted(), expected.convertToFormat(QImage::Format_RGB32)), 24) << filter;
    }
}

TEST(ImageView, FollowsTheSizeOfTheViewOnlyWhenItFits)
{
    ShownView view;
    view.Load(100, 50);
    view.SetAutoShrink(true);
    EXPECT_EQ(view.Zoom(), 100);
    view.Fit();
    EXPECT_EQ(view.Zoom(), 200);
    QSignalSpy changes(&view, &TZidarUdView::FitChange);
    view.resize(50, 50);
    QTest::qWait(0);
    EXPECT_EQ(view.Zoom(), 50);
    EXPECT_EQ(changes.size(), 1);
    view.SetZoom(237.5);
    view.resize(400, 400);
    QTest::qWait(0);
    EXPECT_EQ(view.Zoom(), 237.5);
    EXPECT_EQ(changes.size(), 1);
    for (int i = 0; i < 30; ++i) // as a held key does
        view.SetZoom(view.Zoom() * 2);
    EXPECT_EQ(view.Zoom(), 25600);
}

TEST(ImageView, ThePlaceDoesNotCreep)
{
    TIEViewGeometry view;
    view.SetViewSize({ 801, 600 });
    view.SetImageSize({ 4000, 3000 });
    const QPoint place(1000, 777);
    view.ScrollTo(place);
    for (int i = 0; i < 20; ++i) { // to and fro between photos
        view.SetImageSize({ 3003, 2501 });
        view.SetImageSize({ 4000, 3000 });
        EXPECT_LE((view.Place() - place).manhattanLength(), 2);
    }
    view.ScrollTo(place);
    for (int more = 1; more <= 100; ++more) // a window's edge that is dragged
        view.SetViewSize({ 801 + more, 600 - more });
    EXPECT_EQ(view.Place(), place + QPoint(-50, 50));
    view.SetViewSize({ 801, 600 });
    EXPECT_EQ(view.Place(), place);
}

TEST(ImageView, QuickZoomKeepsThePointAndGivesEverythingBack)
{
    ShownView view;
    view.Load(1000, 750);
    view.SetAutoShrink(true);
    const QPointF point(30, 40), there = view.ToImage(point);
    view.BeginQuickZoom(point, 400, false);
    EXPECT_EQ(view.Zoom(), 400);
    EXPECT_LT((view.ToImage(point) - there).manhattanLength(), 1);
    view.EndQuickZoom();
    EXPECT_EQ(view.Zoom(), 20);
    EXPECT_TRUE(view.AutoShrink());

    view.BeginQuickZoom(point, 200, true);
    EXPECT_LT((view.ToImage({ 100, 75 }) - there).manhattanLength(), 1);
    view.EndQuickZoom();
    view.SetZoom(150);
    view.EndQuickZoom(); // none under way
    EXPECT_EQ(view.Zoom(), 150);
}

TEST(ImageView, GoesOnShowingTheOldPictureWhilePaintingIsLocked)
{
    ShownView view;
    view.Load(200, 150);
    const QImage before = view.Painted();
    view.LockPaint();
    {
        const TIEPaintLock lock(view);
        view.Blank();
        EXPECT_TRUE(view.CurrentBitmap().Allocate(3000, 10, ie8g, clWhite));
        view.Update();
        view.Fit();
    }
    EXPECT_EQ(view.Painted(), before);
    view.UnlockPaint();
    EXPECT_NE(view.Painted(), before);
}

TEST(ImageView, PaintsAgainAfterEveryLoadAndTellsOfIt)
{
    ShownView view;
    view.Load(200, 150);
    view.SetVisibleChannel(ievcRed);
    std::string told;
    view.OnBeforeLoadImage = [&] { told += 'b'; };
    view.OnImageLoaded = [&] { told += 'l'; };
    QImage picture(20, 20, QImage::Format_RGB32);
    picture.fill(Qt::blue);
    const QTemporaryDir folder;
    ASSERT_TRUE(picture.save(folder.filePath("a.png")));
    EXPECT_FALSE(view.IO().LoadFromURL("http://127.0.0.1:1/a.png")); // where nobody listens
    EXPECT_EQ(told, "b");
    ASSERT_TRUE(view.IO().LoadFromFile(folder.filePath("a.png")));
    EXPECT_EQ(told, "bbl");
    EXPECT_EQ(view.VisibleChannel(), ievcAll);
    view.Fit();
    EXPECT_EQ(view.Painted().pixelColor(100, 75), Qt::blue);
}

TEST(ImageView, NoticesAnotherImageSizeByItself)
{
    ShownView view;
    view.Load(200, 150);
    view.Painted();
    EXPECT_TRUE(view.CurrentBitmap().Allocate(20, 10, ie24RGB, clWhite));
    EXPECT_EQ(view.Painted().pixel(100, 75), qRgb(255, 255, 255));
    EXPECT_EQ(view.Painted().pixel(80, 75), qRgb(0, 0, 0));
}

TEST(ImageView, ShowsTheChessboardThroughTransparentPixelsOnly)
{
    ShownView view;
    view.SetBackground(IEMakeColor(1, 2, 3));
    view.SetChessboard(10, clWhite, clBlack);
    EXPECT_TRUE(view.CurrentBitmap().Allocate(100, 50, ie24RGB, IEMakeColor(200, 0, 0), 255));
    view.CurrentBitmap().AlphaFillRect(0, 0, 49, 49, 0);
    view.Update();
    const QImage shown = view.Painted();
    EXPECT_EQ(shown.pixel(5, 5), qRgb(1, 2, 3));
    EXPECT_EQ(shown.pixel(55, 55), qRgb(255, 255, 255));
    EXPECT_EQ(shown.pixel(65, 55), qRgb(0, 0, 0));
    EXPECT_EQ(shown.pixel(105, 55), qRgb(200, 0, 0));
}

TEST(ImageView, NoFilterMakesDotsAlongTheEdgesOfACutOutPicture)
{
    ShownView view;
    view.SetBackground(clWhite);
    view.SetChessboard(10, clWhite, clWhite);
    TIEBitmap& picture = view.CurrentBitmap();
    EXPECT_TRUE(picture.Allocate(150, 100, ie24RGB, IEMakeColor(250, 200, 150), 255));
    for (int x = 10; x < 150; x += 20) {
        picture.FillRect(x - 1, 0, x + 10, 99, IEMakeColor(60, 60, 60));
        picture.AlphaFillRect(x, 0, x + 9, 99, 0);
    }
    view.SetZoom(103);
    for (int filter = rfNone; filter < rfProjectBW; ++filter) {
        view.SetZoomFilter(TResampleFilter(filter));
        const QImage shown = view.Painted();
        QImage light = shown.copy();
        light.fill(qRgb(255, 255, 255));
        EXPECT_LE(LargestDifference(shown, light), 255 - 30) << filter;
    }
}

TEST(ImageView, MouseScrollsSelectsAndZooms)
{
    ShownView view;
    view.Load(1000, 750);
    const QPointF corner = view.ToImage({ 0, 0 });
    view.Drag({ 100, 100 }, { 60, 90 });
    EXPECT_EQ(view.ToImage({ 0, 0 }), corner + QPointF(40, 10));

    view.SetMouseInteractGeneral(miSelect);
    const QPoint first = view.ToImage({ 20, 10 }).toPoint();
    view.Drag({ 20, 10 }, { 80, 50 });
    EXPECT_TRUE(view.Selected());
    EXPECT_EQ(
        QRect(QPoint(view.SelX1(), view.SelY1()), QPoint(view.SelX2(), view.SelY2())), QRect(first, QSize(60, 40)));

    view.SetMouseInteractGeneral(miSelectZoom);
    QSignalSpy zoomed(&view, &TZidarUdView::ZoomIn);
    view.Drag({ 50, 50 }, { 150, 100 });
    EXPECT_EQ(view.Zoom(), 200);
    EXPECT_EQ(zoomed.size(), 1);
    QTest::mouseClick(view.viewport(), Qt::LeftButton);
    EXPECT_EQ(view.Zoom(), 20);

    view.SetMouseInteractGeneral(miZoom | miScroll);
    view.SetZoom(100);
    const QPointF before = view.ToImage({ 0, 0 });
    view.Drag({ 100, 100 }, { 60, 90 });
    EXPECT_EQ(view.Zoom(), 100);
    EXPECT_EQ(view.ToImage({ 0, 0 }), before + QPointF(40, 10));
    QTest::mouseClick(view.viewport(), Qt::LeftButton);
    EXPECT_EQ(view.Zoom(), 200);
}

TEST(ImageView, CountsWholeNotchesOfTheWheel)
{
    ShownView view;
    view.Load(100, 100);
    view.MouseWheelParams.Action = iemwNone;
    QSignalSpy up(&view, &TZidarUdView::MouseWheelUp), down(&view, &TZidarUdView::MouseWheelDown);
    for (const int delta : { 40, 40, 40, 240, -60, -60 })
        view.Wheel(delta);
    EXPECT_EQ(up.size(), 3);
    EXPECT_EQ(down.size(), 1);
    EXPECT_EQ(view.Zoom(), 100);
    view.MouseWheelParams.Action = iemwZoom;
    view.Wheel(120);
    EXPECT_DOUBLE_EQ(view.Zoom(), 115);
    view.Wheel(-240); // no farther than here
    EXPECT_EQ(view.Zoom(), 100);
    view.ZoomBy(1000);
    EXPECT_TRUE(view.IsFitted());
}

TEST(ImageView, ReportsAFinishedOperationAndShowsItsResult)
{
    ShownView view({ 60, 40 });
    view.Load(60, 40);
    const QImage before = view.Painted();
    QSignalSpy finished(&view, &TZidarUdView::FinishWork);
    view.Proc().Flip(fdHorizontal);
    EXPECT_EQ(finished.size(), 1);
    EXPECT_EQ(view.Painted(), before.mirrored(true, false));
    view.SetZoom(300);
    view.CenterOn({ 15, 20 });
    view.Proc().UndoLimit = 2;
    view.Proc().Flip(fdHorizontal);
    EXPECT_EQ(view.VisibleRect().center(), QPointF(45, 20)); // what was there
    view.Proc().Rotate(90);
    EXPECT_EQ(view.VisibleRect().center(), QPointF(20, 15));
    view.Proc().Undo();
    EXPECT_EQ(view.VisibleRect().center(), QPointF(45, 20));
    view.Proc().Undo();
    EXPECT_EQ(view.VisibleRect().center(), QPointF(15, 20));
    view.Proc().Redo();
    EXPECT_EQ(view.VisibleRect().center(), QPointF(45, 20));
}

TEST(ImageView, AChangedPartLooksAsAfterAWholeUpdate)
{
    for (const bool onLayer : { false, true }) {
        for (const double zoom : { 12.0, 30.0, 100.0, 300.0 }) {
            ShownView view;
            view.Load(601, 403);
            if (onLayer) {
                view.LayersAdd();
                view.Load(601, 403);
                view.CurrentLayer().PosX = 11;
            }
            view.SetZoom(zoom);
            const QImage before = view.Painted();
            const QRect part(283, 187, 318, 41);
            for (int y = part.top(); y <= part.bottom(); ++y)
                std::fill_n(view.CurrentBitmap().Scanline<TRGB>(y) + part.left(), part.width(), TRGB {});
            view.UpdatePixels(part);
            const QImage patched = view.Painted();
            view.Update();
            EXPECT_GT(LargestDifference(before, patched), 100);
            // A reduced layer is filtered from the corner of what is drawn.
            EXPECT_LE(LargestDifference(view.Painted(), patched), onLayer && zoom < 100 ? 90 : 0) << zoom << onLayer;
        }
    }
}
