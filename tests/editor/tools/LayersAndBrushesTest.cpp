#include "tests/editor/tools/ToolsFixture.h"

#include "controls/imageview/tools/RetouchTool.h"
#include "controls/layers/LayerEditing.h"
#include "editor/options/Options.h"
#include "imaging/layers/AngleLayer.h"
#include "imaging/layers/ImageLayer.h"
#include "imaging/layers/TextLayer.h"
#include "tests/support/Pictures.h"

#include <QCheckBox>
#include <QLabel>
#include <QMenuBar>
#include <QSlider>
#include <QSpinBox>
#include <QTextBlock>
#include <QTextEdit>
#include <QTextLayout>

TEST_F(EditorTools, ThePanelShowsAndChangesTheCurrentLayer)
{
    Open(400, 300);
    Run("NewRectangleLayerButton");
    Drag({ { 200, 150 }, { 200, 150 } }); // draws nothing
    EXPECT_EQ(Control<QLabel>(form, "lblRectangle").text(), "X: 0, Y: 0, W: 400, H: 300");
    Drag({ { 20, 30 }, { 120, 90 } });
    EXPECT_EQ(Control<QLabel>(form, "lblSelectedLayer").text(), "Layer 1 (Shape)");
    EXPECT_EQ(Control<QLabel>(form, "lblRectangle").text(), "X: 20, Y: 30, W: 100, H: 60");

    Control<QSlider>(form, "LayerStyleOpacity").setValue(29);
    EXPECT_EQ(Action("Undo1").text(), "&Undo Update Layer Properties");
    Control<QCheckBox>(form, "LayerStyleBorder").setChecked(true);
    Control<QCheckBox>(form, "LayerStyleBorder").setChecked(false);
    EXPECT_EQ(View().Layer(1).BorderColor, clNone);
    EXPECT_FALSE(Control<QSpinBox>(form, "LayerStyleBorderWidth").isEnabled());

    Drag({ { 200, 150 }, { 300, 250 } }); // of the same kind, so in the same style
    EXPECT_NEAR(View().Layer(2).Opacity, 0.29, 1e-6);
    while (Action("Undo1").isEnabled() && View().Layer(1).Opacity < 1)
        Run("Undo1");
    EXPECT_EQ(View().LayersCount(), 2);
    EXPECT_EQ(Control<QSlider>(form, "LayerStyleOpacity").value(), 100);
}

TEST_F(EditorTools, WhatIsTypedOrTurnedInThePanelIsTheLayers)
{
    Run("NewTextLayerButton");
    Drag({ { 20, 30 }, { 420, 190 } });
    ASSERT_TRUE(TIELayerEditing::Of(View()).IsEditingText());
    auto& text = *View().viewport()->findChild<QTextEdit*>();
    QTest::mouseDClick(text.viewport(), Qt::LeftButton, {}, { 12, 12 }); // as it says
    QTest::keyClicks(&text, "Hello");
    Control<QSlider>(form, "LayerStyleOpacity").setValue(50); // as the wheel does, which takes no focus
    TIELayerEditing::Of(View()).EndTextEditing();
    EXPECT_NEAR(View().Layer(1).Opacity, 0.5, 1e-6);
    EXPECT_EQ(dynamic_cast<TIETextLayer&>(View().Layer(1)).Text, "Hello");

    TMDIChild& first = frame.Document();
    auto& feather = Control<QSpinBox>(form, "LayerStyleEdgeFeather");
    feather.setFocus();
    feather.selectAll();
    QTest::keyClicks(&feather, "5");
    QTest::keyClick(&feather, Qt::Key_Return);
    EXPECT_EQ(form.focusWidget(), &View()); // which has the keys, as for Undo
    feather.setFocus();
    feather.selectAll();
    QTest::keyClicks(&feather, "7");
    Open(100, 100);
    EXPECT_EQ(first.View().Layer(1).AlphaEdgeFeathering, 7);
    EXPECT_EQ(View().Layer(0).AlphaEdgeFeathering, 0);
    EXPECT_EQ(feather.value(), 0);
}

