#include "tests/imaging/codecs/psd/PsdFile.h"
#include "tests/support/Codecs.h"

#include "imaging/codecs/packbits/PackBits.h"
#include "imaging/codecs/psd/PsdCodec.h"
#include "imaging/codecs/psd/PsdSavedChannels.h"

#include <gtest/gtest.h>

namespace {

QByteArray Raw(const QByteArray& rows)
{
    return BigEndian(0, 2) + rows;
}

struct TRead
{
    TIEBitmap Bitmap;
    TIOParams Params;
    bool Ok = false;

    explicit TRead(const QByteArray& file, bool native = false)
    {
        Params.NativePixelFormat = native;
        Ok = ReadWith(ReadPSDStream, file, Bitmap, Params);
    }
};

bool ReadLayers(QByteArray file, TIOParams& params, TIELayerList& layers, TIEBitmap& bitmap)
{
    QBuffer stream(&file);
    stream.open(QIODevice::ReadOnly);
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    ReadPSDLayers(stream, bitmap, params, progress, layers);
    return !aborting;
}

// One colour, half transparent on its right side.
TTestLayer Layer(const QByteArray& name, int left, const QByteArray& color)
{
    TTestLayer layer;
    layer.Name = name;
    layer.Left = left;
    layer.Right = left + 2;
    layer.Bottom = 1;
    layer.Channels = { { -1, Raw("\xFF\x80") } };
    for (int i = 0; i < 3; ++i)
        layer.Channels.push_back({ i, Raw(QByteArray(2, color[i])) });
    return layer;
}

TTestPSD ThreeLayers()
{
    TTestPSD file;
    file.Columns = 4;
    file.Merged = Raw(QByteArray(12, 'm'));
    file.Layers = { Layer("first", 0, "abc"), Layer("second", 1, "def"), Layer("third", 2, "ghi") };
    return file;
}

} // namespace

TEST(PsdReader, MergedImageOfEveryKind)
{
    const QByteArray ramp = "\x10\x20\x30\x40\x50\x60\x70\x80";
    struct TCase
    {
        int Mode, Depth, Channels;
        QByteArray Rows;
        TIEPixelFormat Native;
        QByteArray Pixels; // as they lie in the bitmap
        QByteArray Alpha;
    };
    const TCase cases[] = {
        { 0, 1, 1, "\x40", ie1g, "\xBF", {} },
        { 1, 8, 1, ramp.left(2), ie8g, "\x10\x20", {} },
        { 1, 8, 2, ramp.left(4), ie8g, "\x10\x20", "\x30\x40" },
        { 7, 8, 3, ramp.left(6), ie8g, "\x10\x20", {} },
        { 3, 8, 3, ramp.left(6), ie24RGB, "\x50\x30\x10\x60\x40\x20", {} },
        { 3, 8, 4, ramp.left(8), ie24RGB, "\x50\x30\x10\x60\x40\x20", "\x70\x80" },
        { 4, 8, 4, ramp.left(8), ieCMYK, "\x10\x30\x50\x70\x20\x40\x60\x80", {} },
        { 9, 8, 3, ramp.left(6), ieCIELab, "\x10\xB0\xD0\x20\xC0\xE0", {} },
        { 1, 16, 1, ramp.left(4), ie16g, "\x20\x10\x40\x30", {} },
        { 3, 16, 3, ramp.left(8) + ramp.left(4), ie48RGB, "\x20\x10\x60\x50\x20\x10\x40\x30\x80\x70\x40\x30", {} },
        { 4, 16, 4, ramp + ramp, ieCMYK, "\x10\x50\x10\x50\x30\x70\x30\x70", {} },
    };
    for (const TCase& kind : cases) {
        SCOPED_TRACE(testing::Message() << "mode " << kind.Mode << " depth " << kind.Depth);
        TTestPSD file;
        file.Mode = kind.Mode;
        file.Depth = kind.Depth;
        file.Channels = kind.Channels;
        file.Merged = Raw(kind.Rows);
        const TRead native(file.Bytes(), true);
        ASSERT_TRUE(native.Ok);
        ASSERT_EQ(native.Bitmap.PixelFormat(), kind.Native);
        EXPECT_EQ(QByteArrayView(native.Bitmap.Scanline<char>(0), kind.Pixels.size()), kind.Pixels);
        const TIEBitmap* alpha = native.Bitmap.AlphaChannelOpt();
        EXPECT_EQ(alpha ? QByteArray(alpha->Scanline<char>(0), 2) : QByteArray(), kind.Alpha);
        EXPECT_EQ(TRead(file.Bytes()).Bitmap.PixelFormat(), kind.Mode == 0 ? ie1g : ie24RGB);
    }
}

