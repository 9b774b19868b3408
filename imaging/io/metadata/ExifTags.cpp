#include "imaging/io/metadata/ExifTags.h"

#include "imaging/io/metadata/ExifEntries.h"
#include "imaging/io/metadata/ExifTagTables.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/tiff/IfdReader.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "imaging/io/tiff/TagsHandler.h"
#include "platform/ByteReader.h"

#include <cmath>
#include <limits>

namespace {

using T = TIOEXIFFields;
using TDirectory = TIEExifEntry::TDirectory;

constexpr double Missing = std::numeric_limits<double>::quiet_NaN();
constexpr qsizetype VersionSize = 4;
const QByteArray DefaultExifVersion = "0230"; // where the record names none: the standard wants one

bool IsSignedValue(int tag)
{
    return tag == tagShutterSpeed || tag == tagBrightness || tag == tagExposureBias;
}

// ---- Reading

int ToInt(int64_t value)
{
    return int(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
}

// The field keeps its value when the tag is absent.
bool ReadNumber(const TIETIFFIFDReader& ifd, const TIEExifNumber& number, T& exif)
{
    const double value = IsSignedValue(number.Tag) ? ifd.ReadRational(number.Tag, 0, Missing)
                                                   : ifd.ReadURational(number.Tag, 0, Missing);
    if (std::isnan(value))
        return false;
    if (const auto* real = std::get_if<double T::*>(&number.Field))
        exif.** real = value;
    else
        exif.*std::get<int T::*>(number.Field) = ToInt(std::llround(std::clamp(value, -2e9, 2e9)));
    return true;
}

template <typename Number, size_t N> void ReadArray(const TIETIFFIFDReader& ifd, int tag, std::array<Number, N>& values)
{
    for (size_t i = 0; i < N; ++i)
        values[i] = Number(ifd.ReadURational(tag, int64_t(i), double(values[i])));
}

template <size_t N> void ReadTexts(const TIETIFFIFDReader& ifd, const TTextTag (&texts)[N], T& exif)
{
    for (const TTextTag& text : texts)
        exif.*text.Field = ifd.ReadString(text.Tag);
}

void ReadResolution(const TIETIFFIFDReader& page, TIOParams& params)
{
    // From here on in inches, as it is written.
    const double scale = page.ReadInteger(tagResolutionUnit, 0, 2) == 3 ? 2.54 : 1;
    const double x = page.ReadURational(tagXResolution, 0, 0) * scale;
    const double y = page.ReadURational(tagYResolution, 0, 0) * scale;
    params.EXIF_ResolutionUnit = 2;
    params.UpdateDpi(x > 0 ? x : -1, y > 0 ? y : -1);
    if (std::abs(x - params.DpiX) < 1)
        params.EXIF_XResolution = x;
    if (std::abs(y - params.DpiY) < 1)
        params.EXIF_YResolution = y;
    params.EXIF_AssumedResolution = { x > 0 ? 0 : params.EXIF_XResolution, y > 0 ? 0 : params.EXIF_YResolution };
}

void ReadImageTags(const TIETIFFIFDReader& page, TIOParams& params)
{
    ReadTexts(page, IEImageTexts, params);
    for (const TWideTextTag& text : IEImageWideTexts)
        params.*text.Field = page.ReadWideString(text.Tag);
    for (const TIEExifNumber& number : IEImageNumbers)
        ReadNumber(page, number, params);
    ReadArray(page, tagWhitePoint, params.EXIF_WhitePoint);
    ReadArray(page, tagPrimaryChromaticities, params.EXIF_PrimaryChromaticities);
    ReadArray(page, tagYCbCrCoefficients, params.EXIF_YCbCrCoefficients);
    ReadArray(page, tagReferenceBlackWhite, params.EXIF_ReferenceBlackWhite);
    const auto orientation = page.ReadInteger(tagOrientation, 0, 1);
    params.SetOrientation(orientation >= 1 && orientation <= 8 ? int(orientation) : 1);
    ReadResolution(page, params);
}

void ReadMakerNote(const TIETIFFIFDReader& exif, TIETagsHandler& handler)
{
    const TIEMakerNotesHandling handling = IEIOSettings().EXIFMakerNotesHandling;
    const int tag = exif.FindTAG(tagMakerNote);
    if (handling == iemhDiscard || tag < 0 || !exif.HasAllData(tag) || exif.GetDataLengthInBytes(tag) < 2)
        return;
    const QByteArray note = exif.GetRawData(tag);
    const auto position = uint32_t(std::min<uint64_t>(exif.GetDataPos(tag), UINT32_MAX));
    if (handling == iemhMaintainRawOnly)
        handler.ReadFromBufferUnparse(note, position);
    else
        handler.ReadFromBuffer(note, position, exif.LittleEndian, handling == iemhDecodeOrDiscardRaw);
}

void ReadExifTags(const TIETIFFIFDReader& exif, TIOParams& params)
{
    for (const TIEExifNumber& number : IEExifNumbers())
        if (ReadNumber(exif, number, params))
            params.EXIF_Tags.push_back(number.Tag);
    for (const TIEExifNumber& number : IEPlainExifNumbers)
        ReadNumber(exif, number, params);
    ReadTexts(exif, IEExifTexts, params);
    ReadTexts(exif, IEExifVersions, params);
    ReadArray(exif, tagISOSpeedRatings, params.EXIF_ISOSpeedRatings);
    ReadArray(exif, tagSubjectArea, params.EXIF_SubjectArea);
    params.EXIF_SubjectLocationX = ToInt(exif.ReadInteger(tagSubjectLocation, 0, -1));
    params.EXIF_SubjectLocationY = ToInt(exif.ReadInteger(tagSubjectLocation, 1, -1));
    const TIEUserComment comment = IEDecodeUserComment(exif.ReadRawData(tagUserComment), exif.LittleEndian);
    params.EXIF_UserCommentCode = comment.Code;
    params.EXIF_UserComment = comment.Text;
    ReadMakerNote(exif, *params.EXIF_MakerNote);
}

void ReadGPSTags(const TIETIFFIFDReader& gps, TIOParams& params)
{
    if (gps.NumTags() == 0)
        return;
    const QByteArray version = gps.ReadRawData(tagGPSVersionID);
    QList<QByteArray> numbers;
    for (const char byte : version)
        numbers.append(QByteArray::number(uint8_t(byte)));
    params.EXIF_GPSVersionID = version.isEmpty() ? QByteArray("2.2.0.0") : numbers.join('.');
    ReadTexts(gps, IEGPSTexts, params);
    ReadTexts(gps, IEGPSMiniTexts, params);
    for (const TGPSValue& value : IEGPSValues) {
        if (value.RefTag && gps.ReadURational(value.Tag, 0, -1) >= 0) // cameras without a fix note "N" all the same
            params.*value.Ref = gps.ReadString(value.RefTag);
        for (size_t i = 0; i < value.Numbers.size() && value.Numbers[i]; ++i)
            params.*value.Numbers[i] = gps.ReadURational(value.Tag, int64_t(i), 0);
    }
    // Without a reference the altitude counts from the sea upwards.
    if (gps.Has(tagGPSAltitude))
        params.EXIF_GPSAltitudeRef = QByteArray::number(gps.ReadInteger(tagGPSAltitudeRef, 0, 0));
    AdjustGPSCoordinates(params);
}

// Values of the group that stand in a page's directory and aren't those of every TIFF file.
bool HasOwnExifValues(const TIETIFFIFDReader& page)
{
    return page.Has(tagRating) || page.Has(tagGPSIFD)
        || std::ranges::any_of(IEImageWideTexts, [&](const TWideTextTag& text) { return page.Has(text.Tag); });
}

// ---- Writing

void WriteNumber(TIETIFFIFDWriter& ifd, const TIEExifNumber& number, const T& exif)
{
    if (const auto* real = std::get_if<double T::*>(&number.Field)) {
        ifd.WriteSingleRational(number.Tag, exif.**real, IsSignedValue(number.Tag) ? ttSRational : ttRational);
        return;
    }
    const int value = exif.*std::get<int T::*>(number.Field);
    if (number.Tag == tagFileSource || number.Tag == tagSceneType)
        ifd.WriteSingleUndefined(number.Tag, value);
    else if (value > UINT16_MAX)
        ifd.WriteSingleLong(number.Tag, uint32_t(value));
    else
        ifd.WriteSingleShort(number.Tag, value);
}

template <size_t N> void WriteTexts(TIETIFFIFDWriter& ifd, const TTextTag (&texts)[N], const T& exif)
{
    for (const TTextTag& text : texts)
        ifd.WriteString(text.Tag, exif.*text.Field);
}

template <size_t N> void WriteArray(TIETIFFIFDWriter& ifd, int tag, const std::array<double, N>& values)
{
    if (std::ranges::any_of(values, [](double value) { return value != -1; }))
        ifd.WriteMultiRational(tag, values);
}

// Other programs believe the percents before the stars. They aren't added.
void WriteRatingPercent(TIETIFFIFDWriter& page, const T& exif)
{
    const auto read = [&exif](int tag) {
        const auto entry = std::ranges::find_if(exif.EXIF_Entries, [tag](const TIEExifEntry& each) {
            return each.Directory == TIEExifEntry::Image && each.Tag == tag && each.Data.size() >= 2;
        });
        return entry == exif.EXIF_Entries.end() ? -1 : int(IELoadLE16(entry->Data.data()));
    };
    const int percent = read(tagRatingPercent), rating = exif.EXIF_XPRating;
    if (percent >= 0 && (rating >= 0 || read(tagRating) < 0))
        page.WriteSingleShort(tagRatingPercent, rating == read(tagRating) ? percent : IERatingInPercent(rating));
}

void WriteUserComment(TIETIFFIFDWriter& ifd, const T& exif)
{
    const QString& comment = exif.EXIF_UserComment;
    QByteArray code = exif.EXIF_UserCommentCode.isEmpty() ? IEUnicodeCommentCode : exif.EXIF_UserCommentCode;
    if (comment.isEmpty() || code.size() != IECommentCodeSize)
        return;
    const bool isPlain = std::ranges::all_of(comment, [](QChar c) { return c.unicode() < 128; });
    if (code.startsWith("ASCII") && !isPlain)
        code = IEUnicodeCommentCode;
    QByteArray value = code;
    if (code == IEUnicodeCommentCode) {
        value.resize(code.size() + comment.size() * 2 + 2, '\0');
        char* to = value.data() + code.size();
        for (const QChar unit : comment) {
            IEStore(to, unit.unicode(), ifd.Order());
            to += 2;
        }
    } else {
        value.append(comment.toUtf8()).append('\0');
    }
    ifd.WriteArrayOfByte(tagUserComment, ttUndefined, value);
}

void WriteMakerNote(TIETIFFIFDWriter& ifd, const TIETagsHandler& note)
{
    const TIEMakerNotesHandling handling = IEIOSettings().EXIFMakerNotesHandling;
    const bool asItIs = handling == iemhDecodeAndSaveRaw || handling == iemhMaintainRawOnly;
    if (note.UnparsedDataLength() > 0 && (asItIs || note.UnparsedDataLength() <= TIETagsHandler::MaxLength))
        ifd.WriteMovable(tagMakerNote, ttUndefined, note.UnparsedData(), note.Position(),
            [&note, asItIs](uint32_t position) { return asItIs ? note.UnparsedData() : note.WriteToBuffer(position); });
}

void WriteSubjectPlace(TIETIFFIFDWriter& ifd, const T& exif)
{
    const auto& area = exif.EXIF_SubjectArea;
    for (size_t count = area.size(); count >= 2; --count)
        if (area[count - 1] != -1) {
            ifd.WriteMultiShort(tagSubjectArea, std::span(area).first(count));
            break;
        }
    if (exif.EXIF_SubjectLocationX != -1 && exif.EXIF_SubjectLocationY != -1)
        ifd.WriteMultiShort(tagSubjectLocation, std::array { exif.EXIF_SubjectLocationX, exif.EXIF_SubjectLocationY });
}

void WriteExifTags(TIETIFFIFDWriter& ifd, const TIOParams& params, bool withMakerNote)
{
    for (const TIEExifNumber& number : IEExifNumbers())
        if (IEHasExifTag(params, number.Tag))
            WriteNumber(ifd, number, params);
    for (const TIEExifNumber& number : IEPlainExifNumbers)
        if (number.Value(params) != number.Absent)
            WriteNumber(ifd, number, params);
    WriteTexts(ifd, IEExifTexts, params);
    for (const TTextTag& version : IEExifVersions)
        ifd.WriteArrayOfByte(version.Tag, ttUndefined, (params.*version.Field).left(VersionSize));
    if (!ifd.Has(tagExifVersion))
        ifd.WriteArrayOfByte(tagExifVersion, ttUndefined, DefaultExifVersion);
    if (const auto& iso = params.EXIF_ISOSpeedRatings; iso[0] || iso[1])
        ifd.WriteMultiShort(tagISOSpeedRatings, std::span(iso).first(iso[1] ? 2 : 1));
    WriteSubjectPlace(ifd, params);
    WriteUserComment(ifd, params);
    if (withMakerNote)
        WriteMakerNote(ifd, *params.EXIF_MakerNote);
    if (!params.EXIF_InteropIndex.isEmpty() || !params.EXIF_InteropVersion.isEmpty()) {
        TIETIFFIFDWriter& interop = ifd.WriteSubIFD(tagInteropIFD);
        interop.WriteString(tagInteropIndex, params.EXIF_InteropIndex);
        interop.WriteArrayOfByte(tagInteropVersion, ttUndefined, params.EXIF_InteropVersion.left(VersionSize));
        IERestoreEntries(interop, TIEExifEntry::Interop, params);
    }
    IERestoreEntries(ifd, TIEExifEntry::Exif, params);
}

void WriteGPSTags(TIETIFFIFDWriter& ifd, const TIOParams& params)
{
    QByteArray version;
    for (const QByteArray& number : params.EXIF_GPSVersionID.split('.'))
        version.append(char(number.toInt()));
    version.resize(4, '\0');
    ifd.WriteArrayOfByte(tagGPSVersionID, ttByte, version);
    WriteTexts(ifd, IEGPSTexts, params);
    WriteTexts(ifd, IEGPSMiniTexts, params);

    for (const TGPSValue& value : IEGPSValues) {
        std::vector<double> numbers;
        for (double T::*const field : value.Numbers)
            if (field)
                numbers.push_back(params.*field);
        const bool hasRef = value.RefTag && !(params.*value.Ref).isEmpty();
        if (hasRef)
            ifd.WriteString(value.RefTag, params.*value.Ref);
        if (hasRef || std::ranges::any_of(numbers, [](double number) { return number != 0; }))
            ifd.WriteMultiRational(value.Tag, numbers);
    }
    if (!params.EXIF_GPSDateStamp.isEmpty() && !ifd.Has(tagGPSTimeStamp))
        ifd.WriteMultiRational(tagGPSTimeStamp, std::array { 0.0, 0.0, 0.0 }); // midnight
    if (!params.EXIF_GPSAltitudeRef.isEmpty()) {
        ifd.WriteSingleByte(tagGPSAltitudeRef, params.EXIF_GPSAltitudeRef.toInt());
        if (!ifd.Has(tagGPSAltitude))
            ifd.WriteSingleRational(tagGPSAltitude, 0);
    }
    IERestoreEntries(ifd, TIEExifEntry::GPS, params);
}

} // namespace

void IEReadEXIFTags(const TIETIFFIFDReader& page, TIOParams& params, bool isEXIFBlock)
{
    static_cast<TIOEXIFFields&>(params) = {};
    params.EXIF_MakerNote->Clear();
    ReadImageTags(page, params);

    const TIETIFFIFDReader exif = page.SubIFD(tagExifIFD);
    const bool inPage = isEXIFBlock && !page.Has(tagExifIFD);
    params.EXIF_HasEXIFData = isEXIFBlock || exif.NumTags() > 0 || HasOwnExifValues(page);
    ReadExifTags(inPage ? page : exif, params);
    IEKeepEntries(page, TIEExifEntry::Image, params, !isEXIFBlock);
    if (inPage) // a block is written with a directory of its own for them
        for (TIEExifEntry& entry : params.EXIF_Entries)
            if (IEHasExifField(TIEExifEntry::Exif, entry.Tag))
                entry.Directory = TIEExifEntry::Exif;
    IEKeepEntries(exif, TIEExifEntry::Exif, params);

    const TIETIFFIFDReader interop = exif.SubIFD(tagInteropIFD);
    params.EXIF_InteropIndex = interop.ReadString(tagInteropIndex);
    params.EXIF_InteropVersion = interop.ReadString(tagInteropVersion);
    IEKeepEntries(interop, TIEExifEntry::Interop, params);

    const TIETIFFIFDReader gps = page.SubIFD(tagGPSIFD);
    ReadGPSTags(gps, params);
    IEKeepEntries(gps, TIEExifEntry::GPS, params);
}

void IEWriteEXIFTags(TIETIFFIFDWriter& page, const TIOParams& params, bool withMakerNote)
{
    WriteTexts(page, IEImageTexts, params);
    for (const TWideTextTag& text : IEImageWideTexts)
        page.WriteWideString(text.Tag, params.*text.Field);
    const auto& [assumedX, assumedY] = params.EXIF_AssumedResolution; // the file named none
    if (params.EXIF_XResolution > 0 && params.EXIF_XResolution != assumedX)
        page.WriteSingleRational(tagXResolution, params.EXIF_XResolution);
    if (params.EXIF_YResolution > 0 && params.EXIF_YResolution != assumedY)
        page.WriteSingleRational(tagYResolution, params.EXIF_YResolution);
    if (page.Has(tagXResolution) || page.Has(tagYResolution))
        page.WriteSingleShort(tagResolutionUnit, 2);
    page.WriteSingleShort(tagOrientation, params.TIFF_Orientation);
    for (const TIEExifNumber& number : IEImageNumbers)
        if (number.Value(params) > 0 || (number.Tag == tagRating && number.Value(params) == 0))
            WriteNumber(page, number, params);
    WriteRatingPercent(page, params);
    WriteArray(page, tagWhitePoint, params.EXIF_WhitePoint);
    WriteArray(page, tagPrimaryChromaticities, params.EXIF_PrimaryChromaticities);
    WriteArray(page, tagYCbCrCoefficients, params.EXIF_YCbCrCoefficients);
    WriteArray(page, tagReferenceBlackWhite, params.EXIF_ReferenceBlackWhite);
    IERestoreEntries(page, TIEExifEntry::Image, params);

    WriteExifTags(page.WriteSubIFD(tagExifIFD), params, withMakerNote);
    if (!params.EXIF_GPSVersionID.isEmpty())
        WriteGPSTags(page.WriteSubIFD(tagGPSIFD), params);
}

int IERatingInPercent(int rating)
{
    constexpr int Percents[] = { 0, 1, 25, 50, 75, 99 };
    return Percents[std::clamp(rating, 0, 5)];
}

void IEDescribeThumbnail(TIETIFFIFDWriter& directory, uint32_t length, bool withResolution)
{
    directory.WriteSingleShort(tagCompression, 6); // JPEG
    directory.WriteSingleLong(tagJPEGDataLength, length);
    if (!withResolution)
        return;
    directory.WriteSingleRational(tagXResolution, 72);
    directory.WriteSingleRational(tagYResolution, 72);
    directory.WriteSingleShort(tagResolutionUnit, 2);
}
