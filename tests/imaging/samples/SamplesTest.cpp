// Runs the readers over a folder of image files that others made; SAMPLE_IMAGES names it. Its expected.tsv says what
// is in the files of good/; those in odd/ are damaged or out of the ordinary.
#include "tests/tools/imageprobe/ImageProbe.h"

#include "imaging/io/registry/FileFormats.h"

#include <QDir>
#include <QDirIterator>
#include <QFile>

#include <gtest/gtest.h>

#include <thread>

namespace {

// Mean colours may differ by rounding, and by the freedom that decoders have.
constexpr int Tolerance = 4;
constexpr int SecondsForOddFile = 20; // with sanitizers

// Files where the decoder that wrote the list is wrong, or may rightly see something else.
const char* const OtherOpinions[] = {
    "good/bmp/b/badrle.bmp", // codes that lead outside the picture
    "good/bmp/g/pal4rle.bmp", // should look like pal4.bmp
    "good/bmp/q/pal4rletrns.bmp",
    "good/bmp/q/pal8rletrns.bmp", // should look like pal8rletrns.png
    "good/bmp/q/rgb32fakealpha.bmp", // nothing tells its unused bytes from transparency
    "good/rgb32bf-abgr.bmp", // invisible if its zeros were transparency
    "good/pillow.ico", // one image in several sizes: a frame each
    "good/python.ico",
    "good/first_frame_transparency.gif", // one frame, smaller than the screen around it
    "good/g4_orientation_2.tif", // turned upright there, here only when asked to
    "good/g4_orientation_3.tif", "good/g4_orientation_4.tif",
    "good/g4-multi.tiff", // the list says 100 for a full ff
    "good/total-pages-zero.tif", "good/drawing_emf_ref.png", "good/itxt_chunks.png",
    "good/bc5s.dds", // signed values: should look like bc5_unorm.dds
    "good/bc5_snorm.dds",
    "good/psd/colormodes_4x4_1bit_bitmap.psd", // black and white exchanged
    "good/psd/layers_pixel-layer.psd", // colours that are stored mixed with white are mixed twice
    "good/psd/transparency_fill-opacity.psd",
    "good/psd/masks_2.psd", // no merged picture, only layers
    "good/psd/note.psd",
    "color-pl.dcm", // colours stretched to the whole range, as only gray levels are to be
    "stroke-line-as-curve-2.svg", // the list has a line of width 20 drawn 14 wide
    "pike-jp2.pdf", // a tiny picture, reduced with another filter
};

struct TSample
{
    QString Path; // from the folder on
    int Width = 0, Height = 0, Frames = 0;
    QString Grid;

    TImageProbe Found;
    TImageProbe Headers; // read without pixels
    qint64 Milliseconds = 0;
};

QDir SampleFolder()
{
    return QDir(qEnvironmentVariable("SAMPLE_IMAGES"));
}

// Of the processor, on this thread: others use it too, and then all takes longer.
qint64 MillisecondsOfWork()
{
    timespec time = {};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return qint64(time.tv_sec) * 1000 + time.tv_nsec / 1'000'000;
}

// All of them at once, each thread with its own hubs.
void ProbeAll(std::vector<TSample>& samples)
{
    std::atomic<size_t> next = 0;
    const auto work = [&] {
        for (size_t i; (i = next++) < samples.size();) {
            const qint64 before = MillisecondsOfWork();
            const QString path = SampleFolder().filePath(samples[i].Path);
            samples[i].Found = ProbeImage(path);
            samples[i].Headers = ProbeImage(path, true);
            samples[i].Milliseconds = MillisecondsOfWork() - before;
        }
    };
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back(work);
}

int LargestDifference(const QString& first, const QString& second)
{
    const QByteArray a = QByteArray::fromHex(first.toLatin1()), b = QByteArray::fromHex(second.toLatin1());
    if (a.size() != b.size())
        return 255;
    int largest = 0;
    for (qsizetype i = 0; i < a.size(); ++i)
        largest = std::max(largest, std::abs(uint8_t(a[i]) - uint8_t(b[i])));
    return largest;
}

class Samples : public testing::Test
{
protected:
    void SetUp() override
    {
        if (qEnvironmentVariableIsEmpty("SAMPLE_IMAGES"))
            GTEST_SKIP() << "SAMPLE_IMAGES names no folder";
    }
};

// `folder` is empty, or ends with "/".
void ExpectFilesAsListed(const QString& folder)
{
    QFile list(SampleFolder().filePath(folder + "expected.tsv"));
    ASSERT_TRUE(list.open(QIODevice::ReadOnly));
    list.readLine();
    std::vector<TSample> samples;
    while (!list.atEnd()) {
        const QStringList fields = QString::fromUtf8(list.readLine().trimmed()).split(u'\t');
        ASSERT_EQ(fields.size(), 6);
        const bool disputed = std::ranges::find(OtherOpinions, fields[0]) != std::end(OtherOpinions);
        if (IsKnownImageFormat(fields[0]) && !disputed)
            samples.push_back(
                { folder + fields[0], fields[1].toInt(), fields[2].toInt(), fields[3].toInt(), fields[5], {}, {}, 0 });
    }
    ASSERT_FALSE(samples.empty());
    ProbeAll(samples);
    for (const TSample& sample : samples) {
        const TImageProbe& found = sample.Found;
        SCOPED_TRACE(found.Line().toStdString());
        EXPECT_TRUE(found.Ok);
        EXPECT_EQ(found.Width, sample.Width);
        EXPECT_EQ(found.Height, sample.Height);
        EXPECT_TRUE(sample.Headers.Ok);
        EXPECT_EQ(sample.Headers.Width, sample.Width);
        EXPECT_EQ(sample.Headers.Height, sample.Height);
        const TIEFileFormatInfo* format = IEFileFormatInfoOf(found.FileType);
        if (format && format->CountFunction) {
            EXPECT_EQ(found.Frames, sample.Frames);
        }
        if (found.Ok && sample.Grid != "-") {
            EXPECT_LE(LargestDifference(found.Grid, sample.Grid), Tolerance)
                << "expected " << sample.Grid.toStdString();
        }
    }
}

} // namespace

TEST_F(Samples, GoodFilesLookAsTheyShould)
{
    ExpectFilesAsListed({});
}

TEST_F(Samples, DicomFilesLookAsTheyShould)
{
    ExpectFilesAsListed("dicom/");
}

TEST_F(Samples, SvgFilesLookAsTheyShould)
{
    ExpectFilesAsListed("svg/");
}

TEST_F(Samples, PdfFilesLookAsTheyShould)
{
    ExpectFilesAsListed("pdf/");
}

TEST_F(Samples, MetafilesLookAsTheyShould)
{
    ExpectFilesAsListed("metafile/");
}

TEST_F(Samples, OddFilesEndQuicklyAndCleanly)
{
    std::vector<TSample> samples;
    const QDir folder = SampleFolder();
    QDirIterator files(folder.filePath("odd"), QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext())
        samples.push_back({ folder.relativeFilePath(files.next()), 0, 0, 0, {}, {}, {}, 0 });
    EXPECT_FALSE(samples.empty());
    ProbeAll(samples);
    for (const TSample& sample : samples)
        EXPECT_LT(sample.Milliseconds, SecondsForOddFile * 1000) << sample.Found.Line().toStdString();
}