TEST(PsdReader, LayersThatWouldLookOtherwiseComeAsTheMergedImage)
{
    const auto mask = [](int flags) {
        return BigEndian(0, 8) + BigEndian(1, 4) + BigEndian(4, 4) + '\0' + char(flags) + BigEndian(0, 2);
    };
    const QByteArray allShades("\0\0\xFF\xFF", 4), darkOnes("\0\0\x40\x80", 4);
    const struct
    {
        const char* Name;
        bool ComesAsLayers;
        QByteArray BlendKey = "norm", Mask = {}, Ranges = {}; // of one layer
        int GroupOpacity = 255; // of that around them all
        QByteArray GroupMask = {};
    } cases[] = {
        { "multiplied", true, "mul " },
        { "in an unknown way", false, "lddg" },
        { "in colours that others mix otherwise", false, "colr" },
        { "masked", true, "norm", mask(0) },
        { "masked in part", false, "norm", mask(16) },
        { "all shades", true, "norm", {}, allShades + allShades },
        { "dark shades", false, "norm", {}, allShades + darkOnes },
        { "pale group", false, "norm", {}, {}, 128 },
        { "masked group", false, "norm", {}, {}, 255, mask(0) },
        { "group whose mask is off", true, "norm", {}, {}, 255, mask(2) },
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.Name);
        TTestPSD file = ThreeLayers();
        file.Layers[1].BlendKey = each.BlendKey;
        file.Layers[1].Mask = each.Mask;
        file.Layers[1].Ranges = each.Ranges;
        TTestLayer end, group;
        end.Section = 3;
        group.Section = 1;
        group.BlendKey = "pass";
        group.Opacity = each.GroupOpacity;
        group.Mask = each.GroupMask;
        file.Layers.insert(file.Layers.begin(), end);
        file.Layers.push_back(group);
        TIOParams params;
        TIELayerList layers;
        TIEBitmap bitmap;
        ASSERT_TRUE(ReadLayers(file.Bytes(), params, layers, bitmap));
        EXPECT_EQ(params.PSD_LayersAreUnread, !each.ComesAsLayers);
        EXPECT_EQ(layers.size(), each.ComesAsLayers ? 3u : 0u);
        EXPECT_EQ(bitmap.Width(), each.ComesAsLayers ? 0 : 4);
    }
}

TEST(PsdReader, PackedRows)
{
    TTestPSD file;
    file.Columns = 300;
    file.Rows = 40;
    QByteArray counts, rows;
    for (int i = 0; i < 120; ++i) {
        QByteArray row(300, char(i));
        for (int x = 0; x < i * 2; ++x)
            row[x] = char(x * x);
        const qsizetype before = rows.size();
        IEPackBits({ reinterpret_cast<const uint8_t*>(row.constData()), 300 }, rows);
        counts += BigEndian(uint64_t(rows.size() - before), 4);
    }
    for (const bool isLarge : { false, true }) {
        QByteArray table;
        for (int i = 0; i < 120; ++i)
            table += counts.mid(isLarge ? i * 4 : i * 4 + 2, isLarge ? 4 : 2);
        file.IsLarge = isLarge;
        file.Merged = BigEndian(1, 2) + table + rows;
        const TRead read(file.Bytes());
        ASSERT_TRUE(read.Ok);
        for (int y = 0; y < 40; ++y)
            for (int x = 0; x < 300; ++x) {
                const auto expected = [&](int row) { return uint8_t(x < row * 2 ? x * x : row); };
                ASSERT_EQ(read.Bitmap.GetPixels(x, y), (TRGB { expected(y + 80), expected(y + 40), expected(y) }));
            }

        const TRead cut(file.Bytes().chopped(rows.size() / 6));
        EXPECT_FALSE(cut.Ok);
        EXPECT_EQ(cut.Bitmap.GetPixels(299, 0).r, 0); // what there is
        EXPECT_EQ(cut.Bitmap.GetPixels(299, 39).g, 79);
    }
}

