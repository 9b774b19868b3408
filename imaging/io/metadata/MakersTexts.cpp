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

constexpr int PanasonicFaces = 0x61; // with their places

constexpr int PanasonicPeople[] = { 0x66 }, FujifilmPeople[] = { 0x4282 }; // a baby or a pet; known faces
constexpr TMakersTags TagsOfPeople[] = { { "Panasonic", PanasonicPeople }, { "FUJIFILM", FujifilmPeople } };
constexpr int PanasonicNames[] = { PanasonicFaces, PanasonicPeople[0] };
constexpr TMakersTags TagsOfNames[] = { { "Panasonic", PanasonicNames }, { "FUJIFILM", FujifilmPeople } };

constexpr int PanasonicPlaces[] = { 0x67, 0x69, 0x6B, 0x6D, 0x6F, 0x80 }; // from the country to the landmark
constexpr int NikonPlaces[] = { 0x39 };
constexpr TMakersTags TagsOfPlaces[] = { { "Panasonic", PanasonicPlaces }, { "Nikon", NikonPlaces } };

std::span<const int> TagsOf(const TIOParams& params, std::span<const TMakersTags> makers)
{
    const QByteArray& note = params.EXIF_MakerNote->UnparsedData();
    const auto maker =
        std::ranges::find_if(makers, [&note](const TMakersTags& each) { return note.startsWith(each.Signature); });
    return maker == makers.end() ? std::span<const int>() : maker->Tags;
}

// The note stands in the block that it was read from, too.
void SetValue(TIOParams& params, int tag, const QByteArray& value)
{
    TIETagsHandler& note = *params.EXIF_MakerNote;
    const QByteArray old = note.UnparsedData();
    note.SetValue(tag, value);
    if (const auto place = qsizetype(note.Position()); params.EXIF_Block.mid(place, old.size()) == old)
        params.EXIF_Block.replace(place, old.size(), note.UnparsedData());
}

void Forget(TIOParams& params, std::span<const TMakersTags> makers)
{
    for (const int tag : TagsOf(params, makers))
        SetValue(params, tag, QByteArray(params.EXIF_MakerNote->TagLength(tag), '\0'));
}

// Their number, then for each a name, the middle and the size in a picture 320 pixels wide, and an age.
struct TFaceList
{
    static constexpr qsizetype First = 4, Length = 48, Place = 20, PlaceLength = 8;
    static constexpr double Width = 320;

    explicit TFaceList(const TIOParams& params)
    {
        if (params.EXIF_MakerNote->UnparsedData().startsWith("Panasonic"))
            Data = params.EXIF_MakerNote->GetRawData(PanasonicFaces);
        for (qsizetype at = First; at + Place + PlaceLength <= Data.size(); at += Length)
            if (Data[at] != 0)
                Faces += Data.mid(at, Length);
    }

    static QRectF PlaceOf(const QByteArray& face, QSize size)
    {
        const auto number = [&](int i) {
            return qFromLittleEndian<uint16_t>(face.constData() + Place + 2 * i) * size.width() / Width;
        };
        return { number(0) - number(2) / 2, number(1) - number(3) / 2, number(2), number(3) };
    }

    QByteArray Data;
    QByteArrayList Faces;
};

} // namespace

std::vector<QRectF> IEMakersFaces(const TIOParams& params, QSize size)
{
    std::vector<QRectF> places;
    for (const QByteArray& face : TFaceList(params).Faces)
        places.push_back(TFaceList::PlaceOf(face, size));
    return places;
}

void IEForgetMakersFaces(TIOParams& params, QSize size, const std::function<bool(const QRectF& face)>& goes)
{
    TFaceList list(params);
    if (list.Faces.removeIf([&](const QByteArray& face) { return goes(TFaceList::PlaceOf(face, size)); }) == 0)
        return;
    QByteArray data = list.Data.first(TFaceList::First) + list.Faces.join();
    qToLittleEndian(uint16_t(list.Faces.size()), data.data());
    data.resize(list.Data.size(), '\0');
    SetValue(params, PanasonicFaces, data);
}

void IEForgetMakersPeople(TIOParams& params)
{
    Forget(params, TagsOfPeople);
}

void IEForgetOwner(TIOParams& params)
{
    constexpr int CanonOwner = 9; // Canon's notes have no signature
    params.EXIF_CameraOwnerName.clear();
    if (params.EXIF_Make.startsWith("Canon"))
        SetValue(params, CanonOwner, QByteArray(params.EXIF_MakerNote->TagLength(CanonOwner), '\0'));
}

void IETakeMakersPeople(TIOParams& params, const TIOParams& before, const TIOParams& saved)
{
    const std::span<const int> tags = TagsOf(params, TagsOfNames);
    const auto isAsSaved = [&](int tag) {
        return params.EXIF_MakerNote->GetRawData(tag) == saved.EXIF_MakerNote->GetRawData(tag);
    };
    if (std::ranges::all_of(tags, isAsSaved))
        for (const int tag : tags)
            SetValue(params, tag, before.EXIF_MakerNote->GetRawData(tag));
}

void IEForgetMakersPlace(TIOParams& params)
{
    Forget(params, TagsOfPlaces);
}
