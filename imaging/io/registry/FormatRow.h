// What a row of the table in Formats.h can say.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/io/registry/ParamTypes.h"

#include <climits>
#include <initializer_list>
#include <string_view>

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
inline constexpr TIEFormatContents iehPages = 1 << 19; // or frames, or sizes; whether we write them, IEMIOCanSave tells
inline constexpr TIEFormatContents iehDelays = 1 << 20; // of frames
inline constexpr TIEFormatContents iehLayers = 1 << 21; // or objects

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
    int LargestSide = INT_MAX; // what is larger is written in this size
    int MostColors = INT_MAX; // of one picture; others become the nearest
    TIEFormatContents Holds = 0;
    bool IsLossy = false; // what comes from such a file has lost its finest detail already

    bool HoldsOneOf(TIEFormatContents contents) const { return Holds & contents; }
};
