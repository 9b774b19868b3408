// An image taken apart into its channels, and put together again.
#include "imaging/processing/engine/Proc.h"

#include "imaging/processing/colour/Channels.h"
#include "imaging/processing/pixels/PixelMaps.h"

std::unique_ptr<TIEBitmap> TZidarUdProc::GetRGBChannel(TIEChannel channel, double& percent, TIEPixelFormat format)
{
    std::unique_ptr<TIEBitmap> picture;
    AnalyseImage({}, [&](const TIEBitmap& image, const TIEArea&) {
        picture = IEGetRGBChannel(image, channel, percent, format, OnProgress);
    });
    return picture;
}

std::unique_ptr<TIEBitmap> TZidarUdProc::GetRGBChannel(TIEChannel channel, TIEPixelFormat format)
{
    double percent = 0;
    return GetRGBChannel(channel, percent, format);
}

std::unique_ptr<TIEBitmap> TZidarUdProc::GetRGBChannel(int byte)
{
    return GetRGBChannel(byte == 0 ? iecBlue : byte == 1 ? iecGreen : iecRed, ie24RGB);
}

void TZidarUdProc::GetRGBChannel(TIEBitmap* red, TIEBitmap* green, TIEBitmap* blue, TIEPixelFormat format)
{
    GetRGBChannel(red, green, blue, nullptr, format);
}

void TZidarUdProc::GetRGBChannel(
    TIEBitmap* red, TIEBitmap* green, TIEBitmap* blue, TIEBitmap* alpha, TIEPixelFormat format)
{
    AnalyseImage({}, [&](const TIEBitmap& image, const TIEArea&) {
        IEGetRGBChannels(image, red, green, blue, alpha, format, OnProgress);
    });
}

std::unique_ptr<TIEBitmap> TZidarUdProc::GetHSVChannel(int channel)
{
    std::unique_ptr<TIEBitmap> picture;
    AnalyseImage(IEColorFormats,
        [&](const TIEBitmap& image, const TIEArea&) { picture = IEGetHSVChannel(image, channel, OnProgress); });
    return picture;
}

void TZidarUdProc::GetHSVChannel(TIEBitmap* hue, TIEBitmap* saturation, TIEBitmap* value)
{
    AnalyseImage(IEColorFormats,
        [&](const TIEBitmap& image, const TIEArea&) { IEGetHSVChannels(image, hue, saturation, value, OnProgress); });
}

std::unique_ptr<TIEBitmap> TZidarUdProc::GetCMYKChannels(int channel)
{
    std::unique_ptr<TIEBitmap> picture;
    AnalyseImage(IEColorFormats,
        [&](const TIEBitmap& image, const TIEArea&) { picture = IEGetCMYKChannel(image, channel, OnProgress); });
    return picture;
}

void TZidarUdProc::GetCMYKChannels(TIEBitmap* c, TIEBitmap* m, TIEBitmap* y, TIEBitmap* k)
{
    AnalyseImage(IEColorFormats,
        [&](const TIEBitmap& image, const TIEArea&) { IEGetCMYKChannels(image, c, m, y, k, OnProgress); });
}

void TZidarUdProc::SetFromRGBChannels(const TIEBitmap& red, const TIEBitmap& green, const TIEBitmap& blue)
{
    ProcessWholeImage("Adjust RGB", ieopSetFromRGBChannels, ietProcessing,
        [&](TIEBitmap& bitmap) { IESetFromRGBChannels(bitmap, red, green, blue, OnProgress); });
}

void TZidarUdProc::SetFromRGBChannels(TIEChannel channel, const TIEBitmap& picture)
{
    ProcessWholeImage("Adjust RGB", ieopSetFromRGBChannels, ietProcessing,
        [&](TIEBitmap& bitmap) { IESetRGBChannel(bitmap, channel, picture, false, OnProgress); });
}
