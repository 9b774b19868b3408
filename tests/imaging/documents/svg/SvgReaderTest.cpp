#include "imaging/documents/svg/SvgParams.h"
#include "imaging/documents/svg/SvgParser.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/settings/IOSettings.h"
#include "tests/support/Codecs.h"
#include "tests/support/Layers.h"
#include "tests/support/Setting.h"

#include <QTemporaryDir>

namespace {

constexpr QRgb Green = 0xFF008000, Nothing = 0x00FFFFFF;

QString Svg(const QString& content, const QString& attributes = QStringLiteral("width='10' height='10'"))
{
    return QStringLiteral("<svg %1>%2</svg>").arg(attributes, content);
}

QImage Drawn(const QString& svg)
{
    TZidarUdIO io;
    EXPECT_TRUE(io.LoadFromBuffer(svg.toUtf8())) << qPrintable(io.Error());
    return io.IEBitmap()->ToQImage().copy();
}

std::vector<TIESVGTag> Tags(const QString& svg)
{
    std::vector<TIESVGTag> tags;
    EXPECT_TRUE(TIESVGParser().ParseSVG(svg, tags, true));
    return tags;
}

} // namespace

TEST(SvgReader, ColourInTheMiddle)
{
    const std::pair<QString, QRgb> cases[] = {
        { "<g color='green'><path d='M0 5h9' stroke='currentColor' stroke-width='4' fill-opacity='0'/></g>", Green },
        { "<g fill='green'><g></g><g id='x'/><BOX/></g>", Green },
        { "<BOX class='b a' fill='red'/><style>/*{*/.c,.a{fill:green} rect{fill:red}</style>", Green },
        { "<style><![CDATA[.a{fill:red}]]></style><BOX class='a' style='fill:green' fill='red'/>", Green },
        { "<style>svg .a,.p.q{fill:green}</style><BOX class='a'/><BOX class='q p'/>", Green },
        { "<style>.x g>.a{fill:green} .a{fill:red}</style><g class='x'><g><g><BOX class='a'/></g></g></g>", Green },
        { "<style>.a{fill:green} .x>.a,.y .a,.a.b,g~.a,.a:hover{fill:red}</style>"
          "<g class='y'/><g class='x'><g><BOX class='a'/></g></g>",
            Green },
        { "<use href='#g' fill='green'/><defs><g id='g'><g id='x'/><BOX/></g></defs>", Green },
        { "<defs><path id='p' d='M0 0h1v1h-1z' fill='green'/></defs><use href='#p' width='8' height='8'/>", Green },
        { "<symbol id='s' viewBox='0 0 99 9'><BOX x='50' fill='green'/></symbol><use href='#s' x='-45' width='99'/>",
            Green },
        { "<g id='a'><use href='#a'/><use id='b' href='#b'/><BOX fill='green'/></g>", Green },
        { "<switch><BOX systemLanguage='de'/><g><BOX/><BOX fill='green'/></g><BOX/></switch>", Green },
        { "<BOX fill='url(#a)'/><linearGradient id='a' href='#b'/><radialGradient id='b'><stop "
          "stop-color='green'/></radialGradient>",
            Green },
        { "<linearGradient id='a' href='#b'/><linearGradient id='b' href='#a'/><BOX fill='url(#a) green'/>", Green },
        { "<BOX fill='green'/><path d='M0 0h9v9h-9z 1 1'/><path/>", Green },
        { "<image width='10' height='10' href='data:,%3Csvg viewBox=\"0 0 1 1\">%3Ccircle r=\"2\" "
          "fill=\"green\"/>%3C/svg>'/>",
            Green },
        { "<g opacity='.5'><BOX fill-opacity='.5'/></g>", 0x40000000 },
        { "<g opacity='.5'><g><BOX fill='red'/></g><BOX/></g>", 0x7F000000 }, // nothing shows through
        { "<BOX stroke='red' stroke-width='99' opacity='50%'/>", 0x7FFF0000 },
        { "<!-- -> <BOX/> -->", Nothing },
        { "<g style='display:none'><BOX/></g><BOX visibility='hidden'/><mask><BOX/></mask>", Nothing },
        { "<g fill-rule='evenodd'><path d='M0 0h9v9h-9zM2 2h6v6h-6z'/></g>", Nothing },
        { "<path d='M0 5h10' stroke='red' stroke-width='4' stroke-dasharray='4'/>", Nothing },
    };
    for (auto [content, color] : cases) {
        const QRgb drawn = Drawn(Svg(content.replace("BOX", "rect width='10' height='10'"))).pixel(5, 5);
        EXPECT_EQ(drawn & 0xFFFFFF, color & 0xFFFFFF) << qPrintable(content);
        EXPECT_NEAR(qAlpha(drawn), qAlpha(color), 1) << qPrintable(content); // Qt rounds as the processor likes
    }
}

