#include "controls/curves/ColorCurveControl.h"

#include "controls/imageview/ImageView.h"
#include "tests/support/Messages.h"
#include "tests/support/Pictures.h"

#include <QTest>

TEST(ColorCurveControl, MouseAddsMovesAndRemovesPoints)
{
    TIEColorCurve curve;
    curve.resize(273, 273); // a pixel for each level
    curve.SetChannel(ieccRed);
    curve.ErrorAction = ieeaVerbose;
    curve.show();
    std::vector<std::pair<TIECurveEditType, int>> edits;
    QObject::connect(
        &curve, &TIEColorCurve::CurveEdit, [&](TIECurveEditType type, int index) { edits.emplace_back(type, index); });
    const auto at = [](int x, int y) { return QPoint(9 + x, 9 + 255 - y); };

    QTest::mousePress(&curve, Qt::LeftButton, {}, at(100, 150));
    QTest::mouseMove(&curve, at(120, 200));
    EXPECT_EQ(curve.GetCurvePoint(ieccRed, 1), QPoint(120, 200));
    curve.EditingOptions &= ~cePointMovement;
    QTest::mouseMove(&curve, at(50, 60));
    QTest::mouseRelease(&curve, Qt::LeftButton);
    EXPECT_EQ(curve.WriteCurveToStr(), "0,0,255,255|0,0,120,60,255,255|0,0,255,255|0,0,255,255");
    EXPECT_TRUE(curve.CurveChanged());

    QTest::mouseClick(&curve, Qt::RightButton, {}, at(123, 57));
    EXPECT_FALSE(curve.CurveSpecified());
    EXPECT_EQ(edits,
        (decltype(edits) { { ctPointAdded, 1 }, { ctPointMoved, 1 }, { ctPointMoved, 1 }, { ctPointSelected, 1 },
            { ctPointRemoved, -1 } }));
    TMessageCatcher messages;
    curve.DeleteCurvePoint(0);
    EXPECT_EQ(messages.Texts, QStringList("You cannot delete the first and last points."));
}

TEST(ColorCurveControl, KeysDoWhatTheMouseDoes)
{
    TIEColorCurve curve;
    curve.SetChannel(ieccRed);
    for (const int key : { Qt::Key_Plus, Qt::Key_Insert, Qt::Key_Right, Qt::Key_Up, Qt::Key_Up })
        QTest::keyClick(&curve, Qt::Key(key));
    EXPECT_EQ(curve.GetCurvePoint(ieccRed, 1), QPoint(129, 130));
    EXPECT_EQ(curve.accessibleName(), "Curve, point 2: 129, 130");
    QTest::keyClick(&curve, Qt::Key_Delete);
    EXPECT_FALSE(curve.CurveSpecified());
}

TEST(ColorCurveControl, PreviewFollowsCurvesAndView)
{
    TIEColorCurve curve;
    auto view = std::make_unique<TZidarUdView>();
    view->resize(100, 100);
    view->show();
    curve.SetPreviewZidarUdView(view.get());
    TIEBitmap source(400, 200, ie8g);
    curve.AssignSource(source);
    curve.ReadCurveFromStr("0,70,255,255");
    view->resize(200, 200);
    QApplication::processEvents();
    EXPECT_EQ(view->CurrentBitmap().Height(), 100);
    EXPECT_EQ(view->CurrentBitmap().GetPixels(5, 5), (TRGB { 70, 70, 70 }));

    view.reset();
    curve.AddCurvePoint({ 9, 99 });
    TIEBitmap result;
    curve.ApplyCurve(result);
    EXPECT_EQ(result.GetPixels(399, 199), (TRGB { 70, 70, 70 }));
}
