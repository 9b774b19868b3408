#include "platform/ColorText.h"

namespace {

struct TNamedColor
{
    const char* Name;
    int32_t Color;
};

constexpr TNamedColor namedColors[] = {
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
    { "clScrollBar", IESystemColor(0) },
    { "clBackground", IESystemColor(1) },
    { "clActiveCaption", IESystemColor(2) },
    { "clInactiveCaption", IESystemColor(3) },
    { "clMenu", IESystemColor(4) },
    { "clWindow", clWindow },
    { "clWindowFrame", IESystemColor(6) },
    { "clMenuText", IESystemColor(7) },
    { "clWindowText", clWindowText },
    { "clCaptionText", IESystemColor(9) },
    { "clActiveBorder", IESystemColor(10) },
    { "clInactiveBorder", IESystemColor(11) },
    { "clAppWorkSpace", IESystemColor(12) },
    { "clHighlight", clHighlight },
    { "clHighlightText", clHighlightText },
    { "clBtnFace", clBtnFace },
    { "clBtnShadow", clBtnShadow },
    { "clGrayText", clGrayText },
    { "clBtnText", clBtnText },
    { "clInactiveCaptionText", IESystemColor(19) },
    { "clBtnHighlight", IESystemColor(20) },
    { "cl3DDkShadow", IESystemColor(21) },
    { "cl3DLight", IESystemColor(22) },
    { "clInfoText", IESystemColor(23) },
    { "clInfoBk", IESystemColor(24) },
    { "clHotLight", IESystemColor(26) },
    { "clGradientActiveCaption", IESystemColor(27) },
    { "clGradientInactiveCaption", IESystemColor(28) },
    { "clMenuHighlight", IESystemColor(29) },
    { "clMenuBar", IESystemColor(30) },
};

} // namespace

QString IEColorToText(int32_t color)
{
    for (const TNamedColor& named : namedColors) {
        if (named.Color == color)
            return QLatin1StringView(named.Name);
    }
    return u'$' + QString::number(uint32_t(color), 16).toUpper().rightJustified(8, u'0');
}

std::optional<int32_t> IETextToColor(QStringView text)
{
    text = text.trimmed();
    for (const TNamedColor& named : namedColors) {
        if (text.compare(QLatin1StringView(named.Name), Qt::CaseInsensitive) == 0)
            return named.Color;
    }
    const bool hexadecimal = text.startsWith(u'$');
    bool valid = false;
    const qlonglong value = text.sliced(hexadecimal ? 1 : 0).toLongLong(&valid, hexadecimal ? 16 : 10);
    if (!valid || value < INT32_MIN || value > UINT32_MAX)
        return std::nullopt;
    return int32_t(uint32_t(value));
}
