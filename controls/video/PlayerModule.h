// What the module "player" does: it plays the sound of a film.
#pragma once

#include "controls/video/FilmClock.h"

#include <atomic>

class TIESoundDecoder;

class TIEPlayerModule
{
public:
    static constexpr char ModuleName[] = "player";
    static constexpr char ModulePurpose[] = "Playing video";

    virtual ~TIEPlayerModule() = default;

    // Answers at its end, when it is stopped, and at once where there is nothing to hear it with. As long as it plays,
    // the clock is right by it; it waits where the clock does.
    virtual void PlaySound(TIESoundDecoder& sound, TFilmClock& clock, const std::atomic<bool>& stopped) = 0;
};