TEST(PsdReader, ResourcesWithAndWithoutNames)
{
    TTestPSD file;
    file.Merged = Raw("123456");
    file.Resources = "MeSa" + BigEndian(1060, 2) + BigEndian(0, 2) + BigEndian(4, 4) + "mine"; // by another program
    file.AddResource(4000, "abc", "x");
    file.AddResource(4001, {}, "xy");
    file.AddResource(
        1005, BigEndian(300 << 16, 4) + BigEndian(0x00010001, 4) + BigEndian(200 << 16, 4) + BigEndian(0x00010001, 4));
    file.AddResource(1060, "<x/>");
    file.AddResource(2000, "a path", "Path 1");
    TRead read(file.Bytes());
    EXPECT_TRUE(read.Ok);
    EXPECT_EQ(read.Params.DpiX, 300);
    EXPECT_EQ(read.Params.DpiY, 200);
    EXPECT_EQ(read.Params.XMP_Info, "<x/>");
    EXPECT_TRUE(WriteWith(WritePSDStream, read.Bitmap, read.Params).contains("a path"));
}

TEST(PsdReader, TransparentPaletteEntry)
{
    TTestPSD file;
    file.Mode = 2;
    file.Channels = 1;
    for (int i = 0; i < 768; ++i)
        file.ColorData += char(i / 256 + i % 256);
    file.AddResource(1047, BigEndian(7, 2));
    file.Merged = Raw("\x07\x08");
    const TRead read(file.Bytes());
    EXPECT_EQ(read.Bitmap.GetPixels(1, 0), (TRGB { 10, 9, 8 }));
    ASSERT_TRUE(read.Bitmap.HasAlphaChannel());
    EXPECT_EQ(read.Bitmap.AlphaChannelOpt()->Scanline(0)[0], 0);
    EXPECT_EQ(read.Bitmap.AlphaChannelOpt()->Scanline(0)[1], 255);
}

TEST(PsdReader, Layers)
{
    TTestPSD file = ThreeLayers();
    file.Layers[1].Mask = BigEndian(0, 4) + BigEndian(1, 4) + BigEndian(1, 4) + BigEndian(2, 4) + QByteArray(4, '\0');
    file.Layers[1].Channels.push_back({ -2, Raw("\x40") });
    file.Layers[1].BlendKey = "mul ";
    file.Layers[1].Opacity = 51;
    file.Layers[2].Flags = 2;
    file.Layers.push_back(Layer("inside out", 3, "xyz"));
    std::swap(file.Layers[3].Left, file.Layers[3].Right);
    for (const bool isLarge : { false, true }) {
        file.IsLarge = isLarge;
        TIOParams params;
        TIELayerList layers;
        TIEBitmap bitmap;
        ASSERT_TRUE(ReadLayers(file.Bytes(), params, layers, bitmap));
        ASSERT_EQ(layers.size(), 4u);
        EXPECT_TRUE(bitmap.IsEmpty());
        EXPECT_EQ(layers[1]->Name, "second");
        EXPECT_EQ(layers[1]->PosX, 1);
        EXPECT_EQ(layers[1]->Operation, ielMul);
        EXPECT_DOUBLE_EQ(layers[1]->Opacity, 0.2);
        EXPECT_EQ(layers[1]->Bitmap()->GetPixels(0, 0), (TRGB { 'f', 'e', 'd' }));
        EXPECT_EQ(layers[1]->Bitmap()->AlphaChannel().Scanline(0)[1], 0x80);
        EXPECT_TRUE(layers[2]->IsMask);
        EXPECT_FALSE(layers[2]->Visible);
        EXPECT_EQ(layers[2]->Bitmap()->Scanline(0)[0], 0x40);
        EXPECT_EQ(layers[3]->Name, "third");
        EXPECT_FALSE(layers[3]->Visible);

        layers.clear();
        params.PSD_SelectLayer = "third";
        ASSERT_TRUE(ReadLayers(file.Bytes(), params, layers, bitmap));
        ASSERT_EQ(layers.size(), 1u);
        EXPECT_EQ(layers[0]->Bitmap()->GetPixels(0, 0).r, 'g');
        params.PSD_SelectLayer = "fourth";
        layers.clear();
        EXPECT_FALSE(ReadLayers(file.Bytes(), params, layers, bitmap));
    }
}

