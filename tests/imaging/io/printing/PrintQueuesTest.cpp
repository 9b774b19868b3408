// With a print server of their own.
#include "imaging/bitmap/Exception.h"
#include "imaging/io/printing/PrintJob.h"
#include "platform/Module.h"
#include "tests/support/Pdf.h"

#include <QTemporaryDir>
#include <QThread>

#include <csignal>
#include <filesystem>

namespace {

constexpr const char* Photo = R"PPD(*PPD-Adobe: "4.3"
*FormatVersion: "4.3"
*FileVersion: "1.0"
*LanguageVersion: English
*LanguageEncoding: ISOLatin1
*PCFileName: "PHOTO.PPD"
*Manufacturer: "Test"
*Product: "(Photo)"
*PSVersion: "(3010) 0"
*ModelName: "Photo"
*ShortNickName: "Photo"
*NickName: "Photo"
*cupsFilter: "application/pdf 0 -"
*OpenUI *PageSize/Media Size: PickOne
*DefaultPageSize: A6
*PageSize A4/A4: ""
*PageSize A6/A6: ""
*PageSize A6.Borderless/A6: ""
*CloseUI: *PageSize
*OpenUI *PageRegion/Media Size: PickOne
*DefaultPageRegion: A6
*PageRegion A4/A4: ""
*PageRegion A6/A6: ""
*PageRegion A6.Borderless/A6: ""
*CloseUI: *PageRegion
*DefaultImageableArea: A6
*ImageableArea A4/A4: "12 12 583 830"
*ImageableArea A6/A6: "12 12 285.64 407.53"
*ImageableArea A6.Borderless/A6: "0 0 297.64 419.53"
*DefaultPaperDimension: A6
*PaperDimension A4/A4: "595 842"
*PaperDimension A6/A6: "297.64 419.53"
*PaperDimension A6.Borderless/A6: "297.64 419.53"
*OpenUI *InputSlot/Tray: PickOne
*DefaultInputSlot: Upper
*InputSlot Upper/Upper: ""
*InputSlot Lower/Lower: ""
*CloseUI: *InputSlot
*OpenUI *Duplex/Sides: PickOne
*DefaultDuplex: DuplexNoTumble
*Duplex None/One: ""
*Duplex DuplexNoTumble/Long Edge: ""
*Duplex DuplexTumble/Short Edge: ""
*CloseUI: *Duplex
)PPD";

bool HappensSoon(const std::function<bool()>& event)
{
    for (int i = 0; i < 500 && !event(); ++i)
        QThread::msleep(20);
    return event();
}

