// Colours as settings hold them: "clRed", or "$" and eight hexadecimal digits with red in the lowest byte.
#pragma once

#include <QString>

#include <cstdint>
#include <optional>

// Stand for a colour of the desktop's theme until it is drawn.
constexpr int32_t clDefault = 0x20000000;
constexpr int32_t IESystemColor(int number)
{
    return int32_t(0xFF000000u | uint32_t(number));
}
constexpr int32_t clWindow = IESystemColor(5);
constexpr int32_t clWindowText = IESystemColor(8);
constexpr int32_t clHighlight = IESystemColor(13);
constexpr int32_t clHighlightText = IESystemColor(14);
constexpr int32_t clBtnFace = IESystemColor(15);
constexpr int32_t clBtnShadow = IESystemColor(16);
constexpr int32_t clGrayText = IESystemColor(17);
constexpr int32_t clBtnText = IESystemColor(18);

// The colour that the present theme gives a system colour; others stay what they are. On the window thread.
int32_t IEResolveColor(int32_t color);

QString IEColorToText(int32_t color);
std::optional<int32_t> IETextToColor(QStringView text);
