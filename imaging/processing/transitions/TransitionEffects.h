// The styles by which one picture changes into another.
#pragma once

#include "imaging/processing/transitions/EffectFrame.h"

#include <array>

using TEffectProc = void (*)(const TEffectFrame& frame);

struct TTransitionEffect
{
    const char* Name;
    TEffectProc Routine;
};

// Styles count from 1, and are stored by their numbers: style s is entry s - 1.
constexpr int TransitionStyleCount = 176;
constexpr int FadeStyle = 119;
extern const std::array<TTransitionEffect, TransitionStyleCount> TransitionEffects;

// The images have one size and are in Format_RGB32.
void CopyFrame(const QImage& source, QImage& display);
// The whole frame at a progress from 0, which is `start`, to 100, which is `image`. Frames with the same seed have the
// same random pattern.
void DrawTransitionFrame(
    QImage& display, const QImage& start, const QImage& image, int style, int progress, uint32_t seed);