TEST_F(EditorTools, ATextWrapsOnlyInABoxThatWasDrawnForIt)
{
    for (const bool isDrawn : { false, true }) {
        Run("NewTextLayerButton");
        const QPointF from(20, isDrawn ? 200 : 30);
        Drag({ from, isDrawn ? from + QPointF(100, 160) : from });
        auto& text = *View().viewport()->findChild<QTextEdit*>();
        QTest::keyClicks(&text, "Our summer in Finland");
        EXPECT_EQ(text.document()->firstBlock().layout()->lineCount() > 1, isDrawn);
        TIELayerEditing::Of(View()).EndTextEditing();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

TEST_F(EditorTools, AnImageIsDrawnWellWhenTheMouseRests)
{
    View().SelectBox({ 100, 100, 100, 100 });
    Run("CreateLayer1");
    const auto& layer = dynamic_cast<TIEImageLayer&>(View().Layer(1));
    const int before = Options().Layer.PreviewQuality;
    for (const auto& [quality, whileItMoves, afterARest] :
        { std::tuple(0, true, true), { 1, true, false }, { 2, false, false } }) {
        Options().Layer.PreviewQuality = quality;
        const auto at = [this](int place) { return View().FromImage(QPointF(place, place)).toPoint(); };
        QTest::mousePress(View().viewport(), Qt::LeftButton, {}, at(200));
        QTest::mouseMove(View().viewport(), at(300));
        EXPECT_EQ(layer.UseResampleFilter, whileItMoves) << quality;
        QTest::qWait(300);
        EXPECT_TRUE(QTest::qWaitFor([&] { return layer.UseResampleFilter == afterARest; }, 60000)) << quality;
        QTest::mouseRelease(View().viewport(), Qt::LeftButton, {}, at(300));
        EXPECT_FALSE(layer.UseResampleFilter);
        Run("Undo1");
        View().LayersSelect(1);
    }
    Options().Layer.PreviewQuality = before;
}

TEST_F(EditorTools, ASelectionBecomesALayerThatIsPastedDeletedAndMerged)
{
    EXPECT_FALSE(Action("CreateLayer1").isEnabled());
    View().SelectBox({ 10, 10, 40, 30 });
    Run("CreateLayer1");
    EXPECT_TRUE(Action("SelectLayersButton").isChecked() && View().Layer(1).Selected && !View().Selected());
    Run("Paste3");
    ASSERT_EQ(View().LayersCount(), 3);
    Run("LayerCenterLayer1");
    EXPECT_EQ(View().Layer(2).Rect(), QRectF(580, 485, 40, 30));
    Run("SendtoBack1");
    EXPECT_EQ(View().Layer(1).PosX, 580);
    Run("DeleteLayer1");
    EXPECT_EQ(View().LayersCount(), 2);
    EXPECT_FALSE(Action("Cut2").isEnabled() || Action("Paste3").isEnabled() || Action("DeleteLayer1").isEnabled());
    Run("LayerMergeAll1");
    EXPECT_EQ(View().LayersCount(), 1);
    Run("Undo1");
    Run("Undo1");
    EXPECT_EQ(View().LayersCount(), 3);
}

TEST_F(EditorTools, ALayerThatLooksSelectedIsCopiedAndPastedAsALayer)
{
    View().LayersAddEx(ielkText, { 5, 5, 40, 20 });
    for (const char* copy : { "CopyItem", "CutItem" }) {
        Run("SelectLayersButton");
        View().LayersSelect(1);
        const int count = View().LayersCount() + (copy == QByteArray("CopyItem"));
        Run(copy);
        Run("MakeaRectangularSelectionButton");
        Run("PastetoRect1");
        EXPECT_EQ(View().LayersCount(), count);
        EXPECT_EQ(View().CurrentLayer().Kind(), ielkText);
        EXPECT_TRUE(Action("SelectLayersButton").isChecked());
    }
    EXPECT_EQ(frame.Document().Name(), "Photo");
}

TEST_F(EditorTools, AToolThatIsChosenInOneDocumentChangesNoOther)
{
    TMDIChild& first = frame.Document();
    View().LayersAddEx(ielkText, { 5, 5, 40, 20 });
    View().SelectBox({ 10, 10, 40, 30 });
    Open(100, 100);
    Run("BlurButton");
    frame.Activate(first);
    EXPECT_EQ(View().Layer(1).Kind(), ielkText);
    EXPECT_EQ(Box(), QRect(10, 10, 40, 30));
}

TEST_F(EditorTools, ChoosingToolsAndLayersChangesNothing)
{
    View().LayersAddEx(ielkShape, { 100, 100, 200, 200 });
    frame.Document().ChooseBackground();
    frame.Document().CountAsSaved();
    Run("SelectLayersButton");
    Drag({ { 200, 200 } });
    EXPECT_TRUE(Action("DeleteLayer1").isEnabled());
    Drag({ { 900, 900 } });
    for (const char* name : { "BlurButton", "CloneButton", "SelectAll2", "Deselect2", "Lasso1", "All1", "CopyItem" })
        Run(name);
    EXPECT_FALSE(frame.Document().HasUnsavedWork() || Action("Undo1").isEnabled());
}

TEST_F(EditorTools, BrushesFollowTheirMenusAndNeedPixels)
{
    Run("HandButton");
    Run("MotionBlurTool");
    EXPECT_EQ(Action("BlurButton").text(), "Motion Blur");
    EXPECT_FALSE(Action("BlurTool").isChecked() || Action("BrushProperties").isEnabled());
    Run("PixelizeTool");
    EXPECT_EQ(View().MouseInteractGeneral(), miRetouchTool);
    EXPECT_EQ(View().Tool<TIERetouchTool>().Retouch.Mode, iermPixelize);

    Run("BrightnessTool");
    Run("SharpenButton");
    Drag({ { 100, 100 }, { 300, 100 }, { 500, 100 } });
    EXPECT_NE(GreenAt(200, 100), 100);
    EXPECT_EQ(View().Proc().UndoCount(), 1);

    View().LayersAddEx(ielkShape, { 10, 10, 50, 50 });
    Run("BlurButton");
    EXPECT_EQ(View().CurrentLayer().Kind(), ielkImage);
    EXPECT_EQ(View().Tool<TIERetouchTool>().Retouch.Mode, iermMotionBlur);

    Run("SharpenButton");
    Drag({ { 100, 600 }, { 300, 600 } }); // far from that layer
    EXPECT_NE(View().BackgroundBitmap().GetPixels(200, 600).g, 100);
}

TEST_F(EditorTools, StrokesAreUndoneAndRedoneInEveryFormat)
{
    Run("BrightnessTool");
    for (const TIEPixelFormat format : { ie24RGB, ie8p, ie8g, ie48RGB, ie32RGB }) {
        SCOPED_TRACE(format);
        frame.NewDocument(NoisyPicture(301, 203, format));
        View().CurrentBitmap().AlphaFillRect(100, 0, 200, 202, 128);
        Run("SharpenButton");
        const QImage before = View().CurrentBitmap().ToQImage().copy();
        Drag({ { 10, 10 }, { 298, 200 } });
        Drag({ { 298, 10 }, { 10, 200 } });
        const QImage after = View().CurrentBitmap().ToQImage().copy();
        const auto shows = [this](const QImage& image) {
            return View().CurrentBitmap().ToQImage().convertedTo(QImage::Format_ARGB32)
                == image.convertedTo(QImage::Format_ARGB32);
        };
        EXPECT_FALSE(shows(before));
        Run("Undo1");
        Run("Undo1");
        EXPECT_TRUE(shows(before));
        Run("Redo1");
        Run("Redo1");
        EXPECT_TRUE(shows(after));
    }
}

TEST_F(EditorTools, ADragWithThePickerIsOneStep)
{
    View().CurrentBitmap().FillRect(0, 0, 299, 299, Red);
    View().CurrentBitmap().FillRect(900, 900, 999, 999, clWhite);
    Run("PickTransparencyColorButton");
    EXPECT_FALSE(form.menuBar()->isEnabled());
    Drag({ { 500, 500 }, { 400, 400 }, { 100, 100 } });
    EXPECT_EQ(Control<QLabel>(form, "ValueLabel").text(), "255, 0, 0");
    const auto alphaAt = [this](int x, int y) { return View().CurrentBitmap().AlphaChannel().Scanline(y)[x]; };
    EXPECT_EQ(alphaAt(5, 5) + alphaAt(700, 5), 0);
    EXPECT_EQ(alphaAt(950, 950), 255);
    EXPECT_EQ(View().Proc().UndoCount(), 1);
    EXPECT_EQ(Action("Undo1").text(), "&Undo Pick transparency color");
    Control<QDialog>(form, "PickDialog").close();
    EXPECT_TRUE(form.menuBar()->isEnabled());
    EXPECT_EQ(View().MouseInteractGeneral(), miSelect);
}

TEST_F(EditorTools, LayersStayOnTheirPixelsThroughACrop)
{
    View().LayersAddEx(ielkShape, { 300, 300, 50, 50 });
    View().SelectBox({ 100, 200, 600, 500 });
    Run("Crop1");
    EXPECT_EQ(View().PageSize(), QSize(600, 500));
    EXPECT_EQ(View().Layer(1).Rect(), QRectF(200, 100, 50, 50));
    Run("Undo1");
    EXPECT_EQ(View().PageSize(), QSize(1200, 1000));
    EXPECT_EQ(View().Layer(1).Rect(), QRectF(300, 300, 50, 50));

    View().SelectBox({ 100, 100, 400, 400 });
    Run("CreateLayer1");
    View().SelectBox({ 10, 20, 30, 40 });
    Run("Crop1");
    EXPECT_EQ(View().Layer(2).Rect(), QRectF(110, 120, 30, 40));

    View().SetLayersCurrent(0);
    View().SelectBox({ 0, 0, 120, 400 });
    Run("Crop1");
    EXPECT_EQ(View().Layer(2).Rect(), QRectF(110, 120, 10, 40));
    EXPECT_EQ(View().Layer(2).Bitmap()->Width(), 10); // nothing of it is left beside the page
    EXPECT_FALSE(View().Selected());
    Run("Undo1");
    EXPECT_EQ(Box(), QRect(0, 0, 120, 400)); // for another try
    EXPECT_EQ(View().Layer(2).Rect(), QRectF(110, 120, 30, 40));
    EXPECT_EQ(View().Layer(2).Bitmap()->Width(), 30);

    WhenShown("Resize/resample", [](QDialog& dialog) {
        Control<QSpinBox>(dialog, "WidthEdit").setValue(120);
        dialog.accept();
    });
    Run("Resize1");
    EXPECT_EQ(View().PageSize().width(), 120);
    EXPECT_LT(View().Layer(2).Bitmap()->Width(), 30);
    Run("Undo1");
    EXPECT_EQ(View().PageSize().width(), 1200);
    EXPECT_EQ(View().Layer(2).Bitmap()->Width(), 30);
}

TEST_F(EditorTools, AnAngleIsTheSameAfterUndoAndRedo)
{
    Run("N331");
    Run("NewAngleLayerButton");
    for (const QPointF point : { QPointF(101, 203), QPointF(302, 700), QPointF(805, 301) })
        Drag({ point });
    const auto points = [this] { return dynamic_cast<TIEAngleLayer&>(View().Layer(1)).Points(); };
    ASSERT_EQ(View().LayersCount(), 2);
    const auto before = points();
    Run("Undo1");
    Run("Redo1");
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_LT(QLineF(points()[i].ToQPointF(), before[i].ToQPointF()).length(), 0.001);
}

TEST_F(EditorTools, SelectionsAreMadeWhereTheImageCommandsWork)
{
    View().SelectBox({ 100, 100, 400, 400 });
    Run("CreateLayer1");
    Run("Rectangle1");
    Drag({ { 600, 600 }, { 900, 900 } });
    Run("Negative1");
    EXPECT_EQ(GreenAt(700, 700), 155);
    EXPECT_EQ(GreenAt(50, 50), 100);
}
