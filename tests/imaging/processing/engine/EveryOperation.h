// What holds for every operation of the engine, on images of one pixel, one row and one column, in every pixel format,
// with alpha and under a selection: that hidden colours don't count and no side is special, too. A file lists its
// operations in a TEveryOperation; each becomes the test EveryOperation.<name>.
#pragma once

#include "imaging/processing/engine/Proc.h"

#include <initializer_list>

enum class TReach : uint8_t {
    Selection, // changes selected pixels only
    SelectionBox, // changes nothing outside the selection's bounding box
    WholeImage, // may change everything, the size too
    Nothing // an analysis: neither the image nor the undo list changes
};

enum TOperationTrait : uint8_t {
    WithoutUndo = 1, // changes the image without an undo entry
    ByChance = 2, // two runs differ
    TwoUndoEntries = 8,
    MayChangeNothing = 4, // even on a colourful picture
    MakesPictures = 16, // to work with: the test's own, which need memory too
    Uncovers = 32, // changes transparency, and so shows what colours lie beneath
    Directed = 64 // one side is special: its parameters name it, or it goes through the pixels in an order
};

struct TOperationCase
{
    const char* Name;
    TReach Reach;
    std::function<void(TZidarUdProc&)> Run;
    int Traits = 0;
};

struct TEveryOperation
{
    TEveryOperation(std::initializer_list<TOperationCase> cases);
};
