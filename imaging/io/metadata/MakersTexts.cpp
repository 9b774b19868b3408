#include "imaging/io/metadata/MakersTexts.h"

#include "imaging/io/params/IOParams.h"
#include "imaging/io/tiff/TagsHandler.h"

namespace {

struct TMakersTags
{
    QByteArrayView Signature; // at the start of the note
    std::span<const int> Tags;
};

constexpr int PanasonicFaces[] = { 0x61 }, FujifilmFaces[] = { 0x4282 };
constexpr TMakersTags TagsOfPeople[] = { { "Panasonic", PanasonicFaces }, { "FUJIFILM", FujifilmFaces } };

constexpr int PanasonicPlaces[] = { 0x67, 0x69, 0x6B, 0x6D, 0x6F, 0x80 }; // from the country to the landmark
constexpr int NikonPlaces[] = { 0x39 };
constexpr TMakersTags TagsOfPlaces[] = { { "Panasonic", PanasonicPlaces }, { "Nikon", NikonPlaces } };

// The note stands in the block that it was read from, too.
void Forget(TIOParams& params, std::span<const TMakersTags> makers)
{
    TIETagsHandler& note = *params.EXIF_MakerNote;
    const QByteArray old = note.UnparsedData();
    const auto maker =
        std::ranges::find_if(makers, [&old](const TMakersTags& each) { return old.startsWith(each.Signature); });
    if (maker == makers.end())
        return;
    const QByteArray bytes = note.BytesWithout(maker->Tags);
    if (const auto place = qsizetype(note.Position()); params.EXIF_Block.mid(place, old.size()) == old)
        params.EXIF_Block.replace(place, old.size(), bytes);
    note.SetBytes(bytes);
}

} // namespace

void IEForgetMakersPeople(TIOParams& params)
{
    Forget(params, TagsOfPeople);
}

void IEForgetMakersPlace(TIOParams& params)
{
    Forget(params, TagsOfPlaces);
}
