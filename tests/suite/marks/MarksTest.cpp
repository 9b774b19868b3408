#include "suite/marks/Marks.h"
#include "controls/widgets/ProgressWindow.h"
#include "imaging/io/hub/IO.h"
#include "platform/OpenFolder.h"
#include "platform/Ticket.h"
#include "suite/marks/MarkCommands.h"
#include "suite/marks/MarkPainting.h"
#include "suite/metadata/MetadataEdit.h"
#include "suite/options/Options.h"
#include "tests/suite/Fixture.h"
#include "tests/support/Follow.h"

#include <QStatusBar>

#include <thread>

#include <sys/syscall.h>
#include <unistd.h>

static std::function<void()> OnSync; // of a folder where a photo has just got its mark

// In place of the system's.
extern "C" int fsync(int file)
{
    if (OnSync)
        std::exchange(OnSync, {})();
    return int(syscall(SYS_fsync, file));
}

static int FailedReads = 0; // of "dying.jpg", on a card that takes seconds for each

extern "C" ssize_t read(int file, void* data, size_t size)
{
    if (!PathOf(file).endsWith("/dying.jpg"))
        return syscall(SYS_read, file, data, size);
    ++FailedReads;
    errno = EIO;
    return -1;
}

namespace {

class Marks : public TSuiteTest
{
protected:
    Marks() { AddMarkCommands(Commands, *this, Show); }

    void Run(const TCommandNames& names)
    {
        for (const QByteArray& name : names)
            Commands.Run(name);
        ASSERT_TRUE(WaitFor([] { return !LongWorkRunning() && !QuietWorkRunning(); }));
    }
    static std::string MarksOf(const QString& path)
    {
        TZidarUdIO io;
        EXPECT_TRUE(io.ParamsFromFile(path));
        return std::to_string(io.Params().EXIF_XPRating) + io.Params().EXIF_UserComment.toStdString();
    }

