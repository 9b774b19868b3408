// What is so of all files of a format. Its row in Formats.inc says all of it; what the programs list, offer, associate,
// convert before saving and name as lost follows from there.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/io/registry/ParamTypes.h"

#include <QStringList>

#include <algorithm>
#include <climits>
#include <initializer_list>
#include <span>
#include <string_view>
#include <vector>

struct TIEExtension
{
    enum TUse : int8_t {
        Known = -2, // recognised, but never offered
        Saved = -1, // offered for saving only
        Shown = 0 // among the images that programs list, but Associate leaves its files alone
    };

    const char* Name; // in capitals
    int Use; // from 1 on shown too, and the group of file types that Associate registers it with
    int Place = 0; // among those of its format, the first of which is suggested; 0 for all: as the rows stand
    int PlaceInGroup = 0;
};

inline constexpr int IEAssociationGroupCount = 23;

enum TIEAlphaHeld : uint8_t {
    ieahNone, // what is transparent is written as it looks on white
    ieahOnOff, // each pixel is there or not
    ieahNotInBits, // but for pictures of one bit a pixel
    ieahFull
};

// A set: TIEMetaInfoItems, and these.
using TIEFormatContents = int;
inline constexpr TIEFormatContents iehOrientation = 1 << 16; // in a field of its own
inline constexpr TIEFormatContents iehOrientationInEXIF = 1 << 17; // which other programs heed
inline constexpr TIEFormatContents iehResolution = 1 << 18;
inline constexpr TIEFormatContents iehPages = 1
    << 19; // or frames, or sizes; IEMIOCanSave tells whether the codec writes them
inline constexpr TIEFormatContents iehLayers = 1 << 20; // or objects

struct TIEFormat
{
    int FileType = ioUnknown;
    const char* FullName = ""; // for people

    // ---- In the programs' lists of formats. Those with the same place share an entry.
    const char* DialogName = FullName;
    int PlaceToOpen = 0; // from 1 on; 0: not offered
    int PlaceToSave = 0; // in Editor
    int PatternsShown = INT_MAX; // in the library's own dialogs, whose entries stand for all patterns

    std::initializer_list<TIEExtension> Extensions = {};

    // ---- How its files begin. What has no signature is recognised by the codec's test
    std::string_view Signature = {}; // "?" is any byte
    const char* StreamName = nullptr; // of four letters, in the header that the hub may write before it in a stream

    // ---- What its files can hold
    TIEPixelFormats Pixels = {}; // empty: all. A codec's PixelsToWrite can know better
    TIEAlphaHeld Alpha = ieahNone;
    TIEFormatContents Holds = 0;
    bool IsLossy = false; // what comes from such a file has lost its finest detail already

    bool HoldsOneOf(TIEFormatContents contents) const { return Holds & contents; }
};

namespace TIEFormatRows {
using enum TIEExtension::TUse;
inline constexpr TIEPixelFormats BitsOrColors(ie1g, ie24RGB);
inline constexpr TIEPixelFormats GrayOrDeepColors(ie1g, ie8g, ie16g, ie24RGB, ie48RGB);

#define IE_FORMAT(Id, Number, ...) { .FileType = Id, __VA_ARGS__ },
inline constexpr TIEFormat All[] = {
#include "imaging/io/registry/Formats.inc"
};
#undef IE_FORMAT
inline constexpr TIEFormat OfPlugIns = { .Pixels = BitsOrColors, .Alpha = ieahFull };
} // namespace TIEFormatRows

// In the order in which lookups meet them.
inline std::span<const TIEFormat> IEFormats()
{
    return TIEFormatRows::All;
}

inline const TIEFormat& IEFormatOf(int fileType)
{
    const auto found = std::ranges::find(TIEFormatRows::All, fileType, &TIEFormat::FileType);
    return found == std::end(TIEFormatRows::All) ? TIEFormatRows::OfPlugIns : *found;
}

// In capitals, without dots. `belongs` is asked about each extension with its format.
QStringList IEExtensionsWhere(auto belongs, int TIEExtension::*order = nullptr)
{
    std::vector<TIEExtension> found;
    for (const TIEFormat& format : IEFormats())
        for (const TIEExtension& extension : format.Extensions)
            if (belongs(extension, format))
                found.push_back(extension);
    if (order)
        std::ranges::stable_sort(found, {}, order);
    QStringList names;
    for (const TIEExtension& extension : found)
        names += QString::fromLatin1(extension.Name);
    return names;
}

inline QStringList IEExtensionsOfGroup(int group)
{
    const auto belongs = [=](const TIEExtension& each, const TIEFormat&) { return each.Use == group; };
    return IEExtensionsWhere(belongs, &TIEExtension::PlaceInGroup);
}
