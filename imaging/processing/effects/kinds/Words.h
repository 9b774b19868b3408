// The words that the files of this folder are written in, most of them for the controls of a page.
#pragma once

#include "imaging/processing/effects/EffectKind.h"

namespace EffectWords {

using E = TIEImageEffect;
using C = TEffectControl;

inline QSize SizeOf(const TIEBitmap& bitmap)
{
    return { bitmap.Width(), bitmap.Height() };
}

inline QSize SizeOf(TZidarUdProc& proc)
{
    return SizeOf(proc.IEBitmap());
}

// ---- Pages

constexpr char HintToSeeDetails[] = "Best judged at 100 %: double-click a picture.";

inline C Slider(
    const QString& caption, TEffectValue value, double least, double most, const QString& suffix = {}, int decimals = 0)
{
    return { C::Slider, caption, std::move(value), least, most, C::Plain, decimals, suffix };
}

inline C Pixels(const QString& caption, TEffectValue value, C::TScale scale, double least = 0, double most = 1)
{
    return { C::Slider, caption, std::move(value), least, most, scale, 0, " px" };
}

inline C Check(const QString& caption, TEffectValue value)
{
    return { C::Check, caption, std::move(value) };
}

inline C Color(const QString& caption, TEffectValue value)
{
    return { C::Color, caption, std::move(value) };
}

inline C Choice(const QString& caption, TEffectValue value, const QStringList& namesByNumber)
{
    C control = { C::Choice, caption, std::move(value) };
    for (const QString& name : namesByNumber)
        control.Choices.emplace_back(name, double(control.Choices.size()));
    return control;
}

inline C Beside(C control)
{
    control.Beside = true;
    return control;
}

inline C Fine(C control)
{
    control.Fine = true;
    return control;
}

inline C Tinted(const QList<QColor>& gradient, C control)
{
    control.Gradient = gradient;
    return control;
}

inline C When(TEffectCondition shown, C control)
{
    control.Shown = std::move(shown);
    return control;
}

template <typename T, typename Parameters, typename... Values>
TEffectCondition Is(T Parameters::*field, Values... values)
{
    return [=](const E& e) { return ((e.*field == values) || ...); };
}

inline TEffectValue Percent(double E::*fraction)
{
    return { [=](const E& e) { return e.*fraction * 100; }, [=](E& e, double value) { e.*fraction = value / 100; } };
}

inline TEffectValue Transparent(TColor E::*color)
{
    return { [=](const E& e) { return e.*color == clNone; },
        [=](E& e, double on) { e.*color = on != 0 ? clNone : clBlack; } };
}

inline const QList<QColor> Grays = { Qt::black, Qt::white },
                           Saturations = { QColor(150, 150, 150), QColor(235, 70, 60) };

inline QList<QColor> Hues(int first)
{
    QList<QColor> hues;
    for (int degrees = 0; degrees <= 360; degrees += 60)
        hues += QColor::fromHsv((first + degrees) % 360, 190, 235);
    return hues;
}

// ---- Texts

inline QString When(bool condition, const QString& text)
{
    return condition ? text : QString();
}

inline QString Joined(QStringList parts, const QString& separator)
{
    parts.removeAll(QString());
    return parts.join(separator);
}

} // namespace EffectWords

using namespace EffectWords;
