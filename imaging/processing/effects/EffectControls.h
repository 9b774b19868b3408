// The page of an effect in the previews dialog as data: which controls it has, and what they stand for.
#pragma once

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/effects/ImageEffect.h"

#include <QColor>

using TEffectCondition = std::function<bool(const TIEImageEffect&)>;

// A parameter as a number, whatever its type.
struct TEffectValue
{
    using TGet = std::function<double(const TIEImageEffect&)>;
    using TSet = std::function<void(TIEImageEffect&, double)>;

    TEffectValue(TGet get, TSet set)
        : Get(std::move(get))
        , Set(std::move(set))
    { }
    template <typename T, typename Parameters>
    TEffectValue(T Parameters::*field)
        : Get([field](const TIEImageEffect& effect) { return double(effect.*field); })
        , Set([field](TIEImageEffect& effect, double value) {
            effect.*field = std::is_floating_point_v<T> ? T(value) : T(IERound(value));
        })
    { }

    TGet Get;
    TSet Set;
};

struct TEffectControl
{
    enum TKind : uint8_t { Slider, Check, Choice, Color, Shape };
    enum TScale : uint8_t { Plain, ImageWidths, ImageHeights }; // what the range counts in

    TKind Kind;
    QString Caption;
    TEffectValue Value;

    double Least = 0, Most = 0;
    TScale Scale = Plain;
    int Decimals = 0;
    QString Suffix = {};
    bool Fine = false; // around the neutral value
    QList<QColor> Gradient = {};
    QString LeastText = {}; // shown in place of the least value
    QList<std::pair<QString, double>> Choices = {};

    TEffectCondition Shown = {}; // absent: always
    bool Beside = false; // the control before it
};

using TEffectControls = std::vector<TEffectControl>;

// A drag on the source, in its pixels.
struct TEffectDrag
{
    QPoint From, To;
    int Reach; // what counts as hit
    bool Adds; // Shift is held
};
