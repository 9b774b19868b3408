#include "carrowby/player/TransitionPlayer.h"

#include <QTest>

#include <gtest/gtest.h>

namespace {

QImage Plain(QColor color, QSize size = { 40, 20 })
{
    QImage image(size, QImage::Format_ARGB32);
    image.fill(color);
    return image;
}

struct Player : testing::Test
{
    TTransitionPlayer player;
    QStringList events;

    Player()
    {
        player.SetDelay(1);
        player.SetColor(Qt::blue);
        player.SetPicture(Plain(Qt::red));
        QObject::connect(&player, &TTransitionPlayer::OnProgress, [this](int p) { events << QString::number(p); });
        QObject::connect(&player, &TTransitionPlayer::OnComplete, [this] { events << "complete"; });
        QObject::connect(&player, &TTransitionPlayer::OnStop, [this] { events << "stop"; });
    }
    std::string Finish()
    {
        EXPECT_TRUE(QTest::qWaitFor([this] { return !player.Busy(); }, 60000));
        return std::exchange(events, {}).join(' ').toStdString();
    }
    std::string Run()
    {
        player.Execute();
        return Finish();
    }
    QColor Shown(int x = 0, int y = 0) const { return player.Display().pixelColor(x, y); }
    QColor OnScreen(int x, int y) { return player.grab().toImage().pixelColor(x, y); }
};

} // namespace

TEST_F(Player, KeepsItsValuesInRange)
{
    for (const auto& [given, kept] : { std::pair(0, 1), { 100, 100 }, { 101, 99 }, { 250, 99 } }) {
        player.SetStep(given);
        EXPECT_EQ(player.Step(), kept);
    }
    player.SetStyle(177);
    player.SetStyleName("no such style");
    EXPECT_EQ(player.StyleName(), "Appear and Contract to middle");
    player.SetStyleName("build UP from top");
    EXPECT_EQ(player.Style(), 34);
    player.SetStyleName("cUSTOM");
    EXPECT_EQ(player.Style(), 0);
}

TEST_F(Player, StepsToTheEndInBothModesAndDirections)
{
    player.SetStep(30);
    player.SetOverDraw(false);
    for (bool threaded : { true, false }) {
        player.SetThreaded(threaded);
        player.SetReverse(false);
        EXPECT_EQ(Run(), "30 60 90 100 complete stop");
        EXPECT_EQ(Shown(), Qt::red);
        player.SetReverse(true);
        EXPECT_EQ(Run(), "70 40 10 0 complete stop");
        EXPECT_EQ(Shown(), Qt::red);
    }
}

TEST_F(Player, ReversedTheOldPictureLeavesByTheWayThatItCame)
{
    Run();
    player.SetPicture(Plain(Qt::green));
    player.SetManual(true);
    player.SetReverse(true);
    player.SetStyle(5); // from the left
    player.Execute();
    EXPECT_EQ(Shown(39), Qt::red);
    player.SetProgress(25);
    EXPECT_EQ(Shown(9), Qt::red);
    EXPECT_EQ(Shown(10), Qt::green);
}

TEST_F(Player, WithoutAStyleThePictureIsThereAtOnce)
{
    player.SetStyle(0);
    player.SetDelay(60000);
    for (const bool reverse : { false, true })
        for (const QSize size : { QSize(40, 20), QSize(20, 20), QSize(20, 20) }) {
            const QColor color(size.width(), reverse, int(events.size()));
            player.SetReverse(reverse);
            player.SetPicture(Plain(color, size));
            player.Execute();
            EXPECT_FALSE(player.Busy());
            EXPECT_EQ(Shown(), color);
        }
}

TEST_F(Player, ALateFrameMovesFurtherWithExactTiming)
{
    player.SetExactTiming(true);
    player.SetStep(10);
    player.SetDelay(10);
    player.OnAfterNewFrame = [](const QImage&, QImage&) { QThread::msleep(100); };
    EXPECT_LE(QString::fromStdString(Run()).split(' ').size(), 4);
    EXPECT_EQ(Shown(), Qt::red);
}

TEST_F(Player, AnotherDelayDuringATransitionDoesNotHaltIt)
{
    player.SetExactTiming(true);
    player.SetStep(1);
    player.Execute();
    ASSERT_TRUE(QTest::qWaitFor([this] { return !events.isEmpty(); }, 60000));
    player.SetStep(100);
    player.SetDelay(2000); // frames still come each millisecond
    Finish();
}

