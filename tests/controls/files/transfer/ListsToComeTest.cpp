#include "controls/files/transfer/ListsToCome.h"

#include <QDir>
#include <QStandardPaths>

#include <gtest/gtest.h>

#include <csignal>
#include <functional>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

QStringList Lists()
{
    return QDir(QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation)).entryList({ "files-to-come-*" });
}

TEST(ListsToCome, AnotherProgramReadsWhatIsNewUntilItsWriterEnds)
{
    using TList = TListToCome;
    const QByteArray odd = "/1/sub/line\nbreak \xff";
    const struct
    {
        std::function<void(TList&)> Deed;
        QByteArrayList Needed;
    } steps[] = {
        { [](TList& list) { list.Add("/1/a", TList::ToCome), list.Write(); }, { "/1", "/1/a" } },
        { [&](TList& list) { list.Add(odd, TList::ToCome), list.Write(); }, { "/1", "/1/a", "/1/sub", odd } },
        { [](TList& list) { list.Add("/1/a", TList::Taken), list.Write(); }, { "/1", "/1/sub", odd } },
        { [&](TList& list) { list.Add(odd, TList::Taken), list.Write(); }, {} },
        { [](TList& list) { list.Add("/1", TList::ToCome), list.Write(); }, { "/1", "/1/b", "/1/sub" } },
        { [](TList& list) { list.Remove(); }, {} },
        { [](TList& list) { list.Add("/1/b", TList::ToCome), list.Write(); }, { "/1", "/1/b" } },
    };
    int ends[2];
    ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0);
    char turn = 0;
    const pid_t writer = fork();
    if (writer == 0) {
        TList list;
        for (const auto& step : steps) {
            if (read(ends[1], &turn, 1) != 1)
                break;
            step.Deed(list);
            std::ignore = write(ends[1], &turn, 1);
        }
        pause();
    }
    TListsOfOthers reader;
    const auto needed = [&] {
        QByteArrayList paths;
        for (const QByteArray& path : { "/1", "/1/a", "/1/b", "/1/sub", odd.constData(), "/10", "/2/a" })
            if (reader.Need(path))
                paths += path;
        return paths;
    };
    for (const auto& step : steps) {
        ASSERT_TRUE(write(ends[0], &turn, 1) == 1 && read(ends[0], &turn, 1) == 1);
        EXPECT_EQ(needed(), step.Needed) << &step - steps;
    }
    EXPECT_EQ(Lists().size(), 1);
    kill(writer, SIGKILL);
    waitpid(writer, nullptr, 0);
    EXPECT_EQ(needed(), QByteArrayList());
    EXPECT_EQ(Lists(), QStringList());
    for (const int end : ends)
        close(end);
}

} // namespace
