#include "imaging/io/metadata/MakersTexts.h"

#include "imaging/io/params/IOParams.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "imaging/io/tiff/TagsHandler.h"

#include <gtest/gtest.h>

TEST(MakersTexts, PeopleAndPlacesGoAndTheRestStays)
{
    constexpr uint32_t Place = 100;
    constexpr QByteArrayView Signature("Panasonic\0\0\0", 12);
    const auto noteWith = [&](const QByteArray& baby, const QByteArray& city) {
        TIETIFFIFDWriter note;
        note.WriteString(0x25, "A serial number");
        note.WriteArrayOfByte(0x66, ttUndefined, baby);
        note.WriteArrayOfByte(0x6D, ttUndefined, city);
        return Signature.toByteArray() + note.Layout(Place + uint32_t(Signature.size()));
    };
    const QByteArray baby = "Ann, a baby", city = "Ulm", none(baby.size(), '\0');
    const QByteArray before(Place, 'x'), after = "what follows";
    TIOParams params;
    ASSERT_TRUE(params.EXIF_MakerNote->ReadFromBuffer(noteWith(baby, city), Place, true));
    params.EXIF_Block = before + noteWith(baby, city) + after;

    IEForgetMakersPeople(params);
    EXPECT_EQ(params.EXIF_MakerNote->UnparsedData(), noteWith(none, city));
    EXPECT_EQ(params.EXIF_Block, before + noteWith(none, city) + after);
    IEForgetMakersPlace(params);
    EXPECT_EQ(params.EXIF_MakerNote->UnparsedData(), noteWith(none, QByteArray(city.size(), '\0')));

    ASSERT_TRUE(params.EXIF_MakerNote->ReadFromBuffer(noteWith(baby, city), Place + 20, true));
    IEForgetMakersPeople(params);
    EXPECT_EQ(params.EXIF_MakerNote->UnparsedData(), noteWith(baby, city)) << "others have moved it, who knows whence";
}
