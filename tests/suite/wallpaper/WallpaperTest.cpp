#include "suite/wallpaper/Wallpaper.h"
#include "platform/IniStore.h"
#include "suite/wallpaper/WallpaperForm.h"
#include "tests/suite/Fixture.h"

namespace {

class Wallpaper : public TSuiteTest
{
protected:
    // What is stored afterwards.
    std::string Set(const QString& picture, const char* mode)
    {
        GetWallpaperForm(Window).Prepare(picture, mode);
        GetWallpaperForm(Window).SetWallpaperButtonClick();
        QStringList values;
        for (const QStringView key : { u"Wallpaper", u"TileWallpaper", u"WallpaperStyle" })
            values += TIniStore::ForFile(SettingsFile("Registry.ini"))
                          .ReadString(u"HKEY_CURRENT_USER\\Control Panel\\Desktop", key);
        return values.join(',').replace(WallpaperCopy(), "copy").toStdString();
    }
};

TEST_F(Wallpaper, EachModeReachesTheStoreAndTheDesktop)
{
    qputenv("XDG_CURRENT_DESKTOP", "ubuntu:GNOME");
    Install("gsettings");
    const QString picture = Folder.WritePicture("a.png", { 30, 20 });
    EXPECT_EQ(Set({}, "Smart with Centered"), ",,");
    for (const auto& [mode, stored] : { std::pair("Tiled", "copy,1,0"), { "Centered", "copy,0,0" },
             { "Stretched", "copy,0,2" }, { "Fitted", "copy,0,6" }, { "Filled", "copy,0,10" },
             { "filled", "copy,0,10" }, { "Smart with Centered", "copy,0,0" }, { "Clear Wallpaper", ",0,2" } })
        EXPECT_EQ(Set(picture, mode), stored) << mode;
    EXPECT_EQ(QImage(WallpaperCopy()).size(), QSize(30, 20));
    EXPECT_TRUE(Starts("gsettings")
                    .starts_with("[set][org.gnome.desktop.background][picture-options]['wallpaper']\n"
                                 "[set][org.gnome.desktop.background][picture-uri]"
                                 "['file://~/data/Torvane%20Viewer/Viewer.bmp']\n"));
    EXPECT_TRUE(Messages.Texts.isEmpty());
}

TEST_F(Wallpaper, DesktopsThatBeganAsGnomeHaveTheirOwnKeys)
{
    Install("gsettings");
    const QString picture = Folder.WritePicture("a.png", { 30, 20 });
    for (const auto& [desktop, last] : { std::pair("X-Cinnamon",
                                             "[set][org.cinnamon.desktop.background][picture-uri]"
                                             "['file://~/data/Torvane%20Viewer/Viewer.bmp']\n"),
             { "MATE", "[set][org.mate.background][picture-filename]['~/data/Torvane Viewer/Viewer.bmp']\n" } }) {
        qputenv("XDG_CURRENT_DESKTOP", desktop);
        Set(picture, "Tiled");
        EXPECT_TRUE(Starts("gsettings").ends_with(last)) << desktop;
    }
    Set({}, "Clear Wallpaper");
    EXPECT_TRUE(Starts("gsettings")
                    .ends_with("[set][org.mate.background][picture-options]['stretched']\n"
                               "[set][org.mate.background][picture-filename]['']\n")); // it has no "none"
}

TEST_F(Wallpaper, FailuresAreToldAndLeaveTheOldPicture)
{
    qputenv("XDG_CURRENT_DESKTOP", "other");
    EXPECT_EQ(Set(Folder.WritePicture("a.png", { 30, 20 }), "Tiled"), "copy,1,0");
    EXPECT_EQ(Set(Folder.Write("damaged.jpg"), "Filled"), "copy,1,0");
    EXPECT_EQ(QImage(WallpaperCopy()).size(), QSize(30, 20));
    ASSERT_EQ(Messages.Texts.size(), 2);
    EXPECT_TRUE(Messages.Texts[0].startsWith("This desktop doesn't"));
    EXPECT_TRUE(Messages.Texts[1].startsWith("Sorry, cannot save image"));
}

} // namespace
