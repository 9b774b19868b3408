#include "imaging/bitmap/PixelStore.h"

#include <utility>

TEST(PixelStore, GivesZeroedMemoryOfEverySizeToTheLastByte)
{
    for (const size_t size : { size_t(1), size_t(4096), size_t(8) << 20, (size_t(9) << 20) + 12345 })
        for (const TIELocation location : { ieMemory, ieFile }) {
            TIEPixelStore store;
            ASSERT_TRUE(store.Allocate(size, location));
            EXPECT_EQ(store.Location(), location);
            EXPECT_EQ(store.Data()[0] + store.Data()[size / 2] + store.Data()[size - 1], 0);
            store.Data()[size - 1] = 7;
            TIEPixelStore other = std::move(store);
            EXPECT_EQ(other.Data()[size - 1], 7);
            EXPECT_EQ(other.Location(), location);
        }
    TIEPixelStore store;
    EXPECT_FALSE(store.Allocate(~size_t(0) - 5, ieMemory));
    EXPECT_EQ(store.Data(), nullptr);
}
