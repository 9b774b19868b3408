#include "platform/Ticket.h"

#include "platform/FileId.h"
#include "tests/platform/VolumeType.h"

#include <QDir>
#include <QScopeGuard>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <chrono>
#include <future>
#include <optional>

namespace {

bool Waits(const TTicket& ticket, std::optional<TTicket>& before)
{
    constexpr std::chrono::milliseconds Moment(50);
    const auto waiting = std::async(std::launch::async, [&ticket] { ticket.Wait(); });
    const bool waits = waiting.wait_for(Moment) == std::future_status::timeout;
    before.reset();
    return waits;
}

bool Waits(const QStringList& later, const QStringList& earlier, TTicket::TUse use = TTicket::Writes)
{
    std::optional<TTicket> before(std::in_place, earlier, use);
    return Waits(TTicket(later, TTicket::Reads), before);
}

} // namespace

TEST(Ticket, AFolderStandsForAllThatIsInIt)
{
    const QString photo = "/no/Album/Day/a.jpg";
    EXPECT_TRUE(Waits({ "/no/Album" }, { photo }));
    EXPECT_TRUE(Waits({ photo }, { "/no/other", "/no/Album" }));
    EXPECT_FALSE(Waits({ "/no/Album/Day/b.jpg", "/no/Alb" }, { photo })) << "who are only in the same folder";
    EXPECT_FALSE(Waits({ photo }, { photo }, TTicket::Reads));
}

TEST(Ticket, AFolderIsFoundByAnyName)
{
    const QTemporaryDir folder;
    const QDir root(folder.path());
    ASSERT_TRUE(root.mkpath("Year/Album") && QFile::link(folder.filePath("Year"), folder.filePath("Link")));
    std::optional<TTicket> before(std::in_place, QStringList(folder.filePath("Link/Album/a.jpg")));
    before->Wait();
    ASSERT_TRUE(QFile::rename(folder.filePath("Year"), folder.filePath("Old")));
    EXPECT_TRUE(Waits(TTicket(QStringList(folder.filePath("Old"))), before));
}

TEST(Ticket, AFolderIsMovedAtOnceOnlyWhereFilesKeepTheirNamesWhileTheyAreWritten)
{
    const QTemporaryDir folder;
    const auto end = qScopeGuard([] { VolumeType = 0; });
    for (const unsigned type : { 0U, SMB2_SUPER_MAGIC }) {
        VolumeType = type;
        std::optional<TTicket> before(std::in_place, QStringList(folder.filePath("Album/a.jpg")));
        const TTicket move(QStringList(folder.filePath("Album")), TTicket::Moves);
        EXPECT_EQ(Waits(move, before), type != 0);
    }
}
