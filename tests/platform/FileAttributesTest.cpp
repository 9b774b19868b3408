#include "platform/FileAttributes.h"

#include <QByteArray>
#include <QTemporaryDir>

#include <algorithm>
#include <cstdio>
#include <vector>

#include <fcntl.h>
#include <grp.h>
#include <linux/posix_acl.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace {

constexpr uid_t Bob = 1001, Anna = 1002, Carl = 1003, Somebody = 1004; // each has a group of the same number
constexpr gid_t Family = 2001, Club = 2002;

struct TPerson
{
    uid_t User;
    std::vector<gid_t> Groups;
};

const TPerson People[] = { { Bob, { Bob } }, { Bob, { Bob, Family } }, { Carl, { Carl } }, { Carl, { Carl, Family } },
    { Somebody, { Somebody } }, { Somebody, { Family } }, { Somebody, { Club } }, { Somebody, { Anna } },
    { Somebody, { Anna, Family } }, { Somebody, { Anna, Club } }, { Somebody, { Bob } } };

bool Become(const TPerson& person)
{
    return seteuid(0) == 0 && setgroups(person.Groups.size(), person.Groups.data()) == 0
        && setegid(person.Groups[0]) == 0 && seteuid(person.User) == 0;
}

int RightsOf(const TPerson& person, const char* path)
{
    int rights = Become(person) ? 0 : -1;
    for (const int right : { R_OK, W_OK })
        rights |= faccessat(AT_FDCWD, path, right, AT_EACCESS) == 0 ? right : 0;
    return Become({ 0, { 0 } }) ? rights : -1;
}

struct TLine
{
    quint16 Kind, Rights;
    quint32 Number = quint32(ACL_UNDEFINED_ID);
};

bool SetList(const char* path, const std::vector<TLine>& named)
{
    std::vector<TLine> lines { { ACL_USER_OBJ, 6 }, { ACL_GROUP_OBJ, 4 }, { ACL_MASK, 6 }, { ACL_OTHER, 0 } };
    lines.insert(lines.begin() + 1, named.begin(), named.end());
    std::sort(lines.begin(), lines.end(), [](const TLine& a, const TLine& b) { return a.Kind < b.Kind; });
    QByteArray list("\2\0\0\0", 4); // the version
    list.append(reinterpret_cast<const char*>(lines.data()), qsizetype(lines.size() * sizeof(TLine)));
    return setxattr(path, "system.posix_acl_access", list.constData(), size_t(list.size()), 0) == 0;
}

// By somebody who may not give it back to Bob. Answers how many people may do more than before, or Bob less.
int SaveAnew(const TPerson& who, const char* old, const char* made)
{
    std::vector<int> before;
    for (const TPerson& person : People)
        before.push_back(RightsOf(person, old));
    const int known = open(old, O_PATH | O_CLOEXEC);
    struct stat facts;
    fstat(known, &facts);
    if (!Become(who))
        return 1;
    const int file = open(made, O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, 0600);
    IECopyAccess(known, facts, file);
    close(file);
    close(known);
    int wrong = 0;
    for (size_t i = 0; i < before.size(); ++i) {
        const int now = RightsOf(People[i], made);
        const bool isRight = People[i].User == Bob ? now == before[i] : (now & ~before[i]) == 0;
        if (!isRight)
            fprintf(stderr, "%o saved by %u: user %u, group %u: %d before, now %d\n", facts.st_mode, who.Groups.back(),
                People[i].User, People[i].Groups.back(), before[i], now);
        wrong += !isRight;
    }
    unlink(made);
    return wrong;
}

} // namespace

TEST(FileAttributes, WhoSavesAPhotoOfOthersGivesAndTakesNoRights)
{
    const QTemporaryDir folder;
    if (getuid() != 0)
        GTEST_SKIP() << "needs the right to act for others";
    const pid_t child = fork(); // whoever has been another user isn't quite root any more
    if (child == 0) {
        if (chdir(qPrintable(folder.path())) != 0 || chmod(".", 0777) != 0)
            _exit(1);
        const std::vector<TLine> lists[] = { {}, { { ACL_USER, 6, Anna } },
            { { ACL_USER, 6, Anna }, { ACL_USER, 0, Carl } }, { { ACL_USER, 4, Carl }, { ACL_GROUP, 6, Club } },
            { { ACL_USER, 2, Bob }, { ACL_GROUP, 0, Anna } } };
        int wrong = 0;
        for (const mode_t mode : { 0600, 0640, 0604, 0644, 0664, 0666, 0460 })
            for (const gid_t group : { Bob, Family })
                for (const auto& list : lists) {
                    close(open("old", O_CREAT | O_RDWR | O_CLOEXEC, 0600));
                    if (chown("old", Bob, group) != 0 || (!list.empty() && !SetList("old", list)))
                        _exit(2);
                    chmod("old", mode);
                    wrong +=
                        SaveAnew({ Anna, { Anna } }, "old", "new") + SaveAnew({ Anna, { Anna, Family } }, "old", "new");
                    unlink("old");
                }
        _exit(wrong ? 1 : 0);
    }
    int result = -1;
    waitpid(child, &result, 0);
    if (WIFEXITED(result) && WEXITSTATUS(result) == 2)
        GTEST_SKIP() << "needs a file system with access lists";
    EXPECT_EQ(result, 0);
}
