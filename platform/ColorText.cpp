#include "platform/ColorText.h"

#include <QGuiApplication>
#include <QPalette>

namespace {

struct TNamedColor
{
    const char* Name;
    int32_t Color;
    QPalette::ColorRole Role = QPalette::NoRole; // of system colours
};

constexpr TNamedColor NamedColors[] = {
    { "clBlack", 0x000000 },
    { "clMaroon", 0x000080 },
    { "clGreen", 0x008000 },
    { "clOlive", 0x008080 },
    { "clNavy", 0x800000 },
    { "clPurple", 0x800080 },
    { "clTeal", 0x808000 },
    { "clGray", 0x808080 },
    { "clSilver", 0xC0C0C0 },
    { "clRed", 0x0000FF },
    { "clLime", 0x00FF00 },
    { "clYellow", 0x00FFFF },
    { "clBlue", 0xFF0000 },
    { "clFuchsia", 0xFF00FF },
    { "clAqua", 0xFFFF00 },
    { "clWhite", 0xFFFFFF },
    { "clMoneyGreen", 0xC0DCC0 },
    { "clSkyBlue", 0xF0CAA6 },
    { "clCream", 0xF0FBFF },
    { "clMedGray", 0xA4A0A0 },
    { "clNone", 0x1FFFFFFF },
    { "clDefault", clDefault },
    { "clScrollBar", IESystemColor(0), QPalette::Window },
    { "clBackground", IESystemColor(1), QPalette::Mid },
    { "clActiveCaption", IESystemColor(2), QPalette::Highlight },
    { "clInactiveCaption", IESystemColor(3), QPalette::Window },
    { "clMenu", IESystemColor(4), QPalette::Window },
    { "clWindow", clWindow, QPalette::Base },
    { "clWindowFrame", IESystemColor(6), QPalette::Dark },
    { "clMenuText", IESystemColor(7), QPalette::WindowText },
    { "clWindowText", clWindowText, QPalette::Text },
    { "clCaptionText", IESystemColor(9), QPalette::HighlightedText },
    { "clActiveBorder", IESystemColor(10), QPalette::Window },
    { "clInactiveBorder", IESystemColor(11), QPalette::Window },
    { "clAppWorkSpace", IESystemColor(12), QPalette::Mid },
    { "clHighlight", clHighlight, QPalette::Highlight },
    { "clHighlightText", clHighlightText, QPalette::HighlightedText },
    { "clBtnFace", clBtnFace, QPalette::Button },
    { "clBtnShadow", clBtnShadow, QPalette::Mid },
    { "clGrayText", clGrayText, QPalette::PlaceholderText },
    { "clBtnText", clBtnText, QPalette::ButtonText },
    { "clInactiveCaptionText", IESystemColor(19), QPalette::WindowText },
    { "clBtnHighlight", IESystemColor(20), QPalette::Light },
    { "cl3DDkShadow", IESystemColor(21), QPalette::Shadow },
    { "cl3DLight", IESystemColor(22), QPalette::Midlight },
    { "clInfoText", IESystemColor(23), QPalette::ToolTipText },
    { "clInfoBk", IESystemColor(24), QPalette::ToolTipBase },
    { "clHotLight", IESystemColor(26), QPalette::Link },
    { "clGradientActiveCaption", IESystemColor(27), QPalette::Highlight },
    { "clGradientInactiveCaption", IESystemColor(28), QPalette::Window },
    { "clMenuHighlight", IESystemColor(29), QPalette::Highlight },
    { "clMenuBar", IESystemColor(30), QPalette::Window },
    // Other names of colours above, which are only read.
    { "clLtGray", 0xC0C0C0 },
    { "clDkGray", 0x808080 },
    { "clLegacySkyBlue", 0xF0CAA6 },
    { "clNull", 0x000000 },
};

int32_t ValueOf(const QColor& color)
{
    return color.red() | color.green() << 8 | color.blue() << 16;
}

struct TWebColor
{
    QString Name;
    int32_t Color;
};

// The keywords of CSS level 3, "clAliceblue" to "clYellowgreen". The name "clSkyBlue" is taken by another colour.
const std::vector<TWebColor>& WebColors()
{
    static const std::vector<TWebColor> colors = [] {
        std::vector<TWebColor> named;
        for (const QString& keyword : QColor::colorNames()) {
            if (keyword != "transparent" && keyword != "skyblue" && keyword != "rebeccapurple")
                named.push_back({ "cl" + keyword.left(1).toUpper() + keyword.mid(1), ValueOf(QColor(keyword)) });
        }
        return named;
    }();
    return colors;
}

} // namespace

int32_t IEResolveColor(int32_t color)
{
    if (color >= 0)
        return color;
    for (const TNamedColor& named : NamedColors) {
        if (named.Color == color && named.Role != QPalette::NoRole)
            return ValueOf(QGuiApplication::palette().color(named.Role));
    }
    return color;
}

QString IEColorToText(int32_t color)
{
    for (const TNamedColor& named : NamedColors) {
        if (named.Color == color)
            return QLatin1StringView(named.Name);
    }
    for (const TWebColor& web : WebColors()) {
        if (web.Color == color)
            return web.Name;
    }
    return u'$' + QString::number(uint32_t(color), 16).toUpper().rightJustified(8, u'0');
}

std::optional<int32_t> IETextToColor(QStringView text)
{
    text = text.trimmed();
    for (const TNamedColor& named : NamedColors) {
        if (text.compare(QLatin1StringView(named.Name), Qt::CaseInsensitive) == 0)
            return named.Color;
    }
    for (const TWebColor& web : WebColors()) {
        if (text.compare(web.Name, Qt::CaseInsensitive) == 0)
            return web.Color;
    }
    if (text.startsWith(u'#') && (text.size() == 4 || text.size() == 7)) {
        const QColor web(text);
        return web.isValid() ? std::optional(ValueOf(web)) : std::nullopt;
    }
    const bool hexadecimal = text.startsWith(u'$');
    bool valid = false;
    const qlonglong value = text.sliced(hexadecimal ? 1 : 0).toLongLong(&valid, hexadecimal ? 16 : 10);
    if (!valid || value < INT32_MIN || value > UINT32_MAX)
        return std::nullopt;
    return int32_t(uint32_t(value));
}
