#include "tests/support/Program.h"

#include <QStringDecoder>

namespace {

using EditorProgram = TProgramTest;

TEST_F(EditorProgram, WritesItsDefaultsAndTakesTheListOfAnotherProgram)
{
    QProcess first;
    StartFirst(first, "Editor", { Home.WritePicture("a.jpg") });
    Run("Editor", { Home.WritePicture("b.png") });
    const QString list = Home.Write("list", QStringEncoder("UTF-16LE")(u'\uFEFF' + Home.Path("b.png") + "\r\n"));
    ASSERT_TRUE(WaitFor([this] { return QFile::exists(Home.Path(Setting("Editor.ini"))); }));
    ASSERT_TRUE(QFile::rename(list, Home.Path(Setting("EditorFiles.txt"))));
    EXPECT_TRUE(WaitFor([this] { return !QFile::exists(Home.Path(Setting("EditorFiles.txt"))); }));
    End(first);

    const QByteArray settings = Home.Read(Setting("Editor.ini"));
    EXPECT_TRUE(settings.startsWith("\xFF\xFE"));
    const QString text = QStringDecoder("UTF-16LE")(settings);
    for (const char* line : { "[Editor Options]\r\nLaunchAsMaxiMized_Checked=TRUE", "GripSize1_Text=5",
             "ColorBoxColor2_Selected=clRed", "ZoomFilterBox_ItemIndex=9", "RememberSelectionRatio_Checked=FALSE" })
        EXPECT_TRUE(text.contains(line)) << line;
}

} // namespace
