#include "Frames.h"

#include <numbers>
#include <set>

namespace {

TPicturePair Plain(QRgb start, QRgb image)
{
    TPicturePair pair({ 37, 5 });
    pair.Start.fill(start);
    pair.Image.fill(image);
    return pair;
}

} // namespace

TEST(Styles, AllGoFromTheStartFrameToTheNewPictureAtAnySize)
{
    for (QSize size : { QSize(1, 1), QSize(1, 9), QSize(2, 3), QSize(129, 1), QSize(65, 21) }) {
        const TPicturePair pair(size);
        for (int style = 1; style <= TransitionStyleCount; ++style) {
            for (int progress : { 1, 9, 41, 50, 51, 59, 80, 91, 99 })
                pair.Frame(style, progress);
            EXPECT_TRUE(pair.Frame(style, 0) == pair.Start && pair.Frame(style, 100) == pair.Image) << style;
        }
    }
}

TEST(Styles, HaveNamesOfTheirOwn)
{
    std::set<QString> names;
    for (const TTransitionEffect& effect : TransitionEffects)
        names.insert(QString(effect.Name).toLower());
    EXPECT_EQ(names.size(), TransitionEffects.size());
}

TEST(Styles, LargeFramesHaveNoSeamsBetweenThreads)
{
    const QSize size(1280, 900);
    const TPicturePair pair(size);
    EXPECT_TRUE(pair.Frame(24, 50) == PictureFrom(size, [](int x, int y) { return Marked(true, x, y / 3); }));
}

TEST(PixelEffects, FadeRoundsDown)
{
    EXPECT_EQ(Plain(qRgb(200, 100, 1), qRgb(100, 201, 0)).Frame(FadeStyle, 50).pixel(36, 4), qRgb(150, 150, 0));
}

TEST(PixelEffects, ChannelMixTakesOneChannelAfterTheOtherInAnyOrder)
{
    const TPicturePair pair = Plain(qRgb(0, 0, 0), qRgb(255, 255, 255));
    std::set<QRgb> orders;
    for (uint32_t seed = 0; seed < 60; ++seed) {
        const auto levels = [&](int progress) {
            const QRgb pixel = pair.Frame(172, progress, seed).pixel(0, 0);
            return std::multiset { qRed(pixel), qGreen(pixel), qBlue(pixel) };
        };
        EXPECT_EQ(levels(33), std::multiset({ 0, 0, 255 }));
        EXPECT_EQ(levels(50), std::multiset({ 0, 131, 255 }));
        EXPECT_EQ(levels(99), std::multiset({ 255, 255, 255 }));
        orders.insert(pair.Frame(172, 50, seed).pixel(0, 0));
    }
    EXPECT_EQ(orders.size(), 6u);
}

TEST(PixelEffects, WhatChanceHasShownStaysShown)
{
    const TPicturePair pair({ 240, 240 });
    const std::map<int, QSize> pieces = { { 128, { 10, 10 } }, { 169, { 1, 1 } }, { 170, { 240, 1 } },
        { 171, { 1, 240 } } };
    for (const auto& [style, piece] : pieces) {
        const QImage early = pair.Frame(style, 20, 7), later = pair.Frame(style, 40, 7);
        int shown = 0, wrong = 0;
        for (int y = 0; y < 240; ++y) {
            for (int x = 0; x < 240; ++x) {
                shown += IsNew(later, x, y);
                wrong += IsNew(early, x, y) && !IsNew(later, x, y);
                wrong += IsNew(later, x, y) != IsNew(later, x - x % piece.width(), y - y % piece.height());
            }
        }
        EXPECT_EQ(wrong, 0) << style;
        EXPECT_NEAR(shown / 576.0, 40, 8) << style;
        EXPECT_TRUE(later != pair.Frame(style, 40, 8)) << style;
    }
}

TEST(PixelEffects, PivotsTurnAboutTheirCorners)
{
    ForSomeFrames([](const TPicturePair& pair, int progress, int W, int H, int, int) {
        const int pivots[][4] = { { 120, -1, -1, 1 }, { 121, -1, H, -1 }, { 122, W, -1, -1 }, { 123, W, H, 1 } };
        for (const auto& pivot : pivots) {
            const int cx = pivot[1], cy = pivot[2];
            const double angle = pivot[3] * (100 - progress) * std::numbers::pi / 200;
            const int s = int(std::sin(-angle) * 65536), c = int(std::cos(-angle) * 65536);
            const QImage expected = PictureFrom({ W, H }, [&](int x, int y) {
                const int u = x + 1 - cx, v = H - cy - y, sx = cx + ((u * c - v * s) >> 16),
                          sy = cy + ((u * s + v * c) >> 16);
                return QRect(0, 0, W, H).contains(sx, sy) ? Marked(true, sx, H - 1 - sy) : Marked(false, x, y);
            });
            EXPECT_TRUE(pair.Frame(pivot[0], progress) == expected) << pivot[0];
        }
    });
}

TEST(PixelEffects, PixelateMagnifiesTheMiddleAndFadesThere)
{
    const TPicturePair pair({ 1000, 10 });
    const QImage frame = pair.Frame(168, 50);
    // Columns 490 to 509 over 2960 pixels from -980 on: those from 496 to 503 are seen.
    EXPECT_EQ(qGreen(frame.pixel(0, 5)), 496 % 256);
    EXPECT_EQ(qGreen(frame.pixel(999, 5)), 503 % 256);
    EXPECT_EQ(qRed(frame.pixel(500, 5)), 127);
    EXPECT_EQ(qRed(pair.Frame(168, 40).pixel(500, 5)), 0);
    EXPECT_EQ(qRed(pair.Frame(168, 60).pixel(500, 5)), 255);
}