TEST(PsdReader, DeepLayersAreElsewhereAndZipped)
{
    const auto zipped = [](int compression, const QByteArray& rows) {
        return BigEndian(uint64_t(compression), 2) + qCompress(rows).mid(4);
    };
    TTestPSD file = ThreeLayers();
    file.Depth = 16;
    file.Merged = Raw(QByteArray(24, 'm'));
    file.Layers.resize(1);
    file.Layers[0].Channels = { { 0, Raw("\x12\x34\x56\x78") }, { 1, zipped(2, "\x12\x34\x56\x78") },
        { 2, zipped(3, "\x12\x34\x44\x44") } }; // the second value as its difference
    for (const bool isLarge : { false, true }) {
        file.IsLarge = isLarge;
        TIOParams params;
        params.NativePixelFormat = true;
        TIELayerList layers;
        TIEBitmap bitmap;
        ASSERT_TRUE(ReadLayers(file.Bytes(), params, layers, bitmap));
        ASSERT_EQ(layers.size(), 1u);
        EXPECT_EQ(layers[0]->Bitmap()->Scanline<TRGB48>(0)[0], (TRGB48 { 0x1234, 0x1234, 0x1234 }));
        EXPECT_EQ(layers[0]->Bitmap()->Scanline<TRGB48>(0)[1], (TRGB48 { 0x5678, 0x5678, 0x5678 }));
    }
}

TEST(PsdReader, HiddenGroupsHideTheirLayers)
{
    TTestPSD file = ThreeLayers();
    TTestLayer end, group;
    end.Section = 3;
    group.Section = 1;
    group.Flags = 2;
    file.Layers.insert(file.Layers.begin() + 1, end);
    file.Layers.insert(file.Layers.begin() + 3, group);
    TIOParams params;
    TIELayerList layers;
    TIEBitmap bitmap;
    ASSERT_TRUE(ReadLayers(file.Bytes(), params, layers, bitmap));
    ASSERT_EQ(layers.size(), 3u);
    EXPECT_TRUE(layers[0]->Visible);
    EXPECT_FALSE(layers[1]->Visible);
    EXPECT_TRUE(layers[2]->Visible);
}

TEST(PsdReader, ManyLargeLayersWithoutPixelsTakeNoMemory)
{
    TTestPSD file = ThreeLayers();
    file.Layers[0].Right = file.Layers[0].Bottom = 4000;
    file.Layers.resize(1000, file.Layers[0]);
    TIOParams params;
    TIELayerList layers;
    TIEBitmap bitmap;
    EXPECT_FALSE(ReadLayers(file.Bytes(), params, layers, bitmap));
    EXPECT_EQ(layers.size(), 2u); // the sound ones
}

TEST(PsdReader, AMergedImageThatIsInflatedIsClaimedWithAllItsChannels)
{
    TTestPSD file;
    file.Channels = 56;
    file.Columns = file.Rows = 3500;
    file.Merged = BigEndian(2, 2) + qCompress(QByteArray(1000, 'a')).mid(4);
    TRead read(file.Bytes());
    EXPECT_FALSE(read.Ok);
    EXPECT_TRUE(read.Bitmap.IsEmpty());
}

TEST(PsdReader, MergesLayersWhereNothingElseIs)
{
    TTestPSD file = ThreeLayers();
    EXPECT_EQ(TRead(file.Bytes()).Bitmap.GetPixels(0, 0).r, 'm');
    file.AddResource(1057, BigEndian(1, 4) + '\0');
    const TRead read(file.Bytes());
    ASSERT_TRUE(read.Ok);
    EXPECT_EQ(read.Bitmap.GetPixels(0, 0), (TRGB { 'c', 'b', 'a' }));
    EXPECT_EQ(read.Bitmap.GetPixels(1, 0), (TRGB { 'f', 'e', 'd' }));
    EXPECT_EQ(read.Bitmap.AlphaChannelOpt()->Scanline(0)[3], 0x80);
}

TEST(PsdReader, FurtherChannelsAreTransparencyOnlyWhereTheFileSaysSo)
{
    TTestPSD file = ThreeLayers();
    file.Columns = 1;
    file.Channels = 4;
    file.Merged = Raw("\xFF\xBF\x7F\x80"); // half transparent, mixed with white
    EXPECT_FALSE(TRead(file.Bytes()).Bitmap.HasAlphaChannel());
    file.Layers.resize(1); // smaller than the picture, and half transparent
    EXPECT_FALSE(TRead(file.Bytes()).Bitmap.HasAlphaChannel());
    file.HasMergedAlpha = true;
    const TRead read(file.Bytes());
    ASSERT_TRUE(read.Bitmap.HasAlphaChannel());
    EXPECT_EQ(read.Bitmap.AlphaChannelOpt()->Scanline(0)[0], 0x80);
    EXPECT_EQ(read.Bitmap.GetPixels(0, 0), (TRGB { 0, 127, 255 }));
}

