// The font of a program's lists of files.
#pragma once

#include "suite/options/Options.h"

class TOptionBox;

struct TListFontOptions : TOptionGroup
{
    using TOptionGroup::TOptionGroup;

    static constexpr TOptionRange Heights { 15, 50 }; // logical pixels
    static constexpr int OwnHeight = 17; // of the views' rows, which a first start takes

    TTextOption FontName { this, "FontName", {}, "Segoe UI", {}, "Caption" };
    TTextOption FontSize { this, "FontSize", {}, "9", {}, "Caption" }; // points

    QFont Font() const; // the default name and size together stand for the desktop's font
    void AddLinesTo(TOptionBox& group); // its name, and the buttons that change it
};