TEST(SvgReader, Sizes)
{
    const std::pair<const char*, QSize> roots[] = { { "viewBox='0 0 300 150' width='100%'", { 300, 150 } },
        { "width='1in'", { 96, 96 } }, { "width='40' viewBox='0 0 .5 .25'", { 40, 20 } }, { "", { 7, 5 } },
        { "width='80000' height='2'", { 10000, 1 } } };
    for (const auto& [attributes, size] : roots)
        EXPECT_EQ(Drawn(Svg("<rect x='9' y='9' width='7' height='5'/>", attributes)).size(), size) << attributes;

    const std::pair<TIEImportSize, QSize> imports[] = { { { -1, 30 }, { 60, 30 } }, { { 10, -1 }, { 10, 5 } },
        { { 20, 20 }, { 20, 10 } }, { { 20, 20, false }, { 20, 20 } }, { { 0, 30 }, { 40, 20 } } };
    QByteArray file = Svg("<title>a&lt;b&#x4E2D;</title><circle r='1'/>", "width='40' height='20'").toUtf8();
    for (const auto& [wanted, size] : imports) {
        QBuffer stream(&file);
        stream.open(QIODevice::ReadOnly);
        TZidarUdIO io;
        ASSERT_TRUE(io.ImportFromStreamSVG(stream, wanted.Width, wanted.Height, wanted.MaintainAR));
        EXPECT_EQ(io.IEBitmap()->ToQImage().size(), size);
        EXPECT_EQ(io.Params().Width, 40);
        EXPECT_EQ(io.Params().SVG_Title, u"a<b中");
        EXPECT_EQ(io.Params().SVG_TagCount, 2);
    }
}

TEST(SvgReader, Tags)
{
    const auto tags = Tags(Svg("<!-- hello --><defs><path id='p' d='M1 1'><desc>Dot</desc></path></defs>"
                               "<a href='there'><g fill='red'><use xlink:href='#p' x='5' y='7' width='3'/></g></a>"
                               "<text x='10' y='20'>A <tspan>BC</tspan><tspan x='1' dy='5'>D</tspan></text>"));
    ASSERT_EQ(tags.size(), 6u);
    EXPECT_EQ(tags[0].Content, "<svg width='10' height='10'>");
    EXPECT_EQ(tags[1].Title, "hello");
    EXPECT_EQ(tags[2].Content, "<path id='p' d='M1 1'></path>");
    EXPECT_EQ(tags[2].Title, "Dot");
    EXPECT_EQ(tags[2].Link, "there");
    EXPECT_EQ(tags[2].InheritedStyles, R"( fill="red")");
    EXPECT_EQ(tags[2].ActiveTransforms, "translate(5,7)");
    EXPECT_EQ(tags[2].ForceWidth, 3);
    EXPECT_EQ(tags[3].Content, R"(<text x="10" y="20">A</text>)");
    EXPECT_GT(tags[4].Content.section(u'"', 1, 1).toDouble(), 18);
    EXPECT_EQ(tags[5].Content, R"(<text x="1" y="25">D</text>)");
}

TEST(SvgReader, LayersLookLikeTheDrawing)
{
    QByteArray file =
        Svg("<rect id='box' width='100' height='100' fill='silver'/><g stroke='blue' stroke-width='2'>"
            "<ellipse rx='20' ry='8' transform='translate(30 30) rotate(30)' fill='red'/>"
            "<line x1='60' y1='40' x2='90' y2='10'/><path d='M10 60a20 9 0 0 0 40 0z' transform='skewX(9)'/></g>"
            "<text x='50' y='90' text-anchor='middle'>Words</text>",
            "width='200' height='100' viewBox='0 0 100 100' style='background-color:white'")
            .toUtf8();
    QBuffer stream(&file);
    stream.open(QIODevice::ReadOnly);
    TIEView view;
    ASSERT_EQ(view.LayersImport({}, &stream), 5);
    EXPECT_EQ(view.Layer(1).Rect(), QRectF(50, 0, 100, 100));
    EXPECT_EQ(view.Layer(1).Name, "box");
    EXPECT_LT(MeanDifference(Merged(view).ToQImage(), Drawn(file)), 0.8);

    const auto few = WithSetting(IESVGParams().MaxTagCount, 3);
    stream.seek(0);
    EXPECT_EQ(view.LayersImport({}, &stream, true), -1);
    EXPECT_EQ(view.IO().Error(), "Max tag count exceeded");
    EXPECT_EQ(view.LayersCount(), 8);
    EXPECT_TRUE(view.IO().ParamsFromBuffer(file));
}

