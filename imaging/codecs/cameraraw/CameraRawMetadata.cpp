#include "imaging/codecs/cameraraw/CameraRawMetadata.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/cameraraw/CrwFile.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/params/ExifValues.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"

#include <QDateTime>

#include <libraw/libraw.h>

namespace {

constexpr double CentimetresPerInch = 2.54;

void ReadAsTIFF(QIODevice& stream, TIOParams& params)
{
    const TIEFileFormatInfo* format = IEFileFormatInfoOf(ioTIFF);
    if (!format || !format->ReadFunction || !format->TryFunction)
        return;
    std::atomic<bool> failed = false;
    TProgressRec progress(failed);
    TIEBitmap noPixels;
    TIOParams page;
    stream.seek(0);
    try {
        format->ReadFunction(stream, noPixels, page, progress, true);
    } catch (const std::exception&) {
        return;
    }
    *params.IPTC_Info = *page.IPTC_Info;
    if (!params.EXIF_HasEXIFData && page.EXIF_HasEXIFData)
        IECopyEXIF(page, params, true);
}

template <size_t Size> void FillText(QByteArray& field, const char (&text)[Size])
{
    if (field.isEmpty())
        field = QByteArray(text, qsizetype(qstrnlen(text, Size)));
}

// As a rule 0, and always what isn't a number, stands for unknown.
template <typename T> void FillNumber(TIOParams& params, T TIOEXIFFields::*field, double value, double lowest = 0)
{
    const auto known = std::ranges::find_if(IEExifNumbers(), [field](const TIEExifNumber& number) {
        const auto* same = std::get_if<T TIOEXIFFields::*>(&number.Field);
        return same && *same == field;
    });
    const bool isAbsent = known == IEExifNumbers().end() || !IEHasExifTag(params, known->Tag);
    if (isAbsent && std::isfinite(value) && value > lowest && value < 1e6)
        IESetExifNumber(params, field, T(value));
}

void FillPlace(const libraw_gps_info_t& gps, TIOParams& params)
{
    if (EXIF_GPSLatitude(params) != 0 || !gps.gpsparsed || (gps.latitude[0] == 0 && gps.latitude[1] == 0))
        return;
    const auto letter = [](char c) { return c ? QByteArray(1, c) : QByteArray(); };
    params.EXIF_GPSLatitudeRef = letter(gps.latref);
    params.EXIF_GPSLatitudeDegrees = double(gps.latitude[0]);
    params.EXIF_GPSLatitudeMinutes = double(gps.latitude[1]);
    params.EXIF_GPSLatitudeSeconds = double(gps.latitude[2]);
    params.EXIF_GPSLongitudeRef = letter(gps.longref);
    params.EXIF_GPSLongitudeDegrees = double(gps.longitude[0]);
    params.EXIF_GPSLongitudeMinutes = double(gps.longitude[1]);
    params.EXIF_GPSLongitudeSeconds = double(gps.longitude[2]);
    params.EXIF_GPSAltitudeRef = gps.altref ? "1" : "0";
    params.EXIF_GPSAltitude = double(gps.altitude);
    params.EXIF_GPSTimeStampHour = double(gps.gpstimestamp[0]);
    params.EXIF_GPSTimeStampMinute = double(gps.gpstimestamp[1]);
    params.EXIF_GPSTimeStampSecond = double(gps.gpstimestamp[2]);
    params.EXIF_GPSVersionID = "2.2.0.0";
}

// The thumbnail was read before it was known how the camera was held.
void TakeOrientation(int orientation, TIOParams& params)
{
    params.SetOrientation(orientation);
    if (orientation == 1)
        return;
    if (const QByteArray thumbnail = params.EXIF_Bitmap.Stored(1); !thumbnail.isEmpty())
        params.EXIF_Bitmap.SetStored(thumbnail, orientation);
}

} // namespace

void IEReadRawMetadata(QIODevice& stream, TIOParams& params)
{
    stream.seek(0);
    const int64_t header = params.GetMetaData ? IEFindTIFFHeader(stream) : -1;
    if (header < 0) {
        ReadCRWMetadata(stream, params);
        return;
    }
    stream.seek(header);
    if (IELoadEXIFFromTIFFStream(stream, params, true)) {
        const double scale = params.EXIF_ResolutionUnit == 3 ? CentimetresPerInch : 1;
        params.UpdateDpi(params.EXIF_XResolution * scale, params.EXIF_YResolution * scale);
    }
    if (header == 0)
        ReadAsTIFF(stream, params);
}

void IECompleteRawMetadata(const LibRaw& decoder, TIOParams& params)
{
    const libraw_data_t& data = decoder.imgdata;
    FillText(params.EXIF_Make, data.idata.make);
    FillText(params.EXIF_Model, data.idata.model);
    FillText(params.EXIF_Software, data.idata.software);
    FillText(params.EXIF_LensMake, data.lens.LensMake);
    FillText(params.EXIF_LensModel, data.lens.Lens);
    FillText(params.EXIF_LensSerialNumber, data.lens.LensSerial);
    FillText(params.EXIF_Artist, data.other.artist);

    using P = TIOEXIFFields;
    FillNumber(params, &P::EXIF_MaxApertureValue, double(data.lens.EXIF_MaxAp));
    FillNumber(params, &P::EXIF_FocalLengthIn35mmFilm, data.lens.FocalLengthIn35mmFormat);
    FillNumber(params, &P::EXIF_MeteringMode, data.shootinginfo.MeteringMode);
    FillNumber(params, &P::EXIF_ExposureMode, data.shootinginfo.ExposureMode);
    FillNumber(params, &P::EXIF_ExposureProgram, data.shootinginfo.ExposureProgram);
    FillNumber(params, &P::EXIF_FocalLength, double(data.other.focal_len));
    if (data.other.aperture > 0)
        FillNumber(params, &P::EXIF_ApertureValue, 2 * std::log2(double(data.other.aperture)), -100);
    FillNumber(params, &P::EXIF_ExposureTime, double(data.other.shutter));
    if (data.other.shutter > 0) // a second and more count below 0
        FillNumber(params, &P::EXIF_ShutterSpeedValue, -std::log2(double(data.other.shutter)), -100);
    if (params.EXIF_ISOSpeedRatings[0] == 0 && data.other.iso_speed > 0 && data.other.iso_speed < 1e8f)
        params.EXIF_ISOSpeedRatings[0] = int(std::lround(data.other.iso_speed));
    if (data.other.timestamp > 0) {
        const QByteArray time = IEDateTimeToEXIFDate(QDateTime::fromSecsSinceEpoch(data.other.timestamp));
        for (QByteArray* date :
            { &params.EXIF_DateTime, &params.EXIF_DateTimeOriginal, &params.EXIF_DateTimeDigitized })
            if (date->isEmpty())
                *date = time;
    }
    FillPlace(data.other.parsed_gps, params);
    if (params.EXIF_Orientation == 0)
        TakeOrientation(IEOrientationOfFlip(data.sizes.flip), params);
    params.CheckHasEXIFData();
}

int IEOrientationOfFlip(int flip)
{
    return flip == 3 ? 3 : flip == 5 ? 8 : flip == 6 ? 6 : 1;
}