TEST_F(Player, NothingOfAStoppedRunReachesTheNext)
{
    player.SetStep(100);
    for (int i = 0; i < 1000; ++i) {
        player.Execute();
        if (i % 10 == 0)
            QThread::msleep(2); // its end is posted, and not yet heard
        player.Stop();
    }
    player.SetDelay(60000);
    player.Execute();
    QCoreApplication::processEvents();
    EXPECT_TRUE(player.Busy());
    EXPECT_EQ(events, QStringList(1000, "stop"));
}

TEST_F(Player, CanBeStoppedFromItsOwnSignals)
{
    const auto atStart = QObject::connect(&player, &TTransitionPlayer::OnStart, [&] { player.Stop(); });
    EXPECT_EQ(Run(), "stop");
    QObject::disconnect(atStart);
    QObject::connect(&player, &TTransitionPlayer::OnProgress, [&] { player.Stop(); });
    for (bool threaded : { true, false }) {
        player.SetThreaded(threaded);
        EXPECT_EQ(Run(), "4 stop");
    }
}

TEST_F(Player, ManualHoldsTheTransitionUntilItIsSwitchedOff)
{
    player.SetManual(true);
    player.SetStyle(5);
    player.SetStep(40);
    player.Execute();
    player.SetProgress(50);
    EXPECT_EQ(Shown(19), Qt::red);
    EXPECT_EQ(Shown(20), Qt::blue);
    player.SetStyle(6);
    player.SetColor(Qt::green);
    EXPECT_EQ(Shown(19), Qt::green);
    EXPECT_EQ(Shown(20), Qt::red);
    player.SetManual(false);
    EXPECT_EQ(Finish(), "50 90 100 complete stop");
}

TEST_F(Player, StartsFromTheShownFrameOnlyAtTheSameSize)
{
    Run();
    player.SetManual(true);
    player.SetPicture(Plain(Qt::green));
    player.Execute();
    EXPECT_EQ(Shown(), Qt::red);
    player.Stop();
    player.SetPicture(Plain(Qt::green, { 30, 20 }));
    player.Execute();
    EXPECT_EQ(Shown(), Qt::blue);
}

TEST_F(Player, WhatIsDrawnAtTheStartIsShownAndLeavesThePictureAlone)
{
    player.SetPicture(Plain(Qt::transparent));
    QObject::connect(&player, &TTransitionPlayer::OnStart, [&](QImage& picture) {
        picture.setPixelColor(1, 0, Qt::white);
        player.SetPicture(Plain(Qt::green));
    });
    Run();
    EXPECT_EQ(Shown(0), Qt::blue);
    EXPECT_EQ(Shown(1), Qt::white);
}

TEST_F(Player, AFailedStartLeavesItIdle)
{
    player.SetThreaded(false);
    player.SetStyle(0);
    player.OnCustomDraw = [](const QImage&, QImage&) { throw std::runtime_error("no"); };
    EXPECT_THROW(player.Execute(), std::runtime_error);
    EXPECT_FALSE(player.Busy());
}

TEST_F(Player, PlacesThePictureWithinItsFrameAndBackground)
{
    Run();
    player.show();
    player.SetCenter(true);
    player.SetProportional(true);
    EXPECT_EQ(player.DisplayRect(), QRect(30, 40, 40, 20));
    player.resize(20, 100);
    EXPECT_EQ(player.DisplayRect(), QRect(0, 45, 20, 10));
    player.resize(100, 100);
    player.SetStretch(true);
    player.SetFrameWidth(5);
    player.SetFrameColor(Qt::yellow);
    EXPECT_EQ(player.DisplayRect(), QRect(5, 27, 90, 45));
    EXPECT_EQ(OnScreen(50, 21), Qt::blue);
    EXPECT_EQ(OnScreen(50, 22), Qt::yellow);
    EXPECT_EQ(OnScreen(50, 27), Qt::red);

    player.Clear();
    player.SetBgPicture(Plain(Qt::green));
    EXPECT_EQ(OnScreen(99, 99), Qt::green);
    player.SetBgMode(bmCentered);
    EXPECT_EQ(OnScreen(29, 40), Qt::blue);
    EXPECT_EQ(OnScreen(30, 40), Qt::green);
}
