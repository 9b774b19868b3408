#include "platform/MovingByGnome.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

namespace {

// A folder on a server, and a program "gio" that does there what a test says.
class MovingByGnome : public testing::Test
{
protected:
    MovingByGnome() { qputenv("PATH", QFile::encodeName(fTools.path())); }
    ~MovingByGnome() override
    {
        close(fFolder);
        qputenv("PATH", fPath);
    }

    void Put(const char* name, const char* content)
    {
        QFile file(fPhotos.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) > 0);
    }

    QString Files() const
    {
        QStringList found;
        for (const QString& name : QDir(fPhotos.path()).entryList(QDir::Files, QDir::Name)) {
            QFile file(fPhotos.filePath(name));
            found += name + (file.open(QIODevice::ReadOnly) ? ':' + file.readAll() : QByteArray());
        }
        return found.join(' ');
    }

    void Answer(const char* rename, const char* copy = "exit 2")
    {
        QFile gio(fTools.filePath("gio"));
        ASSERT_TRUE(gio.open(QIODevice::WriteOnly | QIODevice::Truncate));
        gio.write(QByteArray("#!/bin/sh\ncase $1 in\nrename) ") + rename + ";;\ncopy) " + copy + ";;\nesac\n");
        gio.setPermissions(QFile::ReadOwner | QFile::ExeOwner | QFile::WriteOwner);
    }

    int Rename(const char* name, const char* newName) { return RenameByGnome(fFolder, name, fFolder, newName); }
    int Replace(bool isMeant)
    {
        return ReplaceByGnome(fFolder, "new", fFolder, "photo", [this, isMeant](const char* name) {
            QFile file(fPhotos.filePath(name));
            return isMeant && file.open(QIODevice::ReadOnly) && file.readAll() == "old";
        });
    }

    static constexpr char Move[] = "/bin/mv -nT \"$2\" \"${2%/*}/$3\"";

    const QTemporaryDir fTools, fPhotos;
    const QByteArray fPath = qgetenv("PATH");
    const int fFolder = open(qPrintable(fPhotos.path()), O_PATH | O_DIRECTORY);
};

TEST_F(MovingByGnome, ARenameTellsWhatTheServerHasDone)
{
    Put("photo", "1");
    Put("taken", "2");
    EXPECT_EQ(Rename("photo", "new"), ENOPKG);
    Answer(Move);
    EXPECT_EQ(Rename("photo", "a photo"), 0);
    Answer((QByteArray(Move) + "; exit 1").constData()); // the connection broke before the answer
    EXPECT_EQ(Rename("a photo", "photo"), 0);
    for (const char* refused : { "-x", "b\xFF" })
        EXPECT_EQ(Rename("photo", refused), ENOTNAM);
    Answer("exit 1");
    EXPECT_EQ(Rename("photo", "taken"), EEXIST);
    EXPECT_EQ(Rename("photo", "new"), EACCES);
    EXPECT_EQ(Rename("gone", "new"), ENOENT);
    EXPECT_EQ(Files(), "photo:1 taken:2");
    EXPECT_EQ(RenameByGnome(fFolder, "photo", AT_FDCWD, "photo"), EXDEV);
}

TEST_F(MovingByGnome, APhotoThatIsReplacedIsAlwaysThere)
{
    const struct
    {
        const char* Copy;
        bool IsMeant;
        int Error;
        const char* Files;
    } cases[] = {
        { "/bin/cp \"$3\" \"$4\"", true, 0, "photo:newer" },
        { "/bin/cp \"$3\" \"$4\"; exit 1", true, 0, "photo:newer" }, // the connection broke before the answer
        { "/bin/cp \"$3\" \"$4\"", false, ESTALE, "new:newer photo:old" },
        { "exit 1", true, EREMOTEIO, "new:newer photo:old" },
        { "/bin/rm \"$4\"; exit 1", true, 0, "photo:newer" }, // the server became full
        { "echo -n ne > \"$4\"; exit 1", true, 0, "photo:newer photo (2):ne" },
    };
    for (const auto& [copy, isMeant, error, files] : cases) {
        Put("photo", "old");
        Put("new", "newer");
        Answer(Move, copy);
        EXPECT_EQ(Replace(isMeant), error) << copy;
        EXPECT_EQ(Files(), files) << copy;
    }
}

} // namespace