TEST(SvgReader, LayersKeepHolesAndRoundSides)
{
    for (const char* element : { "<path fill-rule='evenodd' d='M0 0h10v10H0zM2 2h6v6H2zM4 4h2v2H4z'/>",
             "<rect width='10' height='10' rx='9'/>" }) {
        const QString svg = Svg(element, "width='100' height='100' viewBox='0 0 10 10' style='background-color:white'");
        QByteArray file = svg.toUtf8();
        QBuffer stream(&file);
        stream.open(QIODevice::ReadOnly);
        TIEView view;
        ASSERT_EQ(view.LayersImport({}, &stream), 1);
        EXPECT_LT(MeanDifference(Merged(view).ToQImage(), Drawn(svg)), 0.5) << element;
    }
}

TEST(SvgReader, APictureAsALayerKeepsToItsBox)
{
    const QString wide =
        Svg("<rect width='40' height='10' fill='red'/><rect x='15' width='10' height='10'/>", "width='40' height='10'");
    const QString svg =
        Svg(QStringLiteral("<image x='5' y='5' width='10' height='10' preserveAspectRatio='xMidYMid slice' "
                           "href='data:image/svg+xml;base64,%1'/>")
                .arg(wide.toUtf8().toBase64()),
            "width='30' height='30' style='background-color:white'");
    TIELayerList layers;
    ASSERT_EQ(TIESVGParser().ParseSVG(svg, layers), 1);
    EXPECT_EQ(layers[0]->Rect(), QRectF(5, 5, 10, 10));
    EXPECT_EQ(layers[0]->Bitmap()->GetPixels(1, 5), TRGB()); // the black middle
}

TEST(SvgReader, APictureFadesByItsOwnFillOpacity)
{
    const QString black = Svg("<rect width='9' height='9'/>", "width='9' height='9'");
    for (const char* fading : { "fill-opacity='0.5'", "style='fill-opacity:0.5'" }) {
        const QString svg =
            Svg(QStringLiteral("<g fill-opacity='0.1'><image href='data:image/svg+xml;base64,%1' %2/></g>")
                    .arg(black.toUtf8().toBase64(), fading),
                "width='9' height='9' style='background-color:white'");
        EXPECT_NEAR(qGray(Drawn(svg).pixel(4, 4)), 128, 1) << fading;
        TIELayerList layers;
        ASSERT_EQ(TIESVGParser().ParseSVG(svg, layers), 1);
        EXPECT_EQ(layers[0]->Opacity, 0.5) << fading;
    }
}

TEST(SvgReader, FaultsAreTold)
{
    QString bomb = "<g id='0'/>";
    for (int i = 0; i < 40; ++i)
        bomb += QStringLiteral("<g id='%1'><use href='#%2'/><use href='#%2'/></g>").arg(i + 1).arg(i);
    QImage bits(4000, 4000, QImage::Format_Mono); // takes 32 times as much to be drawn
    bits.fill(0);
    QBuffer png;
    ASSERT_TRUE(bits.save(&png, "PNG"));
    const auto image = [&](int size) {
        return QStringLiteral("<image width='%1' height='%1' href='data:image/png;base64,%2'/>")
            .arg(size)
            .arg(png.data().toBase64());
    };
    const QString curves = QStringLiteral("C9e4 0 0 9e4 9 9").repeated(2000);
    const auto budget = WithSetting(IEIOSettings().DecodingBudgetBase, 56 << 20);
    const std::pair<QString, const char*> cases[] = { { "<html/>", "no drawing" }, { Svg("< >"), "Invalid tag at 29" },
        { Svg("</rect>"), "Unexpected tag closure at 29" }, { "<svg width='5'><path d='M0", "No closure at 16" },
        { Svg(QStringLiteral("<g>").repeated(100000)), "too deeply" }, { Svg(bomb), "" },
        { Svg(image(4000)), "too large" },
        { Svg(QStringLiteral("<path stroke='red' d='M0 0%1'/>").arg(curves)), "too complex" } };
    for (const auto& [file, reason] : cases) {
        TZidarUdIO io;
        EXPECT_FALSE(io.LoadFromBuffer(file.toUtf8(), ioSVG));
        EXPECT_TRUE(!io.Error().isEmpty() && io.Error().contains(reason)) << qPrintable(io.Error());
    }
    EXPECT_EQ(Drawn(Svg(image(9))).pixel(5, 5), qRgb(0, 0, 0)); // it is reduced before
}

TEST(SvgReader, OpensOtherFilesOnlyWhenAllowed)
{
    const QTemporaryDir folder;
    QImage picture(2, 2, QImage::Format_RGB32);
    picture.fill(Green);
    ASSERT_TRUE(picture.save(folder.filePath("other.png")));
    const QString svg =
        Svg(QStringLiteral("<image width='10' height='10' href='%1'/>").arg(folder.filePath("other.png")));
    EXPECT_EQ(Drawn(svg).pixel(5, 5), Nothing);
    const auto allowed = WithSetting(IESVGParams().AllowWebDownload, true);
    EXPECT_EQ(Drawn(svg).pixel(5, 5), Green);
}