// What the file tells of a further channel decides what it is.
TEST(PsdReader, SavedSelectionsAndInksAreNotSeenAndComeBack)
{
    const QByteArray display("\0\2\x12\x34\0\0\0\0\0\0\0\x64\2", 13); // an ink
    struct TCase
    {
        int Id;
        QByteArray Data;
        bool IsSelection;
    };
    const TCase cases[] = {
        { 1006, "\7Alpha 1", true },
        { 1006, "\x0CTransparency", false },
        { 1045, BigEndian(2, 4) + BigEndian('A', 2) + BigEndian(0, 2), true },
        { 1077, BigEndian(1, 4) + display, true },
        { 4000, "?", false },
    };
    TTestPSD file;
    file.Channels = 4;
    file.Merged = Raw("aabbcc\x40\x80");
    for (const TCase& told : cases) {
        SCOPED_TRACE(testing::Message() << told.Id << " " << told.Data.constData());
        file.Resources.clear();
        file.AddResource(told.Id, told.Data);
        TRead read(file.Bytes());
        EXPECT_EQ(read.Bitmap.HasAlphaChannel(), !told.IsSelection);
        ASSERT_EQ(read.Params.PSD_SavedChannels != nullptr, told.IsSelection);
        if (!told.IsSelection)
            continue;
        const QByteArray written = WriteWith(WritePSDStream, read.Bitmap, read.Params);
        EXPECT_TRUE(written.contains(told.Data));
        const TRead back(written);
        EXPECT_FALSE(back.Bitmap.HasAlphaChannel());
        ASSERT_TRUE(back.Params.PSD_SavedChannels);
        uint8_t row[2];
        back.Params.PSD_SavedChannels->MakeRow(0, 8, 0, row);
        EXPECT_EQ(row[0], 0x40);
        EXPECT_EQ(row[1], 0x80);

        TIEBitmap smaller;
        ASSERT_TRUE(smaller.Allocate(1, 1, ie24RGB));
        EXPECT_FALSE(TRead(WriteWith(WritePSDStream, smaller, read.Params)).Params.PSD_SavedChannels);
    }
}

TEST(PsdReader, DamagedFilesEndCleanly)
{
    TTestPSD file = ThreeLayers();
    file.AddResource(1057, BigEndian(1, 4) + '\0');
    file.Layers[0].Mask = QByteArray(20, '\x01');
    const QByteArray bytes = file.Bytes();
    for (qsizetype i = 0; i < bytes.size(); ++i) {
        TRead cut(bytes.left(i));
        for (const int value : { 0, 0x7F, 0xFF }) {
            QByteArray changed = bytes;
            changed[i] = char(value);
            TRead read(changed);
            TIOParams params;
            TIELayerList layers;
            TIEBitmap bitmap;
            ReadLayers(changed, params, layers, bitmap);
        }
    }
    EXPECT_FALSE(TRead(bytes.left(100)).Ok);
}

TEST(PsdReader, ASecondMaskIsNoDamage)
{
    TTestPSD file = ThreeLayers();
    file.Layers[0].Channels.push_back({ -3, Raw("m") }); // smaller than the layer
    TIOParams params;
    TIELayerList layers;
    TIEBitmap bitmap;
    EXPECT_TRUE(ReadLayers(file.Bytes(), params, layers, bitmap));
}

TEST(PsdReader, TellsWhatLayersAreBesidePixels)
{
    TTestPSD psd;
    psd.Layers = { Layer("text", 0, "abc"), Layer("object", 0, "abc"), Layer("shape", 0, "abc") };
    psd.Layers[0].Block = "TySh";
    psd.Layers[1].Block = "SoLd";
    psd.Layers[2].Block = "vmsk";
    const auto contents = [&psd] {
        QByteArray bytes = psd.Bytes();
        QBuffer stream(&bytes);
        stream.open(QIODevice::ReadOnly);
        return IEReadPSDContents(stream);
    };
    EXPECT_TRUE(contents().HasTexts && contents().HasSmartObjects && contents().HasShapes);
    EXPECT_FALSE(contents().HasGroups || contents().HasEffects || contents().HasSavedSelections);
    psd.Layers = { TTestLayer(), Layer("inside", 0, "abc"), TTestLayer() };
    psd.Layers[0].Section = 3;
    psd.Layers[2].Section = 1;
    EXPECT_TRUE(contents().HasGroups && !contents().HasTexts);
    EXPECT_EQ(contents().Layers, 1);
}
