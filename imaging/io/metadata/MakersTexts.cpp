#include "imaging/io/metadata/MakersTexts.h"

#include "imaging/io/params/IOParams.h"
#include "imaging/io/tiff/TagsHandler.h"

#include <QtEndian>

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

// Of the cameras that tell it. For each there are a name, the middle and the size in a picture 320 pixels wide, an age.
std::vector<QRectF> IEMakersFaces(const TIOParams& params, QSize size)
{
    constexpr qsizetype First = 4, Length = 48, Place = 20, PlaceLength = 8;
    constexpr double Width = 320;
    std::vector<QRectF> faces;
    if (!params.EXIF_MakerNote->UnparsedData().startsWith(TagsOfPeople[0].Signature))
        return faces;
    const QByteArray data = params.EXIF_MakerNote->GetRawData(PanasonicFaces[0]);
    for (qsizetype face = First; face + Place + PlaceLength <= data.size(); face += Length) {
        const auto number = [&](int i) {
            return qFromLittleEndian<uint16_t>(data.constData() + face + Place + 2 * i) * size.width() / Width;
        };
        if (data[face] != 0)
            faces.emplace_back(number(0) - number(2) / 2, number(1) - number(3) / 2, number(2), number(3));
    }
    return faces;
}

void IEForgetMakersPlace(TIOParams& params)
{
    Forget(params, TagsOfPlaces);
}
