#include "imaging/bitmap/Exception.h"
#include "imaging/io/annotations/ImagingAnnot.h"
#include "imaging/io/annotations/ZidarUdAnnot.h"
#include "imaging/io/hub/IO.h"
#include "imaging/layers/ImageLayer.h"
#include "imaging/layers/LineLayer.h"
#include "imaging/layers/TextLayer.h"
#include "imaging/view/View.h"
#include "tests/support/Codecs.h"

#include <gtest/gtest.h>

#include <random>

namespace {

constexpr TRGB RedPixel = { 0, 0, 255 };

TIEImagingAnnot OneOfEachKind()
{
    TIEImagingAnnot marks;
    for (const auto kind :
        { iemkLine, iemkNote, iemkFreehandLine, iemkHollowRectangle, iemkPicture, iemkFilledRectangle }) {
        TIEImagingObject& mark = marks.Objects.emplace_back();
        mark.attrib.uType = kind;
        mark.attrib.lrBounds = { 10, 20, 50, 40 };
        mark.attrib.rgbColor1.Color = RedPixel;
        mark.attrib.uLineSize = 3;
        mark.attrib.lfFont.lfHeight = -100;
        mark.points = { { 0, 20 }, { 40, 0 } };
        mark.text = "Größe\r\nzwei";
        mark.image = Rainbow(4, 2);
    }
    return marks;
}

} // namespace

TEST(AnnotationLayers, MarksDoNotDriftThroughViews)
{
    TIEImagingAnnot marks = OneOfEachKind();
    QByteArray before;
    for (int round = 0; round < 3; ++round) {
        TIEView view;
        EXPECT_TRUE(view.CurrentBitmap().Allocate(60, 50));
        marks.CopyToTZidarUdView(&view);
        ASSERT_EQ(view.LayersCount(), 7);
        EXPECT_EQ(dynamic_cast<TIELineLayer&>(view.Layer(1)).Points()[0].ToQPointF(), QPointF(10, 40));
        EXPECT_EQ(dynamic_cast<TIETextLayer&>(view.Layer(2)).Font.Height, 13);
        EXPECT_EQ(dynamic_cast<TIETextLayer&>(view.Layer(2)).Text, "Größe\nzwei");
        marks.CopyFromTZidarUdView(&view);
        EXPECT_TRUE(round == 0 || marks.SaveToStandardBuffer() == before);
        before = marks.SaveToStandardBuffer();
    }
    EXPECT_THROW(marks.CopyToTZidarUdView(), EIEException);
}

TEST(AnnotationLayers, OwnBlockHoldsTheLayersAboveTheImage)
{
    TIEView view;
    view.CurrentBitmap() = Rainbow(60, 50);
    OneOfEachKind().CopyToTZidarUdView(&view);
    TIEZidarUdAnnot& block = *view.IO().Params().ZidarUdAnnot;
    block.CopyFromTZidarUdView();
    EXPECT_EQ(block.ObjectsCount(), 6);
    TIEBitmap drawn = Rainbow(60, 50);
    block.DrawToBitmap(drawn, true);
    EXPECT_EQ(drawn.GetPixels(30, 30), RedPixel);
    EXPECT_EQ(drawn.GetPixels(3, 3), Rainbow(60, 50).GetPixels(3, 3));

    TIEBitmap noise(512, 512);
    std::generate_n(noise.Scanline(0), noise.RowLen() * 512, std::mt19937());
    view.LayersAdd(std::make_unique<TIEImageLayer>(noise));
    EXPECT_THROW(block.CopyFromTZidarUdView(), EIEException);
    EXPECT_TRUE(block.IsEmpty());

    block.LoadFromBuffer("ZIDARUDANNOTvectors");
    EXPECT_THROW(block.CopyToTZidarUdView(), EIEException);
}
