#include "controls/widgets/DrawnItems.h"

#include "controls/widgets/ImageLists.h"
#include "imaging/bitmap/Bitmap.h"

#include <QPainter>

#include <gtest/gtest.h>

TEST(DrawnItems, EachIsVisibleAndStaysInItsRectangle)
{
    const QRect item(10, 10, 90, 28);
    const auto expectInside = [&](const std::function<void(QPainter&)>& draw) {
        QImage image(120, 50, QImage::Format_BGR888);
        image.fill(Qt::white);
        QPainter painter(&image);
        draw(painter);
        painter.end();
        EXPECT_TRUE(item.contains(TIEBitmap(image).AutoCrop(0, false))); // of a blank image that is all of it
    };
    for (int i = 0; i < IEShapeCount; ++i)
        expectInside([&](QPainter& painter) { IEDrawShapeItem(painter, item, true, TIEShape(i), clBlack, i % 2); });
    for (int i = 0; i <= 2 * ieesDecorative + 1; ++i)
        expectInside([&](QPainter& painter) {
            IEDrawLineEndItem(painter, item, true, TIELineEndShape(i / 2), clBlack, clBlack, false, i % 2);
        });
    expectInside([&](QPainter& painter) {
        IEDrawGradientBar(painter, item, false, gpgTop, 0, 255, "A caption that is too long");
    });
}

TEST(ImageLists, ResizeAndRecolour)
{
    const QString greenTick = "qt-project.org/styles/commonstyle/images/standardbutton-apply-";
    const auto isGray = [&](int effect) {
        const QList<QImage> list = IEFillImageListFromResources(16, 17, 16, 24, effect, {}, true, greenTick);
        EXPECT_EQ(list.size(), 2); // the second is missing
        EXPECT_EQ(list[0].size(), QSize(24, 24));
        EXPECT_EQ(qAlpha(list[0].pixel(0, 0)), 0);
        return TIEBitmap(list[0]).IsGrayScale();
    };
    EXPECT_FALSE(isGray(0));
    EXPECT_TRUE(isGray(IEImageListGray));
}
