#include "controls/imageview/ImageView.h"

#include "controls/imageview/Navigator.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/view/Clipboard.h"

#include <QtTest>

namespace {

// A gray image of 200 x 150 pixels that fills the view, so that its places are the view's.
struct SelectionTools : testing::Test
{
    SelectionTools()
    {
        view.resize(200, 150);
        view.show();
        Load(200, 150);
        view.SetMouseInteractGeneral(miSelect);
    }
    void Load(int width, int height)
    {
        ASSERT_TRUE(view.CurrentBitmap().Allocate(width, height, ie24RGB));
        view.CurrentBitmap().FillRect(0, 0, width - 1, height - 1, IEMakeColor(100, 100, 100));
        view.Update();
    }
    void Send(QEvent::Type type, QPoint at)
    {
        QMouseEvent event(type, at, view.mapToGlobal(at), type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
            type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, keys);
        QApplication::sendEvent(view.viewport(), &event);
    }
    void Hold(const QList<QPoint>& way)
    {
        Send(QEvent::MouseButtonPress, way.first());
        for (const QPoint at : way)
            Send(QEvent::MouseMove, at);
    }
    void Drag(const QList<QPoint>& way)
    {
        Hold(way);
        Send(QEvent::MouseButtonRelease, way.last());
    }
    void Click(QPoint at) { Drag({ at }); }
    QRect Box() const { return view.Selected() ? view.SelectionMask().Bounds() : QRect(); }
    bool Has(int x, int y) const { return view.SelectionMask().GetPixel(x, y); }

    TZidarUdView view;
    Qt::KeyboardModifiers keys;
};

} // namespace

TEST_F(SelectionTools, ABoxIsDraggedResizedAndMovedInsideTheImage)
{
    for (const auto interact : { miSelect, miSelectCircle }) {
        view.SetMouseInteractGeneral(interact);
        Drag({ { 80, 70 }, { 20, 30 } });
        EXPECT_EQ(Box(), QRect(20, 30, 60, 40));
        Drag({ { 82, 71 }, { 102, 81 } }); // a corner, grabbed a little beside it
        EXPECT_EQ(Box(), QRect(20, 30, 80, 50));
        Drag({ { 60, 30 }, { 10, 100 } }); // the top side, past the bottom one
        EXPECT_EQ(Box(), QRect(20, 80, 80, 20));
        Drag({ { 50, 90 }, { 500, 70 } });
        EXPECT_EQ(Box(), QRect(120, 60, 80, 20));
        EXPECT_EQ(view.SelectionShape(), interact == miSelect ? iessRectangle : iessEllipse);
        EXPECT_EQ(Has(121, 61), interact == miSelect);
        Click({ 10, 10 });
        EXPECT_FALSE(view.Selected());
    }
}

TEST_F(SelectionTools, ALockedAspectHoldsAtTheEdge)
{
    view.SelectionLockAspectRatio = 2;
    Drag({ { 20, 20 }, { 30, 50 } });
    EXPECT_EQ(Box(), QRect(20, 20, 60, 30));
    Drag({ { 80, 50 }, { 300, 300 } });
    EXPECT_EQ(Box(), QRect(20, 20, 180, 90));
    Drag({ { 110, 110 }, { 110, 60 } });
    EXPECT_EQ(Box(), QRect(20, 20, 80, 40));
}

TEST_F(SelectionTools, ShiftAddsAndEscLeavesAllAsItWas)
{
    Drag({ { 10, 10 }, { 40, 40 } });
    keys = Qt::ShiftModifier;
    view.SetMouseInteractGeneral(miSelectLasso);
    Drag({ { 100, 100 }, { 150, 100 }, { 100, 140 } });
    EXPECT_TRUE(Has(20, 20) && Has(110, 110));
    EXPECT_FALSE(Has(70, 70) || Has(145, 135));
    const QRect both = Box();
    keys = {};
    for (const QPoint start : { QPoint(20, 20), QPoint(70, 20) }) {
        Hold({ start, { 90, 20 }, { 90, 60 } });
        QTest::keyClick(&view, Qt::Key_Escape);
        Send(QEvent::MouseButtonRelease, { 90, 60 });
        EXPECT_EQ(Box(), both);
    }
}

TEST_F(SelectionTools, APolygonClosesInThreeWays)
{
    view.SetMouseInteractGeneral(miSelectPolygon);
    const std::function<void()> closings[] = { [&] {
                                                  Click({ 22, 21 });
                                              },
        [&] { QTest::keyClick(&view, Qt::Key_Return); },
        [&] {
            Send(QEvent::MouseButtonDblClick, { 20, 100 });
        } };
    for (const auto& close : closings) {
        view.Deselect();
        for (const QPoint corner : { QPoint(20, 20), QPoint(100, 20), QPoint(190, 140) })
            Click(corner);
        QTest::keyClick(&view, Qt::Key_Backspace);
        Click({ 20, 100 });
        EXPECT_FALSE(view.Selected());
        close();
        EXPECT_EQ(Box().topLeft(), QPoint(20, 20));
        EXPECT_TRUE(Has(50, 50));
        EXPECT_FALSE(Has(80, 80));
    }
}

