// Calls into libpng, which reports errors by jumping: an error ends the call and is thrown from here, so that no
// exception crosses the library's frames.
#pragma once

#include "imaging/codecs/png/PngEngine.h"

#include <png.h>

#include <cstdio>

class TPngCalls
{
protected:
    TPngCalls() = default;
    TPngCalls(const TPngCalls&) = delete;
    TPngCalls& operator=(const TPngCalls&) = delete;

    // `call` is left by a jump: nothing in it may need a destructor.
    template <typename Call> void Guarded(Call&& call)
    {
        if (setjmp(png_jmpbuf(fPng)))
            throw EIEPngException(fMessage);
        call();
    }

    // The library's error callback. Its error pointer is this object.
    [[noreturn]] static void ErrorCallback(png_structp png, png_const_charp message)
    {
        TPngCalls* self = static_cast<TPngCalls*>(png_get_error_ptr(png));
        std::snprintf(self->fMessage, sizeof(self->fMessage), "%s", message);
        png_longjmp(png, 1);
    }
    static void WarningCallback(png_structp, png_const_charp) { }

    png_structp fPng = nullptr;
    png_infop fInfo = nullptr;
    QIODevice* fStream = nullptr;

private:
    char fMessage[128] = {};
};
