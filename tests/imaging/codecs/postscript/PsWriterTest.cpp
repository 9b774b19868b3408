#include "tests/support/Codecs.h"

#include "imaging/codecs/postscript/PsFilters.h"
#include "imaging/codecs/postscript/PsWriter.h"

#include <gtest/gtest.h>

#include <random>

namespace {

QByteArray Document(const std::vector<TIEBitmap>& pages, TIOParams& params)
{
    QBuffer stream;
    stream.open(QIODevice::WriteOnly);
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIEPSDocument document(stream, params, progress);
    for (const TIEBitmap& page : pages)
        document.AddPage(page, params, progress);
    document.Finish(progress);
    EXPECT_FALSE(aborting);
    return stream.data();
}

QByteArray UndoRunLength(const QByteArray& data)
{
    QByteArray output;
    for (qsizetype i = 0; i < data.size();) {
        const int length = uint8_t(data[i++]);
        if (length == 128)
            return i == data.size() ? output : QByteArray("more behind the end");
        if (length < 128) {
            output += data.sliced(i, length + 1);
            i += length + 1;
        } else {
            output.append(257 - length, data[i++]);
        }
    }
    return "no end";
}

} // namespace

TEST(PsWriter, PagesAreCountedAndFitted)
{
    TIOParams params;
    params.PS_Title = "Title\r\nshowpage";
    params.PS_Compression = ioPS_RLE;
    const QByteArray file = Document({ Rainbow(1190, 500), Rainbow(100, 100), Rainbow(1, 3000) }, params);
    const QList<QByteArray> lines = file.split('\n');
    ASSERT_GT(lines.size(), 10);
    EXPECT_EQ(lines[0], "%!PS-Adobe-3.0\r");
    EXPECT_EQ(lines[2], "%%Title: Titleshowpage\r") << "a line break would start a program";
    EXPECT_EQ(lines[6], "%%Pages: 3     \r");
    EXPECT_EQ(lines[7], "%%BoundingBox: 0 0 594 841\r");
    EXPECT_EQ(lines[8], "%%EndComments\r");
    for (const char* line : { "%%Page: 1 1", "595 -250 scale", "%%Page: 2 2", "595 -595 scale", "1 -842 scale",
             "[ 1 0 0 3000 0 0 ]", "true 3" })
        EXPECT_TRUE(file.contains("\r\n" + QByteArray(line) + "\r\n")) << line;
    EXPECT_TRUE(file.endsWith("%%EndData\r\nshowpage\r\n%%Trailer\r\n%%EOF\r\n"));
}

TEST(PsWriter, EveryKindOfImageHasItsData)
{
    TIEBitmap bits = Rainbow(33, 5);
    bits.SetPixelFormat(ie1g);
    struct TCase
    {
        const TIEBitmap& Bitmap;
        TIOPSCompression Compression;
        const char* Expected;
    };
    const TIEBitmap colors = Rainbow(33, 5);
    for (const TCase& test : { TCase { bits, ioPS_RLE, "filter /RunLengthDecode filter\r\n%%BeginData" },
             { bits, ioPS_G4FAX, "<< /K -1 /BlackIs1 true /Columns 33 /Rows 5 " }, { bits, ioPS_G3FAX2D, "<< /K 1 " },
             { bits, ioPS_JPEG, "<< /K -1 " }, { colors, ioPS_JPEG, "/DCTDecode filter\r\nfalse 3\r\n" },
             { colors, ioPS_G4FAX, "/gstr 33 string def" } }) {
        TIOParams params;
        params.PS_Compression = test.Compression;
        const QByteArray file = WriteWith(WritePSStream, test.Bitmap, params);
        EXPECT_TRUE(file.contains(test.Expected)) << test.Expected;
        // What is announced is there, line breaks and ends of blocks left out.
        const qsizetype data = file.indexOf("image\r\n") + 7, announced = file.indexOf("%%BeginData:") + 12;
        const QByteArray encoded =
            file.sliced(data, file.indexOf("%%EndData") - data).replace("\r\n", "").replace("~>", "");
        EXPECT_EQ(encoded.size(), file.sliced(announced, 20).trimmed().split(' ')[0].toInt());
        EXPECT_GT(encoded.size(), 10);
    }
}

TEST(PsFilters, CodeAsInterpretersExpect)
{
    QByteArray output;
    EXPECT_EQ(IEASCII85Encode(QByteArray("Man \0\0\0\0ab", 10), output), 5 + 1 + 3);
    EXPECT_EQ(output, "9jqo^z@:B~>\r\n");
    std::mt19937 random(5);
    for (int size = 0; size < 700; ++size) {
        QByteArray data(size, 'a');
        for (char& byte : data)
            if (random() % 3 == 0)
                byte = char('a' + random() % 2);
        EXPECT_EQ(UndoRunLength(IERunLengthEncode(data)), data);
    }
    EXPECT_EQ(IERunLengthEncode(QByteArray(200, 'a')),
        QByteArray("\x81"
                   "a\xB9"
                   "a\x80"));
}