class PrintQueues : public testing::Test
{
protected:
    void SetUp() override
    {
        const QString server = QStandardPaths::findExecutable("cupsd", { "/usr/sbin" });
        const QString admin = QStandardPaths::findExecutable("lpadmin", { "/usr/sbin" });
        if (server.isEmpty() || admin.isEmpty())
            GTEST_SKIP() << "needs cupsd and lpadmin";
        const QString folder = Folder.path();
        for (const char* const part : { "spool", "spool/tmp", "cache", "state", ".cups" })
            QDir(folder).mkdir(part);
        Write("files.conf",
            QString("SystemGroup root\nServerRoot %1\nRequestRoot %1/spool\nTempDir %1/spool/tmp\nCacheDir %1/cache\n"
                    "StateDir %1/state\nErrorLog %1/log\nAccessLog %1/access\nPageLog %1/pages\nFileDevice Yes\n")
                .arg(folder));
        Write("server.conf",
            QString("Listen %1/socket\nLogLevel debug\nPreserveJobFiles Yes\nDefaultPaperSize None\nBrowsing "
                    "Off\n<Policy default>\n"
                    "<Limit All>\nOrder allow,deny\nAllow all\n</Limit>\n</Policy>\n")
                .arg(folder));
        Write("photo.ppd", Photo);
        Write(".cups/lpoptions", "Dest Photo PageSize=A4 InputSlot=Upper\n");
        qputenv("HOME", QFile::encodeName(folder));
        Server.setProcessChannelMode(QProcess::ForwardedChannels);
        Server.start(server, { "-f", "-c", folder + "/server.conf", "-s", folder + "/files.conf" });
        ASSERT_TRUE(HappensSoon([&] { return QFile::exists(folder + "/socket"); }));
        qputenv("CUPS_SERVER", QFile::encodeName(folder + "/socket"));
        QProcess::execute(admin, { "-p", "Photo", "-E", "-v", "file:/dev/null", "-P", folder + "/photo.ppd" });
    }
    void TearDown() override
    {
        Server.terminate();
        Server.waitForFinished();
        IEPrinter() = {};
    }
    static bool HasNamedDocument() // of those that were made without a name
    {
        return std::ranges::any_of(std::filesystem::directory_iterator("/proc/self/fd"), [](const auto& file) {
            std::error_code closed; // meanwhile
            return std::filesystem::read_symlink(file, closed).string().ends_with(" (deleted)")
                && std::filesystem::hard_link_count(file, closed) == 1;
        });
    }
    void Write(const char* name, const QString& text)
    {
        QFile file(Folder.filePath(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(text.toUtf8());
    }
    QString Log()
    {
        QFile file(Folder.filePath("log"));
        return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
    }

    QTemporaryDir Folder;
    QProcess Server;
};

} // namespace

TEST_F(PrintQueues, GetWhatWasChosenAndSayWhyTheyRefuse)
{
    TIEPrintQueues& queues = *LoadModule<TIEPrintQueues>().Instance;
    ASSERT_EQ(queues.Names(), QStringList("Photo"));
    const TIEPrinterAbilities abilities = queues.AbilitiesOf("Photo");
    QStringList papers;
    for (const TIEPaper& paper : abilities.Papers)
        papers += paper.Name;
    ASSERT_EQ(papers.join('|').toStdString(), "A4|A6|A6, borderless");
    ASSERT_EQ(abilities.Settings.size(), 2u);

    IEPrinter() = { .Queue = "Photo", .Title = "Holiday" };
    IEPrinter().SetPaper(abilities.Papers[2], QPageLayout::Landscape);
    IEPrinter().Settings["media-source"] = abilities.Settings[0].Values.last();
    { // without an end nothing is printed
        const TIEPrintJob stopped;
    }
    {
        TIEPrintJob job;
        EXPECT_EQ(job.Canvas().Size, QSize(3500, 2475));
        EXPECT_TRUE(job.Finish());
    }
    EXPECT_EQ(CheckedPageCount(Folder.filePath("spool/d00001-001")), 1);
    ASSERT_TRUE(HappensSoon([&] { return Log().contains("Job completed"); }));
    EXPECT_TRUE(Log().contains("PageSize=A6.Borderless")) << qPrintable(Log());
    EXPECT_TRUE(Log().contains("InputSlot=Lower"));
    EXPECT_TRUE(Log().contains("Duplex=DuplexTumble")); // as in a book, and the page lies
    EXPECT_FALSE(Log().contains("[Job 2]"));

    kill(pid_t(Server.processId()), SIGSTOP);
    EXPECT_FALSE(TIEPrintJob().Finish([] { return true; }));
    EXPECT_FALSE(HasNamedDocument()) << "which stays when the program ends now";
    kill(pid_t(Server.processId()), SIGCONT);

    QProcess::execute("/usr/sbin/cupsreject", { "Photo" });
    try {
        TIEPrintJob().Finish();
        FAIL();
    } catch (const EIEException& error) {
        const QString told = error.what(); // the reason in the language of the system
        EXPECT_TRUE(told.startsWith("Photo doesn't take the document. ") && told.lastIndexOf("Photo") > 0)
            << error.what();
    }
}
