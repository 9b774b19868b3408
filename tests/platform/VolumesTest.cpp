#include "platform/Volumes.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(Volumes, ShowsOnlyWhatHoldsFilesOfUsers)
{
    QByteArray mounts = "22 1 8:1 / / rw - ext4 /dev/sda1 rw\n"
                        "23 22 0:5 / /proc rw - proc proc rw\n"
                        "24 22 8:2 / /boot/efi rw - vfat /dev/sda2 rw\n"
                        "30 22 8:17 / /run/media/me/MY\\040CARD rw shared:5 - vfat /dev/sdb1 rw\n"
                        "31 22 0:50 / /mnt/nas rw - nfs4 nas:/photos rw\n"
                        "32 22 0:51 / /home/me/phone rw - fuse.jmtpfs jmtpfs rw\n"
                        "33 22 0:52 / /tmp/.mount_App rw - fuse.App.AppImage App.AppImage ro\n"
                        "34 22 0:53 / /run/user/1000/gvfs rw - fuse.gvfsd-fuse gvfsd-fuse rw\n"
                        "35 22 0:54 / /run/user/1000/kio-fuse-aBc rw - fuse.kio-fuse kio-fuse rw\n"
                        "broken line\n";
    std::vector<TVolume> volumes = ParseMounts(mounts);
    ASSERT_EQ(volumes.size(), 6u);
    EXPECT_EQ(volumes[0].Path, "/");
    EXPECT_TRUE(volumes[1].Path == "/home/me/phone" && volumes[1].IsNetwork); // it may not answer
    EXPECT_EQ(volumes[2].Path, "/mnt/nas");
    EXPECT_EQ(volumes[3].Name, "MY CARD");
    EXPECT_TRUE(VolumeOf(volumes, "/run/user/1000/gvfs/smb-share:server=nas,share=photos/trip").IsOfDesktop);
    EXPECT_TRUE(VolumeOf(volumes, "/run/user/1000/kio-fuse-aBc/smb/nas/photos/trip").IsOfDesktop);
}

TEST(Volumes, LinksAreFollowedUpToANetworkVolume)
{
    const QTemporaryDir folder;
    const QString place = QFileInfo(folder.path()).canonicalFilePath();
    const std::vector<TVolume> volumes =
        ParseMounts("31 22 0:50 / " + QFile::encodeName(place) + "/share rw - nfs4 nas:/ rw");
    ASSERT_TRUE(QDir(place).mkdir("deep"));
    const std::pair<const char*, const char*> links[] = { { "nas", "share" }, { "again", "nas" },
        { "deep/up", "../again/trip" }, { "here", "deep" }, { "loop", "loop" } };
    for (const auto& [name, target] : links)
        ASSERT_TRUE(QFile::link(target, place + '/' + name));
    const std::pair<const char*, const char*> cases[] = { { "nas/a.jpg", "share/a.jpg" }, { "again", "share" },
        { "deep/up/a.jpg", "share/trip/a.jpg" }, { "here/up", "share/trip" }, { "here/a.jpg", "deep/a.jpg" },
        { "loop/a.jpg", "loop/a.jpg" }, { "share/nas", "share/nas" } };
    for (const auto& [path, end] : cases)
        EXPECT_EQ(FollowLinks(volumes, place + '/' + path), place + '/' + end);
}
