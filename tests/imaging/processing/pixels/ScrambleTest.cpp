#include "imaging/processing/pixels/Scramble.h"

#include "imaging/bitmap/Exception.h"
#include "tests/support/Pictures.h"

#include <numeric>

TEST(Scramble, KeepsItsFormat)
{
    std::array<uint8_t, 16> key;
    std::iota(key.begin(), key.end(), 1);
    for (const auto& [algorithm, secondRow] :
        { std::pair(ieeaTEA, "7232a3a126e820c56d6f6d"), { ieeaTEA2, "eb42008cfabfaf236d6f6d" } }) {
        TIEBitmap bitmap(11, 2, ie8g);
        std::iota(bitmap.Scanline(1), bitmap.Scanline(1) + 11, 100);
        IEScramble(bitmap, key, algorithm);
        EXPECT_EQ(QByteArray(bitmap.Scanline<char>(1), 11).toHex(), secondRow);
    }
    EXPECT_EQ(QByteArray(reinterpret_cast<const char*>(IEScrambleKeyOf("key").data()), 16).toHex(),
        "3f9415355f9e9f34ff0762f56f64bc33");
}

TEST(Scramble, IsUndoneInEveryFormatWithTheAlpha)
{
    for (const TIEEncryptionAlgorithm algorithm : { ieeaTEA, ieeaTEA2 }) {
        for (int format = ie1g; format < IEPixelFormatCount; ++format) {
            const TIEBitmap source = NoisyPicture(181, 3, TIEPixelFormat(format), true);
            TIEBitmap bitmap = source;
            IEScramble(bitmap, IEScrambleKeyOf("key"), algorithm);
            EXPECT_FALSE(SamePicture(bitmap, source));
            IEUnscramble(bitmap, IEScrambleKeyOf("key"), algorithm);
            EXPECT_TRUE(SamePicture(bitmap, source));
            EXPECT_THROW(IEScramble(bitmap, std::array<uint8_t, 15>(), algorithm), EIEException);
        }
    }
}
