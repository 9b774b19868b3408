// All that Search.ini holds: the criteria, a group for each page, and the look of the window.
#pragma once

#include "search/options/OptionKinds.h"
#include "suite/options/CommonOptions.h"
#include "suite/options/ListFontOptions.h"

#include <QDir>

#include <climits>

struct TNameOptions : TOptionGroup
{
    using TOptionGroup::TOptionGroup;

    TTextOption Filename { this, "Edit_Filename", tr("File&name:"), {},
        { .Hint = tr("A part of the name, or masks such as *.jpg;*.png") } };
    TTextOption Location { this, "Edit_Location", tr("&Location:"), QDir::homePath(),
        { .Hint = tr("Folders, separated by \";\". Put one whose name holds a \";\" in double quotes.") } };
    TCheckOption IncludeSubfolders { this, "CheckBox_IncludeSubfolders", tr("&Include Subfolders"), true };
    TCheckOption EnableFilters { this, "CheckBox_EnableFilters", tr("Enable Filters"), false };
    TCheckOption IncludeImagesOnly { this, "CheckBox_IncludeImagesOnly", tr("Include Images Only"), true };
    TLinesOption Filenames { this, "Edit_Filename", "Items" };
    TLinesOption Locations { this, "Edit_Location", "Items" };
    TLinesOption Filters { this, "Memo_Filters", "Lines" };
};

struct TDateSizeOptions : TOptionGroup
{
    enum TDateSelection : uint8_t { Created, Modified };
    static constexpr TOptionRange AnySize { INT_MIN + 1, INT_MAX }; // kilobytes

    explicit TDateSizeOptions(TOptionGroup* parent);

    TBoundedOption DateSelection { this, "RadioGroup_DateSelection", tr("Find files"), Modified, { -1, Modified }, {},
        "ItemIndex" };
    TCheckOption UseFromDate { this, "CheckBox_FromDate", tr("From Date:"), false };
    TCheckOption UseFromTime { this, "CheckBox_FromTime", tr("From Time:"), false };
    TCheckOption UseToDate { this, "CheckBox_ToDate", tr("To Date:"), false };
    TCheckOption UseToTime { this, "CheckBox_ToTime", tr("To Time:"), false };
    TDateTimeOption FromDate { this, "DateTimePicker_FromDate", TDateTimeOption::Date };
    TDateTimeOption FromTime { this, "DateTimePicker_FromTime", TDateTimeOption::Time };
    TDateTimeOption ToDate { this, "DateTimePicker_ToDate", TDateTimeOption::Date };
    TDateTimeOption ToTime { this, "DateTimePicker_ToTime", TDateTimeOption::Time };
    TNumberOption SizeMin { this, "SpinEdit_SizeMin", tr("At &Least:"), 0, AnySize };
    TNumberOption SizeMax { this, "SpinEdit_SizeMax", tr("At &Most:"), 0, AnySize };

    struct TAttributeBox
    {
        TAttributeBox(TOptionGroup* group, TFileAttribute attribute, const QString& name, const QString& caption);

        TFileAttribute Attribute;
        TStateOption State;
    };
    std::deque<TAttributeBox> Attributes;
};

struct TRuleOptions : TOptionGroup
{
    static constexpr int MostRows = 6;
    enum TMatch : uint8_t { All, Any };

    // -1: no item is chosen.
    struct TRow
    {
        TRow(TOptionGroup* group, int number);

        TNumberOption Field;
        TCheckOption FieldVisible;
        TNumberOption Operator;
        TCheckOption OperatorVisible;
        TTextOption Value;
        TCheckOption ValueVisible;
    };

    explicit TRuleOptions(TOptionGroup* parent);

    int PresentRows() const; // the first ones
    void AddRule();
    void RemoveRule();

    std::deque<TRow> Rows;
    TCheckOption HelpVisible { this, "MemoHelp", {}, false, { .Key = "MemoHelp_Visible" } };
    TCheckOption MatchVisible { this, "MetadataMatchGroup", {}, false, { .Key = "MetadataMatchGroup_Visible" } };
    TBoundedOption Match { this, "MetadataMatchGroup", tr("Match:"), All, { -1, Any }, {}, "ItemIndex" };

private:
    void ShowRows(int count);
};

struct TSearchOptions : TOptionGroup
{
    TNumberOption PreviewWidth { this, "PreviewPanel", {}, 300, { 0, 100'000 }, {}, "Width" };
    TNameOptions Names { this };
    TDateSizeOptions DateSize { this };
    TRuleOptions Rules { this };
    TColorManagementOption UseColorManagementSystem { this };
    TListFontOptions Font { this };
    TBoundedOption NodeHeight { this, "FileListNodeHeightEdit", tr("Node Height:"), TListFontOptions::OwnHeight,
        TListFontOptions::Heights };
    TOpenWithOptions OpenWith { this };
    TStyleOption Style { this };
    TCheckOption RotatebyEXIFOrientation { this, "RotatebyEXIFOrientation", tr("Rotate by EXIF Orientation"), true };
    TListOption MouseInteractForPreview { this, "MouseInteractForPreview", tr("Mouse Interact:"), 0,
        { tr("Scroll"), tr("Selection Zoom") } };

    void ReadFromAppStorage(TIniStore& store);
    void WriteToAppStorage(TIniStore& store) const;
};

constexpr char16_t OptionsSection[] = u"Search Options";

TIniStore& SearchIni();
TSearchOptions& Options(); // read when first asked for
