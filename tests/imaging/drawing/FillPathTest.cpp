#include "imaging/drawing/FillPath.h"

#include <QPainter>

#include <gtest/gtest.h>

#include <random>

namespace {

constexpr int Side = 100;

// Lines that cross each other many times, also beyond the picture's edges.
QPainterPath Scribble(int lines, Qt::FillRule rule)
{
    std::mt19937 random(7);
    std::uniform_real_distribution<double> place(-Side / 4.0, Side * 1.25);
    QPolygonF points;
    for (int i = 0; i < lines; ++i)
        points += QPointF(place(random), place(random));
    QPainterPath path;
    path.addPolygon(points);
    path.closeSubpath();
    path.addEllipse(10.3, 5.7, 30, 40);
    path.setFillRule(rule);
    return path;
}

template <typename Fill> QImage Painted(const Fill& fill)
{
    QImage image(Side, Side, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    fill(painter);
    painter.end();
    return image;
}

} // namespace

TEST(FillPath, DensePathsAndLongLinesLookAsThePainterFillsThem)
{
    for (const auto& [lines, rule] :
        { std::pair(3, Qt::OddEvenFill), std::pair(200, Qt::OddEvenFill), std::pair(200, Qt::WindingFill) }) {
        const QPainterPath path = Scribble(lines, rule);
        const QColor color(200, 30, 0, 180);
        const QImage expected = Painted([&](QPainter& painter) { painter.fillPath(path, color); });
        const QImage image = Painted([&](QPainter& painter) { IEFillPath(painter, path, color, [] { return true; }); });
        double difference = 0;
        for (int y = 0; y < Side; ++y)
            for (int x = 0; x < Side; ++x)
                difference += std::abs(qGreen(image.pixel(x, y)) - qGreen(expected.pixel(x, y)));
        EXPECT_LT(difference / (Side * Side), 1.5) << lines << " lines, rule " << rule;
        EXPECT_NE(image, Painted([](QPainter&) {}));
    }
}

TEST(FillPath, StopsWithinALongPath)
{
    const QPainterPath path = Scribble(400, Qt::WindingFill);
    int asked = 0;
    Painted(
        [&](QPainter& painter) { EXPECT_FALSE(IEFillPath(painter, path, Qt::black, [&] { return ++asked < 2; })); });
    EXPECT_EQ(asked, 2);
}
