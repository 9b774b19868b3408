#include "imaging/processing/geometry/Flip.h"

#include "imaging/bitmap/Bitmap.h"

TEST(Flip, MirrorsEveryFormatWithItsAlpha)
{
    constexpr int Width = 13, Height = 5;
    for (int format = ie1g; format < IEPixelFormatCount; ++format) {
        TIEBitmap original(Width, Height, TIEPixelFormat(format));
        for (int y = 0; y < Height; ++y)
            for (int x = 0; x < Width; ++x) {
                const auto level = uint8_t((x * 7 + y * 5) % 11 < 5 ? 255 : x + y);
                original.SetPixels(x, y, { level, level, level });
                original.AlphaFillRect(x, y, x, y, x * 16 + y);
            }
        for (const TFlipDir direction : { fdHorizontal, fdVertical, fdNone }) {
            TIEBitmap flipped(original);
            IEFlipBitmap(flipped, direction);
            uint8_t alpha[Width], expectedAlpha[Width];
            for (int y = 0; y < Height; ++y) {
                const int fromY = direction == fdVertical ? Height - 1 - y : y;
                flipped.CopyAlphaRow(y, alpha);
                original.CopyAlphaRow(fromY, expectedAlpha);
                for (int x = 0; x < Width; ++x) {
                    const int fromX = direction == fdHorizontal ? Width - 1 - x : x;
                    ASSERT_EQ(flipped.GetPixels(x, y), original.GetPixels(fromX, fromY))
                        << IEPixelFormatName(TIEPixelFormat(format)) << ' ' << x << ' ' << y;
                    ASSERT_EQ(alpha[x], expectedAlpha[fromX]);
                }
            }
        }
    }
}
