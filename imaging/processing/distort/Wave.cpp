#include "imaging/processing/distort/Wave.h"

#include "imaging/processing/pixels/Bilinear.h"

#include <cmath>
#include <numbers>

namespace {

// A place beyond the edge keeps its fraction and moves to the last pair of pixels.
void Split(double place, int size, int& pixel, double& fraction)
{
    const auto whole = int64_t(place);
    pixel = int(std::max<int64_t>(std::min<int64_t>(whole, size - 2), 0));
    fraction = place - double(whole) + (place < double(whole));
}

} // namespace

void IEWave(
    TIEBitmap& bitmap, int amplitude, int waveLength, int phase, bool reflective, const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty() || !bitmap.CheckFormat_Exception(IEWaveFormats) || amplitude == 0 || waveLength == 0)
        return;
    const int width = bitmap.Width(), height = bitmap.Height();
    const double aspectX = std::max(double(height) / width, 1.0), aspectY = std::max(double(width) / height, 1.0);
    const double centreX = (width - 1) / 2.0, centreY = (height - 1) / 2.0;
    const double startAngle = phase * std::numbers::pi / 180, anglePerPixel = std::numbers::pi / waveLength;
    IESampleImage(bitmap, width, height, onProgress, [=](int y, TIEPlace* places) {
        const double dy = (y - centreY) * aspectY;
        for (int left = 0, right = width - 1; left <= right; ++left, --right) { // the rings are symmetric
            const double dx = (left - centreX) * aspectX;
            const double sine = std::sin(startAngle + std::sqrt(dx * dx + dy * dy) * anglePerPixel);
            const double swing = (reflective ? std::abs(sine) : sine) * amplitude, shiftX = swing / aspectX;
            TIEPlace place;
            Split(reflective ? centreY + swing * (y - centreY) : y + swing / aspectY, height, place.Y, place.Down);
            for (const int x : { left, right }) {
                Split(reflective ? centreX + swing * (x - centreX) : x + shiftX, width, place.X, place.Across);
                places[x] = place;
            }
        }
    }).SwitchTo(bitmap);
}