    TOptionGroup Options;
    TCheckOption Show { &Options, "Show", {}, false };
};

TEST_F(Marks, OnlyTheExifBlockOfJpegFilesChanges)
{
    Selected = { Folder.WritePicture("a.jpg"), Folder.WritePicture("b.png"), Folder.Write("damaged.jpg"),
        Folder.MakeFolder("folder.jpg"), Folder.WritePicture("c.jpg") };
    constexpr qsizetype JfifDensity = 13;
    const QByteArray none("\0\0\1\0\1", 5);
    const QByteArray jpeg = Folder.Read("a.jpg").replace(JfifDensity, none.size(), none), png = Folder.Read("b.png");
    Folder.Write("a.jpg", jpeg);
    Run({ "Work1" });
    EXPECT_EQ(MarksOf(Selected.first()), "-1Work");
    EXPECT_EQ(MarksOf(Selected.last()), "-1Work");
    EXPECT_TRUE(Folder.Read("a.jpg").endsWith(jpeg.mid(jpeg.indexOf("\xFF\xDB"))));
    TZidarUdIO io;
    EXPECT_TRUE(io.ParamsFromFile(Folder.Path("a.jpg")) && io.Params().EXIF_HasEXIFData);
    EXPECT_GT(io.Params().EXIF_AssumedResolution[0], 0); // it still names none
    EXPECT_EQ(Folder.Read("b.png"), png);
    ASSERT_TRUE(WaitFor([&] { return Messages.Texts.size() == 1; }));
    EXPECT_TRUE(Messages.Texts[0].startsWith("Sorry, failed to inject EXIF tag"));
    EXPECT_TRUE(Messages.Texts[0].contains("damaged.jpg") && !Messages.Texts[0].contains("folder.jpg"));

    Selected = { Folder.Path("b.png") };
    Run({ "Work1" });
    EXPECT_EQ(Messages.Texts.size(), 1) << "a message would take the next keys";

    Selected = { Folder.Path("a.jpg") };
    for (const auto& [command, marks] :
        { std::pair("N4Good1", "4Work"), { "Uncolored1", "4" }, { "Unrated1", "-1" } }) {
        Run({ command });
        EXPECT_EQ(MarksOf(Selected[0]), marks);
    }
}

TEST_F(Marks, APhotoThatCannotBeReadHoldsUpNoOther)
{
    for (const char* name : { "a.jpg", "dying.jpg", "z.jpg" })
        Selected += Folder.WritePicture(name, { 8, 8 });
    FailedReads = 0;
    Run({ "N4Good1" });
    EXPECT_EQ(FailedReads, 1);
    EXPECT_EQ(MarksOf(Selected.first()) + MarksOf(Selected.last()), "44");
    ASSERT_TRUE(WaitFor([&] { return Messages.Texts.size() == 1; }));
    EXPECT_TRUE(Messages.Texts[0].endsWith("dying.jpg: " + qt_error_string(EIO)));
}

TEST_F(Marks, ATextOfItsOwnGoesOnlyWhenThePersonAgrees)
{
    for (const char* name : { "a.jpg", "b.jpg", "c.jpg" })
        Selected += Folder.WritePicture(name, { 8, 8 });
    const auto comments = [this] {
        std::string all;
        for (const QString& path : Selected)
            all += MarksOf(path).substr(2) + '|';
        return all;
    };
    ASSERT_EQ(WriteMetadata(Selected[0], { { "User Comment", "Her cake" } }), "");
    ASSERT_EQ(WriteMetadata(Selected[1], { { "User Comment", "The lake" } }), "");
    ASSERT_EQ(WriteMetadata(Selected[2], { { "User Comment", "Uncolored" } }), ""); // as Search writes it
    Run({ "Work1", "Uncolored1" });
    ASSERT_TRUE(WaitFor([&] { return Messages.Texts.size() == 1; }));
    EXPECT_EQ(Messages.Texts[0],
        "Should the color label replace the comments of these photos?\na.jpg: \"Her cake\"\nb.jpg: \"The lake\"");
    EXPECT_EQ(comments(), "Her cake|The lake||");

    Messages.Answer = "Replace";
    Run({ "Work1" });
    EXPECT_TRUE(WaitFor([&] { return comments() == "Work|Work|Work|"; }));
    Run({ "Later1" });
    EXPECT_EQ(comments(), "Later|Later|Later|");
    EXPECT_EQ(Messages.Texts.size(), 2);

    TZidarUdIO io;
    ASSERT_TRUE(io.LoadFromFile(Folder.WritePicture("d.jpg")));
    io.Params().SetXMP_Info(
        "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
        "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description rdf:about='' "
        "xmlns:exif='http://ns.adobe.com/exif/1.0/' exif:UserComment='Hotel'/></rdf:RDF></x:xmpmeta>");
    ASSERT_TRUE(io.SaveToFile(Folder.Path("d.jpg"), ioJPEG));
    Selected = { Folder.Path("d.jpg") };
    Run({ "Uncolored1" });
    EXPECT_TRUE(Folder.Read("d.jpg").contains("Hotel"));
}

TEST_F(Marks, CommandsInQuickSuccessionLoseNothing)
{
    for (int i = 0; i < 20; ++i)
        Selected += Folder.WritePicture(QString("%1.jpg").arg(i), { 8, 8 });
    const QStringList all = Selected;
    Commands.Run("N1Bad1");
    std::reverse(Selected.begin(), Selected.end());
    Run({ "Later1", "N5Excellent1" });
    for (const QString& path : all)
        EXPECT_EQ(MarksOf(path), "5Later");
}

TEST_F(Marks, TheNewestRatingWinsAlsoWhenAnotherProgramRenamesThePhotoInBetween)
{
    const TShownFolders shown({ Folder.Path() });
    for (const bool isRenamedBetween : { true, false }) {
        const QString path = Folder.WritePicture("a.jpg", { 8, 8 }), renamed = Folder.Path("b.jpg");
        auto busy = std::make_unique<TTicket>(QStringList(path));
        Selected = { path };
        Commands.Run("N1Bad1");
        if (isRenamedBetween) {
            ASSERT_TRUE(QFile::rename(path, renamed));
            Selected = { renamed };
        }
        Commands.Run("N5Excellent1");
        std::this_thread::sleep_for(std::chrono::milliseconds(50)); // in which the second may be too early
        if (!isRenamedBetween)
            ASSERT_TRUE(QFile::rename(path, renamed));
        busy.reset();
        Run({});
        EXPECT_EQ(MarksOf(renamed), "5") << isRenamedBetween;
        EXPECT_EQ(Messages.Texts, QStringList());
        QFile::remove(renamed);
    }
}

TEST_F(Marks, WhatWasChosenIsShownAtOnceUntilTheFileIsWrittenToAgain)
{
    const QString path = Folder.WritePicture("a.jpg");
    const auto shown = [&path](qint64 later, int read = 1) {
        const TMarks marks =
            ChosenMarks().Of(IEFileAt(path), IEStampOfFile(path).Time / 1'000'000 + later, { read, "old" });
        return std::to_string(marks.Rating) + marks.Label.toStdString();
    };
    Selected = { path };
    Commands.Run("N3Average1");
    Commands.Run("N4Good1");
    EXPECT_EQ(shown(0), "4old");
    Run({ "Work1" });
    EXPECT_EQ(shown(0, 4), "4Work");
    EXPECT_EQ(shown(1000), "1old");
    OnSync = [&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        EXPECT_EQ(WriteMetadata(path, { { "Artist", "another program" } }), "");
    };
    Run({ "N5Excellent1" });
    EXPECT_EQ(shown(0), "1old") << "a slow disk has finished later";
    ASSERT_TRUE(QFile::rename(path, Folder.Path("b.jpg")));
    Folder.WritePicture("a.jpg");
    EXPECT_EQ(shown(-1000), "1old") << "another file has the name";

    const QStatusBar notes(&Window);
    Window.show();
    Selected = { Folder.Write("damaged.jpg") };
    Commands.Run("N4Good1");
    EXPECT_EQ(notes.currentMessage(), "Rated 4: damaged.jpg");
    Run({});
    EXPECT_EQ(ChosenMarks().Of(IEFileAt(Selected[0]), 0, {}).Rating, Unrated);
    EXPECT_EQ(notes.currentMessage(), "");
}

TEST_F(Marks, XmpFollowsAlsoWhereExifHasTheRatingAlready)
{
    Selected = { Folder.WritePicture("a.jpg") };
    Run({ "N3Average1" });
    TZidarUdIO io;
    ASSERT_TRUE(io.LoadFromFile(Selected[0]));
    io.Params().SetXMP_Info("<x:xmpmeta xmlns:x=\"adobe:ns:meta/\"><rdf:RDF "
                            "xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\"><rdf:Description rdf:about=\"\" "
                            "xmlns:xmp=\"http://ns.adobe.com/xap/1.0/\" xmp:Rating=\"5\"/></rdf:RDF></x:xmpmeta>");
    ASSERT_TRUE(io.SaveToFile(Selected[0], ioJPEG));
    ASSERT_TRUE(Folder.Read("a.jpg").contains("xmp:Rating=\"5\""));
    Run({ "N3Average1" });
    EXPECT_TRUE(Folder.Read("a.jpg").contains("xmp:Rating=\"3\""));
    const TFileStamp written = IEStampOfFile(Selected[0]);
    Run({ "N3Average1" });
    EXPECT_EQ(IEStampOfFile(Selected[0]), written) << "there is nothing to write";
}

TEST_F(Marks, OnlyRatingsAndExactLabelsArePainted)
{
    const auto painted = [](int rating, const QString& comment) {
        QImage image(32, 16, QImage::Format_RGB32);
        image.fill(Qt::black);
        QPainter painter(&image);
        PaintMarks(painter, {}, rating, comment);
        return std::pair(image.pixelColor(2, 8) != Qt::black, image.pixelColor(24, 9) != Qt::black);
    };
    EXPECT_EQ(painted(3, QString(" Work\t") + QChar(0)), std::pair(true, true));
    EXPECT_EQ(painted(0, "work"), std::pair(false, false));
    EXPECT_EQ(painted(6, "Uncolored"), std::pair(false, false));
}

} // namespace
