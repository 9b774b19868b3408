#include "imaging/io/metadata/ExifTagTables.h"

#include <algorithm>

namespace {

using T = TIOEXIFFields;

constexpr int OwnedElsewhere[] = { 254, 255, 256, 257, 258, 259, 262, 266, 273, 277, 278, 279, 284, 317, 320, 322, 323,
    324, 325, 330, 338, 339, 347, 512, 513, 514, 515, 519, 520, 521, 530, 700, 33723, 34377, tagExifIFD, 34675,
    tagGPSIFD, tagMakerNote, 37724, tagInteropIFD, 59932 }; // the last is padding

constexpr int ImageFields[] = { tagOrientation, tagXResolution, tagYResolution, tagResolutionUnit, tagWhitePoint,
    tagPrimaryChromaticities, tagYCbCrCoefficients, tagReferenceBlackWhite, tagRatingPercent };
constexpr int ExifFields[] = { tagISOSpeedRatings, tagSubjectArea, tagUserComment, tagSubjectLocation };

using TTags = std::vector<int>;

template <typename Table> void AddTags(TTags& tags, const Table& table)
{
    for (const auto& entry : table)
        tags.push_back(entry.Tag);
}

std::array<TTags, 5> MakeFieldTags()
{
    TTags image(std::begin(ImageFields), std::end(ImageFields));
    AddTags(image, IEImageTexts);
    AddTags(image, IEImageWideTexts);
    AddTags(image, IEImageNumbers);
    TTags exif(std::begin(ExifFields), std::end(ExifFields));
    AddTags(exif, IEExifNumbers());
    AddTags(exif, IEPlainExifNumbers);
    AddTags(exif, IEExifTexts);
    AddTags(exif, IEExifVersions);
    TTags gps = { tagGPSVersionID, tagGPSAltitudeRef };
    AddTags(gps, IEGPSTexts);
    AddTags(gps, IEGPSMiniTexts);
    AddTags(gps, IEGPSValues);
    for (const TGPSValue& value : IEGPSValues)
        if (value.RefTag)
            gps.push_back(value.RefTag);
    std::array<TTags, 5> all = { image, exif, gps, { tagInteropIndex, tagInteropVersion }, {} };
    for (TTags& tags : all)
        std::ranges::sort(tags);
    return all;
}

} // namespace

const std::array<TGPSValue, 12> IEGPSValues = { {
    { 1, &T::EXIF_GPSLatitudeRef, 2,
        { &T::EXIF_GPSLatitudeDegrees, &T::EXIF_GPSLatitudeMinutes, &T::EXIF_GPSLatitudeSeconds } },
    { 3, &T::EXIF_GPSLongitudeRef, 4,
        { &T::EXIF_GPSLongitudeDegrees, &T::EXIF_GPSLongitudeMinutes, &T::EXIF_GPSLongitudeSeconds } },
    { 0, nullptr, tagGPSAltitude, { &T::EXIF_GPSAltitude } },
    { 0, nullptr, tagGPSTimeStamp,
        { &T::EXIF_GPSTimeStampHour, &T::EXIF_GPSTimeStampMinute, &T::EXIF_GPSTimeStampSecond } },
    { 0, nullptr, 11, { &T::EXIF_GPSDOP } },
    { 12, &T::EXIF_GPSSpeedRef, 13, { &T::EXIF_GPSSpeed } },
    { 14, &T::EXIF_GPSTrackRef, 15, { &T::EXIF_GPSTrack } },
    { 16, &T::EXIF_GPSImgDirectionRef, 17, { &T::EXIF_GPSImgDirection } },
    { 19, &T::EXIF_GPSDestLatitudeRef, 20,
        { &T::EXIF_GPSDestLatitudeDegrees, &T::EXIF_GPSDestLatitudeMinutes, &T::EXIF_GPSDestLatitudeSeconds } },
    { 21, &T::EXIF_GPSDestLongitudeRef, 22,
        { &T::EXIF_GPSDestLongitudeDegrees, &T::EXIF_GPSDestLongitudeMinutes, &T::EXIF_GPSDestLongitudeSeconds } },
    { 23, &T::EXIF_GPSDestBearingRef, 24, { &T::EXIF_GPSDestBearing } },
    { 25, &T::EXIF_GPSDestDistanceRef, 26, { &T::EXIF_GPSDestDistance } },
} };

bool IEHasExifField(TIEExifEntry::TDirectory directory, int tag)
{
    static const std::array<TTags, 5> fields = MakeFieldTags();
    return std::ranges::binary_search(fields[directory], tag);
}

bool IEDescribesRawData(int tag)
{
    constexpr int FirstOfTIFF = 254; // makers number their own from 1
    constexpr int ColorPattern[] = { 33421, 33422 }, StandardID = 37398; // of TIFF/EP, which is the ancestor of DNG
    constexpr int FirstOfMakers = 50648, LastOfDNG = 52600; // DNG begins at 50706
    return tag < FirstOfTIFF || tag == ColorPattern[0] || tag == ColorPattern[1] || tag == StandardID
        || (tag >= FirstOfMakers && tag <= LastOfDNG);
}

bool IEIsOwnedElsewhere(TIEExifEntry::TDirectory directory, int tag)
{
    const bool hasSmallTags = directory == TIEExifEntry::GPS || directory == TIEExifEntry::Interop;
    return !hasSmallTags && std::ranges::binary_search(OwnedElsewhere, tag);
}
