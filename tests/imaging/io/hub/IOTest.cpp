#include "TestFormat.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/io/hub/IO.h"

#include <QBuffer>
#include <QDir>
#include <QFile>
#include <QScopeGuard>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <thread>

namespace {

class Hub : public testing::Test
{
protected:
    TTestFormat Format;
    QTemporaryDir Folder;
    TZidarUdIO IO;

    QString Path(const QString& name) const { return Folder.filePath(name); }
    QString Write(const QString& name, const QByteArray& content) const
    {
        QFile file(Path(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        return file.fileName();
    }
    static QByteArray ContentOf(const QString& path)
    {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
};

struct TRecordingView : TIEIOView
{
    TIEBitmap Bitmap;
    TIEBitmap* Current = &Bitmap;
    std::vector<int> Notices;
    int Changes = 0;

    TIEBitmap* IOBitmap() override { return Current; }
    void IOBitmapChanged() override { ++Changes; }
    void IONotify(TIEIOWorkType work) override { Notices.push_back(work); }
};

} // namespace

TEST_F(Hub, LoadsBySuffixAndByContent)
{
    EXPECT_TRUE(IO.LoadFromFile(Write("a.tst", TestImage(5, 3))));
    EXPECT_EQ(IO.IEBitmap()->Height(), 3);
    EXPECT_EQ(IO.IEBitmap()->GetPixels(4, 2).r, 3);
    EXPECT_EQ(IO.Params().FileType, TestFileType);
    EXPECT_EQ(IO.Params().Filename, Path("a.tst"));
    EXPECT_FALSE(IO.IEBitmap()->Modified);

    for (const char* name : { "wrong.gif", "none" }) {
        const QString path = Write(name, TestImage(5, 4));
        EXPECT_FALSE(IO.LoadFromFile(path, false)) << name;
        EXPECT_TRUE(IO.Aborting());
        EXPECT_FALSE(IO.Error().isEmpty());
        EXPECT_TRUE(IO.LoadFromFile(path)) << name << qPrintable(IO.Error());
        EXPECT_EQ(IO.IEBitmap()->Height(), 4);
        EXPECT_TRUE(IO.LoadFromFileAuto(path));
        EXPECT_FALSE(IO.Aborting());
    }
}

TEST_F(Hub, FailuresSayWhyAndKeepWhatIsThere)
{
    EXPECT_TRUE(IO.LoadFromFile(Write("whole.tst", TestImage(5, 8))));
    EXPECT_FALSE(IO.LoadFromFile(Path("missing.tst")));
    EXPECT_FALSE(IO.Error().isEmpty());
    EXPECT_FALSE(IO.LoadFromFile(QString()));
    EXPECT_FALSE(IO.LoadFromFile(Write("text.txt", "no image")));
    EXPECT_EQ(IO.IEBitmap()->GetPixels(0, 7).r, 8);

    // The part that is there, without remains of the picture before.
    EXPECT_FALSE(IO.LoadFromFile(Write("part.tst", TestImage(5, 8).chopped(4))));
    EXPECT_EQ(Format.Reads, 2) << "the content says the same as the name: no second attempt";
    EXPECT_EQ(IO.IEBitmap()->GetPixels(0, 3).r, 4);
    EXPECT_EQ(IO.IEBitmap()->GetPixels(0, 4).r, 0);
}

TEST_F(Hub, AFrameIsNamedBehindTheFile)
{
    const QString path = Write("a.tst", TestImage(1, 1));
    EXPECT_TRUE(IO.LoadFromFile(path + "::3"));
    EXPECT_EQ(IO.Params().ImageIndex, 3);
    EXPECT_EQ(IO.Params().Filename, path);
    EXPECT_TRUE(IO.ParamsFromFile(path + "::x"));
    EXPECT_EQ(IO.Params().ImageIndex, 0);
    IO.Params().SetImageIndex(2);
    EXPECT_TRUE(IO.LoadFromFile(Write("b.tst::5", TestImage(1, 1))));
    EXPECT_EQ(IO.Params().ImageIndex, 2) << "that is the whole name of a file";
}

TEST_F(Hub, ReadsParametersWithoutPixels)
{
    EXPECT_TRUE(IO.ParamsFromFile(Write("a.tst", TestImage(5000, 4000).first(30))));
    EXPECT_EQ(IO.Params().Width, 5000);
    EXPECT_TRUE(IO.IEBitmap()->IsEmpty());
    EXPECT_FALSE(IO.ParamsFromFile(Write("b.tst", "no image")));
    EXPECT_EQ(IO.Params().FileType, 0);
    EXPECT_FALSE(IO.ParamsFromBuffer({}));
    EXPECT_TRUE(IO.ParamsFromBuffer(TestImage(2, 3)));
    EXPECT_EQ(IO.Params().Height, 3);
    EXPECT_FALSE(IO.LoadFromBuffer({}, TestFileType));
    EXPECT_TRUE(IO.LoadFromBuffer(TestImage(2, 3)));
}

TEST_F(Hub, AFailedSaveLeavesTheOldFile)
{
    TIEBitmap bitmap(2, 2, ie8g);
    bitmap.Fill(IEMakeColor(7, 7, 7));
    TZidarUdIO io(bitmap);
    EXPECT_TRUE(io.SaveToFile(Path("a.tst")));
    const QByteArray old = ContentOf(Path("a.tst"));
    EXPECT_TRUE(old.endsWith("\n\x07\x07"));
    EXPECT_EQ(bitmap.PixelFormat(), ie8g) << "saving converts what is written, not the picture";
    EXPECT_EQ(io.Params().FileType, TestFileType);

    bitmap.Fill(IEMakeColor(99, 99, 99));
    EXPECT_FALSE(io.SaveToFile(Path("a.tst")));
    EXPECT_FALSE(io.Error().isEmpty());
    EXPECT_EQ(ContentOf(Path("a.tst")), old);
    EXPECT_FALSE(io.SaveToFile(Path("new.tst")));
    EXPECT_FALSE(io.SaveToFile(Path("no/such/folder.tst")));
    for (const char* name : { "a.zip", "a.avi" }) // never another format under such a name
        EXPECT_FALSE(io.SaveToFile(Path(name))) << name;
    EXPECT_EQ(
        QDir(Folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot), QStringList("a.tst"));

    io.AutoConvertFormat = false;
    bitmap.Fill(0);
    EXPECT_FALSE(io.SaveToFile(Path("a.tst")));
    EXPECT_THROW((void)IO.SaveToFile(Path("empty.tst")), EIEException);
}

TEST_F(Hub, StopsFromAnotherThread)
{
    const QString path = Write("wrong.gif", TestImage(1, 100));
    std::atomic<bool> started = false, stopped = false;
    Format.OnRow = [&](int) {
        started = true;
        while (!stopped)
            std::this_thread::yield();
    };
    std::thread stopper([&] {
        while (!started)
            std::this_thread::yield();
        IO.Abort();
        stopped = true;
    });
    EXPECT_FALSE(IO.LoadFromFile(path));
    stopper.join();
    EXPECT_TRUE(IO.Aborting());
    EXPECT_EQ(Format.Reads, 1);
    EXPECT_EQ(IO.IEBitmap()->GetPixels(0, 1).r, 0);
    Format.OnRow = {};
    EXPECT_TRUE(IO.LoadFromFile(path)) << "the next load begins afresh";
}

TEST_F(Hub, LeavesAloneWhatOthersWriteIntoTheFileDuringTheSave)
{
    struct : TRecordingView
    {
        std::function<void()> OnSave;
        void IONotify(TIEIOWorkType work) override
        {
            if (work == ieftBeforeSave && OnSave)
                OnSave();
        }
    } view;
    TZidarUdIO io(view);
    const QString path = Write("a.tst", TestImage(1, 4));
    ASSERT_TRUE(io.LoadFromFile(path));
    view.OnSave = [&] { Write("a.tst", "with a star"); };
    EXPECT_FALSE(io.SaveToFile(path));
    EXPECT_EQ(ContentOf(path), "with a star");
    view.OnSave = {};
    EXPECT_TRUE(io.SaveToFile(path)) << "who saves again has been told";
    EXPECT_EQ(ContentOf(path), TestImage(1, 4));

    io.Replaced = io.Written.Stamp;
    EXPECT_TRUE(io.SaveToFile(path));
    EXPECT_FALSE(io.SaveToFile(path)) << "it is another version now";
}

TEST_F(Hub, TellsTheView)
{
    TRecordingView view;
    TZidarUdIO io(view);
    std::vector<int> percents;
    io.OnProgress = [&](int percent) { percents.push_back(percent); };
    EXPECT_TRUE(io.LoadFromFile(Write("a.tst", TestImage(1, 4))));
    EXPECT_EQ(view.Notices, (std::vector<int> { ieftBeforeLoad, ieftAfterLoad }));
    EXPECT_EQ(view.Changes, 1);
    EXPECT_EQ(view.Bitmap.Height(), 4);
    EXPECT_EQ(percents, (std::vector<int> { 25, 50, 75, 100, 100 }));

    view.Notices.clear();
    EXPECT_FALSE(io.LoadFromFile(Path("missing.tst")));
    EXPECT_EQ(view.Notices, (std::vector<int> { ieftAborted }));
    view.Current = nullptr;
    EXPECT_THROW(io.LoadFromFile(Path("a.tst")), EIEException);

    io.SetAttachedZidarUd(nullptr);
    EXPECT_TRUE(io.LoadFromFile(Path("a.tst")));
}

TEST_F(Hub, MakesPixelsSquare)
{
    const struct
    {
        int DpiX, DpiY, Width, Height, Dpi;
    } cases[] = {
        { 100, 50, 30, 40, 100 }, { 50, 100, 30, 10, 50 }, { 60, 60, 30, 20, 60 },
        { 204, 196, 30, 20, 204 }, // nobody sees it
        { 10, 65535, 30, 20, 10 }, // a mistake of the file
    };
    IO.AutoAdjustDPI = true;
    for (const auto& [dpiX, dpiY, width, height, dpi] : cases)
        for (const bool filtered : { true, false }) {
            IO.FilteredAdjustDPI = filtered;
            EXPECT_TRUE(IO.LoadFromBuffer(TestImage(30, 20, dpiX, dpiY)));
            EXPECT_EQ(IO.IEBitmap()->Width(), width);
            EXPECT_EQ(IO.IEBitmap()->Height(), height);
            EXPECT_EQ(IO.Params().Height, height);
            EXPECT_EQ(IO.Params().DpiX, dpi);
        }

    EXPECT_TRUE(IO.LoadFromBuffer(TestImage(30, 20, 60, 60)));
    IO.Params().DpiX = 120;
    IO.Params().Width = 2'000'000'000; // what a damaged record states isn't the picture's size
    IO.AdjustDPI();
    EXPECT_EQ(IO.IEBitmap()->Width(), 30);
    EXPECT_EQ(IO.IEBitmap()->Height(), 40);
}

// PCX is one of the formats whose images can follow each other in a stream.
TEST_F(Hub, HeadersSeparateImagesInAStream)
{
    const TIEFileFormatInfo pcx = *IEFileFormatInfoOf(ioPCX);
    const auto restore = qScopeGuard([&] {
        IEFileFormats().SetCodec(ioPCX, pcx.ReadFunction, pcx.WriteFunction, pcx.TryFunction, pcx.CountFunction);
    });
    IEFileFormats().SetCodec(ioPCX, std::bind_front(&TTestFormat::Read, &Format), TTestFormat::Write);
    QBuffer stream;
    stream.open(QIODevice::ReadWrite);
    IO.StreamHeaders = true;
    for (const int height : { 2, 3 }) {
        ASSERT_TRUE(IO.LoadFromBuffer(TestImage(1, height), TestFileType));
        ASSERT_TRUE(IO.SaveToStream(stream, ioPCX));
    }
    stream.seek(0);
    for (const int height : { 2, 3 }) {
        EXPECT_TRUE(IO.LoadFromStream(stream));
        EXPECT_EQ(IO.IEBitmap()->Height(), height);
    }
    EXPECT_TRUE(stream.atEnd());

    QByteArray tooLong = stream.data().first(30);
    tooLong[11] = char(0x7F);
    EXPECT_FALSE(IO.LoadFromBuffer(tooLong, ioPCX));
    EXPECT_FALSE(IO.LoadFromBuffer(TestImage(1, 1), ioPCX)) << "the header is missing";
}