TEST_F(SelectionTools, TheWandFollowsItsTolerance)
{
    view.CurrentBitmap().FillRect(10, 10, 29, 29, IEMakeColor(200, 0, 0));
    view.CurrentBitmap().FillRect(30, 10, 49, 29, IEMakeColor(215, 0, 0));
    view.CurrentBitmap().FillRect(100, 100, 109, 109, IEMakeColor(200, 0, 0));
    view.SetMouseInteractGeneral(miSelectMagicWand);
    Click({ 15, 15 });
    EXPECT_EQ(Box(), QRect(10, 10, 40, 20));
    view.MagicWandTolerance = 14;
    Click({ 15, 15 });
    EXPECT_EQ(Box(), QRect(10, 10, 20, 20));
    keys = Qt::ShiftModifier;
    Click({ 105, 105 });
    EXPECT_EQ(Box(), QRect(10, 10, 100, 100));
}

TEST_F(SelectionTools, InvertingAllLeavesNothingAndTheSlotStaysFilled)
{
    view.SelectBox({ 0, 0, 200, 150 });
    view.InvertSelection();
    EXPECT_FALSE(view.Selected());
    view.SelectBox({ 0, 0, 163, 150 });
    view.InvertSelection();
    EXPECT_EQ(Box(), QRect(163, 0, 37, 150));
    view.SaveSelection();
    Load(100, 150);
    for (int time = 0; time < 2; ++time) {
        view.Deselect();
        view.RestoreSelection(iersMoveToAdapt);
        EXPECT_EQ(Box(), QRect(63, 0, 37, 150));
    }
}

TEST_F(SelectionTools, OnAMovedAndScaledLayerItsOwnPixelsCount)
{
    view.LayersAdd();
    Load(40, 30);
    view.CurrentLayer().SetRect({ 50, 20, 80, 60 });
    view.LayersChanged();
    Drag({ { 60, 30 }, { 190, 50 } });
    EXPECT_EQ(Box(), QRect(5, 5, 35, 10));
}

TEST_F(SelectionTools, TheOutlineHasTwoColoursMovesAndDimsTheRest)
{
    view.SetMouseInteractGeneral(miScroll);
    view.SetSelectionStyle({ .Color1 = clWhite, .Color2 = IEMakeColor(255, 0, 0), .MarkOuter = true });
    view.SelectBox({ 20, 20, 100, 100 }, iessEllipse);
    const QImage shown = view.grab().toImage();
    EXPECT_EQ(qRed(shown.pixel(70, 70)), 100);
    EXPECT_EQ(qRed(shown.pixel(22, 22)), 50);
    EXPECT_EQ(qRed(shown.pixel(180, 70)), 50);
    QSet<QRgb> line;
    for (int x = 66; x < 74; ++x)
        line << shown.pixel(x, 20);
    EXPECT_EQ(line, QSet({ qRgb(255, 255, 255), qRgb(255, 0, 0) }));
    EXPECT_TRUE(QTest::qWaitFor([&] { return view.grab().toImage() != shown; }, 60000));
}

TEST_F(SelectionTools, TheViewFollowsADragThatLeavesIt)
{
    Load(600, 150);
    Hold({ { 100, 20 }, { 400, 60 } });
    EXPECT_TRUE(QTest::qWaitFor([&] { return view.VisibleRect().right() == 600; }, 60000));
    Send(QEvent::MouseButtonRelease, { 150, 60 });
    EXPECT_EQ(Box(), QRect(300, 20, 250, 40));
}

TEST_F(SelectionTools, TheNavigatorFramesAndMovesWhatIsShown)
{
    Load(800, 600);
    TIENavigator navigator;
    navigator.resize(206, 156);
    navigator.SetView(&view);
    EXPECT_EQ(navigator.Frame(), QRectF(78, 59.25, 50, 37.5));
    EXPECT_EQ(navigator.grab().toImage().pixel(20, 20), qRgb(100, 100, 100));
    QTest::mouseClick(&navigator, Qt::LeftButton, {}, { 43, 33 });
    EXPECT_EQ(view.VisibleRect().center(), QPointF(160, 120));
}

TEST_F(SelectionTools, TheClipboardHeedsChannelAndClientPoints)
{
    view.CurrentBitmap().FillRect(0, 0, 9, 9, IEMakeColor(10, 20, 30));
    view.SelectBox({ 0, 0, 10, 10 });
    view.SetVisibleChannel(ievcGreen);
    EXPECT_EQ(view.Picture().pixel(5, 5), qRgb(20, 20, 20));
    ASSERT_TRUE(view.Proc().SelCutToClip(true));
    EXPECT_FALSE(view.CurrentBitmap().HasAlphaChannel());

    view.ZoomAt({}, 200);
    view.SelectionBase = iesbClientArea;
    ASSERT_TRUE(view.Proc().PointPasteFromClip(100, 60));
    EXPECT_EQ(view.CurrentBitmap().GetPixels(50, 30).g, 20);
    EXPECT_EQ(view.CurrentBitmap().GetPixels(49, 30).g, 100);
}
