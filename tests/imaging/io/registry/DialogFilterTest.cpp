#include "imaging/io/registry/DialogFilter.h"

#include "imaging/io/registry/FileFormats.h"

#include <gtest/gtest.h>

namespace {

class DialogFilter : public testing::Test
{
protected:
    // Formats that are there whatever codecs the library has.
    void SetUp() override
    {
        TIEFileFormatInfo format { .FileType = 5001, .FullName = "Test Image", .Extensions = "ONE;TWO" };
        format.ReadFunction = [](QIODevice&, TIEBitmap&, TIOParams&, TProgressRec&, bool) {};
        format.WriteFunction = [](QIODevice&, const TIEBitmap&, TIOParams&, TProgressRec&) {};
        IERegisterFileFormat(format);
    }
    void TearDown() override { IEUnregisterFileFormat(5001); }
};

} // namespace

TEST_F(DialogFilter, OpenDialogOffersAllFormatsAtOnce)
{
    const QString filter = IEBuildDialogFilter(false, iesfImagesAndVideos);
    EXPECT_TRUE(filter.startsWith("All Image Files (*.")) << qPrintable(filter);
    EXPECT_TRUE(filter.contains("*.one;*.two;"));
    EXPECT_TRUE(filter.contains("|All Files (*.*)|*.*|"));
    EXPECT_EQ(filter.count("|Test Image (*.one;*.two)|*.one;*.two|"), 1);
    EXPECT_TRUE(filter.endsWith("|Windows Media Video (*.wmv)|*.wmv"));
    EXPECT_EQ(filter.count('|') % 2, 1);

    const QString mpeg = "*.mpeg;*.mpg;*.mpe;*.mp4;*.mkv;*.mov;*.m4v;*.mts;*.m2ts;*.3gp;*.webm";
    EXPECT_EQ(IEBuildDialogFilter(false, iesfVideosOnly),
        QStringLiteral("All Video Files (*.avi;%1;*.wmv)|*.avi;%1;*.wmv|All Files (*.*)|*.*|AVI Video (*.avi)|*.avi|"
                       "MPEG Video (%1)|%1|Windows Media Video (*.wmv)|*.wmv")
            .arg(mpeg));
    EXPECT_EQ(IEBuildDialogFilter(true, iesfVideosOnly), "AVI Video (*.avi)|*.avi");
}

TEST_F(DialogFilter, DefaultTypeAndExtendedFilters)
{
    const QString extended = "Texts (*.txt)|*.txt|Logs|*.log";
    EXPECT_EQ(
        IEBuildDialogFilter(true, iesfImagesOnly, 5001, extended), "Test Image (*.one;*.two)|*.one;*.two|" + extended);
    const QString open = IEBuildDialogFilter(false, iesfImagesOnly, 5001, extended);
    EXPECT_TRUE(open.startsWith("Test Image (*.one;*.two)|*.one;*.two|" + extended + "|All Image Files ("));
    EXPECT_TRUE(open.contains(";*.txt;*.log|All Files"));

    EXPECT_EQ(IENameFilters("Test (*.one;*.two...)|*.one;*.two|All Files (*.*)|*.*"),
        QStringList({ "Test (*.one *.two)", "All Files (*)" }));
}

TEST_F(DialogFilter, PatternsOfAllFormats)
{
    const QString reading = IEAllFormatsPatterns(true, false, true);
    EXPECT_TRUE(reading.contains("*.one;*.two;")) << qPrintable(reading);
    EXPECT_TRUE(reading.endsWith("*.WMV"));
    EXPECT_TRUE(IEAllFormatsPatterns(false, true, true).endsWith("*.one;*.two;*.AVI"));
    EXPECT_EQ(IEFormatPatterns(ioBMP), "*.bmp;*.dib;*.rle");
    EXPECT_EQ(IEFormatPatterns(ioBMPRAW), "");
}
