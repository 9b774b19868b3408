// One channel of an image as a gray picture, and an image made of such pictures. A picture is ie8g where that is asked
// for, else ie24RGB with three equal bytes. Outputs that are nullptr aren't made.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/processing/pixels/Area.h"

#include <array>
#include <memory>

// Of any format; answers each channel's mean in percent. Alpha is the fourth byte, and 0 where there is none.
// An empty image raises "Invalid Source".
std::array<double, 4> IEGetRGBChannels(const TIEBitmap& image, TIEBitmap* red, TIEBitmap* green, TIEBitmap* blue,
    TIEBitmap* alpha, TIEPixelFormat format, const TIEProgressEvent& onProgress = {});
std::unique_ptr<TIEBitmap> IEGetRGBChannel(const TIEBitmap& image, TIEChannel channel, double& percent,
    TIEPixelFormat format, const TIEProgressEvent& onProgress = {});

// Of ie24RGB and ie32RGB; false or nullptr for others. Components are numbered in the order of the name; any other
// number is the hue, or K. The levels of CMYK are those that ieCMYK stores: white is no ink.
bool IEGetHSVChannels(const TIEBitmap& image, TIEBitmap* hue, TIEBitmap* saturation, TIEBitmap* value,
    const TIEProgressEvent& onProgress = {});
std::unique_ptr<TIEBitmap> IEGetHSVChannel(
    const TIEBitmap& image, int channel, const TIEProgressEvent& onProgress = {});
bool IEGetCMYKChannels(const TIEBitmap& image, TIEBitmap* c, TIEBitmap* m, TIEBitmap* y, TIEBitmap* k,
    const TIEProgressEvent& onProgress = {});
std::unique_ptr<TIEBitmap> IEGetCMYKChannel(
    const TIEBitmap& image, int channel, const TIEProgressEvent& onProgress = {});

// The target gets the pictures' size, and keeps its alpha where that is its own. Raises "Bitmaps are not same size".
void IESetFromRGBChannels(TIEBitmap& target, const TIEBitmap& red, const TIEBitmap& green, const TIEBitmap& blue,
    const TIEProgressEvent& onProgress = {});
void IESetRGBChannel(TIEBitmap& target, TIEChannel channel, const TIEBitmap& picture, bool resample,
    const TIEProgressEvent& onProgress = {});
