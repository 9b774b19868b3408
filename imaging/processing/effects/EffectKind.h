// All that one kind of effect is: its texts, its parameters, what it does to a picture, and its page in the previews
// dialog. What a kind leaves out is as most of them have it.
#pragma once

#include "imaging/processing/effects/EffectControls.h"
#include "imaging/processing/effects/EffectFields.h"
#include "imaging/processing/engine/Proc.h"

#include <QTransform>

// What makes lengths of a picture those of its reduced copy.
struct TIEReduction
{
    double Scale;
    QSize Size; // of the copy

    // Scales them all, and tells whether the first is still there. The -1 that stands for a default stays.
    bool operator()(auto&... lengths) const
    {
        ((lengths = lengths == -1 ? -1 : IERound(lengths * Scale)), ...);
        return std::get<0>(std::tie(lengths...)) != 0;
    }
};

struct TIEEffectKind
{
    using E = TIEImageEffect;
    enum TOffer : uint8_t { Nowhere, Adjustments, Effects }; // the command of editors that shows its page

    TPreviewEffect Operation;
    const char *Code, *Name; // three letters, and what users read
    TIEEffectFields (*Fields)(E& e);
    // Calls an operation, or ProcessSelection with work that only this effect does. False: nothing was applied.
    bool (*Apply)(TZidarUdProc& proc, const E& e);
    TEffectControls (*Page)() = [] { return TEffectControls(); };
    TOffer Offer = Nowhere;
    int E::*Method = nullptr; // the parameter that chooses between several, where it has them

    // ---- Texts
    QString (*UserText)(const E& e) = [](const E&) { return QString(); }; // empty: the name
    QString (*LogText)(const E& e) = [](const E&) { return QString(); }; // with {keys}; empty: as users read it
    const char* LineKeys = nullptr; // where the line has not just the fields in their order
    int (*UnusedKeys)(const E& e) = [](const E&) { return 0; }; // that the line leaves out at its end

    // ---- What it does to size and selection
    bool (*ChangesOutline)(const E& e) = [](const E&) { return false; }; // and so works on the whole picture
    bool ChangesProportions = false;
    bool NeedsAllChannels = false; // isn't offered where a view shows a single one
    QTransform (*PictureMove)(const E& e, QSize before, QSize after) = [](const E&, QSize, QSize) {
        return QTransform(); // where the picture's points are then
    };

    // ---- Drafts
    // How far around a pixel it looks; none where it needs the whole image or its coordinates.
    std::optional<double> (*Reach)(const E& e) = [](const E&) { return std::optional<double>(); };
    // Makes it do to a reduced copy what it did to the image; false where it works on details that the copy lacks.
    bool (*Reduce)(E& e, const TIEReduction& reduction) = [](E&, const TIEReduction&) { return true; };

    // ---- The page
    // Brings the parameters in line with each other and the image; what differs from `before` is what the user wants.
    void (*Settle)(E& e, const E& before, QSize image) = [](E&, const E&, QSize) {};
    const char* (*Hint)(const E& e) = [](const E&) { return ""; };
    // Dragging on the source changes it, from what it was at the press.
    bool (*HasTool)(const E& e) = [](const E&) { return false; };
    void (*Drag)(E& e, const TIEBitmap& source, const TEffectDrag& drag) = nullptr;
    void (*PaintMarks)(QPainter& painter, const E& e, QSize image) = [](QPainter&, const E&, QSize) {};
};

const TIEEffectKind& IEKindOf(TPreviewEffect effect); // raises EIEException for what is none
std::span<const TIEEffectKind* const> IEEffectKinds(); // but for peAll, in the order of their pages
TPreviewEffects IEEffectsWhere(const std::function<bool(const TIEEffectKind&)>& condition);
