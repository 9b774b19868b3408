#include "suite/metadata/ClearMetadata.h"

#include "imaging/codecs/jpeg/JpegSegments.h"
#include "imaging/codecs/jpeg/JpegSplice.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/blocks/PhotoshopResources.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/icc/ColorEngine.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/libjpeg/JpegEngine.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/metadata/ExifEdit.h"
#include "imaging/io/metadata/ExtendedXmp.h"
#include "imaging/io/metadata/MakersTexts.h"
#include "imaging/io/metadata/TrueRecord.h"
#include "imaging/io/metadata/Twins.h"
#include "imaging/io/metadata/XmpBlock.h"
#include "platform/Failure.h"
#include "platform/SafeFile.h"
#include "suite/metadata/PlaceInFilm.h"
#include "suite/metadata/Topics.h"

#include <QBuffer>
#include <QFile>

namespace {

// Whether a segment goes, by its marker and its data.
using TSegmentTest = bool (*)(uint8_t, QByteArrayView);

bool IsExif(uint8_t marker, QByteArrayView data)
{
    return marker == iejmAPP1 && data.startsWith("Exif");
}

bool IsXmp(uint8_t marker, QByteArrayView data)
{
    return marker == iejmAPP1 && IEJpegIsXMP(data);
}

bool IsComment(uint8_t marker, QByteArrayView)
{
    return marker == iejmCOM;
}

// Some segments tell how to decode the picture, what its colours are, and where further pictures are.
bool IsMetadata(uint8_t marker, QByteArrayView data)
{
    const bool isNeeded = (marker == iejmAPP0 && data.startsWith("JFIF"))
        || (marker == iejmAPP14 && data.startsWith("Adobe"))
        || (marker == iejmAPP2 && (data.startsWith("MPF") || data.startsWith("ICC_PROFILE")));
    return !isNeeded && ((marker >= iejmAPP0 && marker <= iejmAPP15) || marker == iejmCOM);
}

QByteArray Segment(uint8_t marker, const QByteArray& data)
{
    const qsizetype length = data.size() + 2;
    return QByteArray("\xFF") + char(marker) + char(length >> 8) + char(length) + data;
}

// What EXIF data says of the picture itself: how it lies, and that its colours are Adobe RGB.
QByteArray EssenceOfExif(TIOParams& params)
{
    QByteArray segments;
    if (const int orientation = params.EXIF_Orientation; orientation > 1 && orientation <= 8) {
        QByteArray data("Exif\0\0II*\0\10\0\0\0\1\0\x12\1\3\0\1\0\0\0", 24); // a directory with this one entry
        segments += Segment(iejmAPP1, (data + char(orientation)).leftJustified(32, '\0'));
    }
    if (params.EXIF_InteropIndex == "R03" && params.InputICCProfile().Raw() == IEAdobeRGBProfileData())
        segments += Segment(iejmAPP2, QByteArray("ICC_PROFILE\0\1\1", 14) + IEAdobeRGBProfileData());
    return segments;
}

// Both belong to the picture.
template <typename TClear> void KeepLook(TIOParams& params, const TClear& clear)
{
    const int orientation = params.TIFF_Orientation;
    const TIEICC profile = params.InputICCProfile_Assigned() ? params.InputICCProfile() : TIEICC();
    clear();
    params.SetOrientation(orientation);
    if (profile.RawLength() > 0)
        params.InputICCProfile() = profile;
}

// Each goes with the stray bytes behind it: at the start of the file they would keep it from being known as JPEG.
// Where EXIF data was, what it told of the picture itself stays.
QByteArray WithoutSegments(const QByteArray& bytes, TSegmentTest goes)
{
    TZidarUdIO io;
    QByteArray essence = io.ParamsFromBuffer(bytes, ioJPEG) ? EssenceOfExif(io.Params()) : QByteArray();
    const TJpegLayout layout(bytes);
    std::vector<TJpegChange> changes;
    const std::vector<TJpegSegment>& head = layout.Head();
    for (size_t i = 0; i < head.size(); ++i) {
        const QByteArrayView data = layout.Data(head[i]);
        if (goes(head[i].Marker, data))
            changes.push_back({ head[i].Begin, i + 1 < head.size() ? head[i + 1].Begin : head[i].End,
                IsExif(head[i].Marker, data) ? std::exchange(essence, {}) : QByteArray() });
    }
    return IESpliceJpeg(layout, std::move(changes));
}

// Of PNG files, where other programs repeat EXIF data one by one, and keep IPTC data. An empty one goes.
void EditTexts(TIOParams& params, QLatin1String keys, const std::function<QString(const QString& text)>& edit)
{
    for (qsizetype i = std::min(params.PNG_TextKeys.size(), params.PNG_TextValues.size()); i-- > 0;) {
        if (!params.PNG_TextKeys[i].startsWith(keys))
            continue;
        params.PNG_TextValues[i] = edit(params.PNG_TextValues[i]);
        if (params.PNG_TextValues[i].isEmpty()) {
            params.PNG_TextKeys.remove(i);
            params.PNG_TextValues.remove(i);
        }
    }
}

QString Nothing(const QString&)
{
    return {};
}

QString ProfileWithoutIPTC(const QString& text)
{
    return IEEditRawProfile(text, [](const QByteArray& resources) {
        return IEEditIPTCRecords(resources, [](TIEIPTCInfoList& info) { info.Clear(); });
    });
}

// Photoshop's own, of earlier versions too.
bool IsNoThumbnail(uint16_t resource, QByteArrayView)
{
    return resource != 1033 && resource != 1036;
}

// Photoshop's sign of a copyright, and its address.
bool IsNoRight(uint16_t resource, QByteArrayView)
{
    return resource != 1034 && resource != 1035;
}

bool IsThumbnailOfJfif(uint8_t marker, QByteArrayView data)
{
    return marker == iejmAPP0 && data.startsWith("JFXX");
}

// A segment's data, as long as before.
QByteArray SegmentWithoutPlace(uint8_t marker, const QByteArray& data)
{
    QByteArray cleared = data;
    TIOParams params;
    if (IsExif(marker, data) && IELoadEXIFFromBuffer(data, params, true) && !params.EXIF_GPSVersionID.isEmpty()) {
        params.EXIF_GPSVersionID.clear();
        const qsizetype largest = data.size() - IEExifHeader.size();
        cleared = IEExifHeader.toByteArray()
            + IEEditExifBlockOfFile(params, params.EXIF_Block, largest).value_or(QByteArray());
    } else if (const QByteArrayView packet = IEGetXMPPayload(data); marker == iejmAPP1 && !packet.isEmpty()) {
        cleared = data.first(data.size() - packet.size()) + IEWithoutPlace(packet.toByteArray());
        cleared = cleared.leftJustified(data.size(), ' ');
    }
    return cleared.leftJustified(data.size(), '\0', true);
}

// A file in memory
class TJpegFile
{
public:
    TJpegFile(const QString& path, const QByteArray& bytes)
        : fPath(path)
        , fBytes(bytes)
    {
        if (TJpegLayout(fBytes).IsDamaged())
            Fail(QObject::tr("It is no JPEG file, or a damaged one."));
    }

    const QByteArray& Bytes() const { return fBytes; }

    void RemoveSegments(TSegmentTest goes) { fBytes = WithoutSegments(fBytes, goes); }

    void KeepResources(const TIEResourceTest& keeps)
    {
        const TJpegLayout layout(fBytes);
        const std::vector<TJpegSegment> old = layout.Find(iejmAPP13, IEPhotoshopHeader);
        std::vector<QByteArray> segments;
        for (const TJpegSegment& segment : old)
            segments.push_back(layout.Data(segment).toByteArray());
        const std::vector<QByteArray> kept = IEKeepResources(segments, keeps);
        std::vector<TJpegChange> changes;
        for (size_t i = 0; i < old.size(); ++i) // they never become more
            changes.push_back(
                { old[i].Begin, old[i].End, i < kept.size() ? IEMakeJpegSegment(iejmAPP13, kept[i]) : QByteArray() });
        fBytes = IESpliceJpeg(layout, std::move(changes));
    }

    // Previews and second views behind the picture tell the same camera and place. Their segments become empty
    // comments of the same length, so that whatever points to them stays right. All else there is a maker's: films and
    // blocks with time and place.
    void KeepOnlyFurtherPictures()
    {
        char* const bytes = fBytes.data();
        qsizetype kept = TJpegLayout(fBytes).ImageEnd();
        ForPicturesBehind([&](qsizetype at, const TJpegLayout& picture) {
            for (const TJpegSegment& segment : picture.Head())
                if (IsMetadata(segment.Marker, picture.Data(segment))) {
                    bytes[at + segment.Begin + 1] = char(iejmCOM);
                    std::fill(bytes + at + segment.DataBegin(), bytes + at + segment.End, '\0');
                }
            std::fill(bytes + kept, bytes + at, '\0');
            kept = at + picture.ImageEnd();
        });
        fBytes.truncate(kept);
    }

    void ClearPlaceBehind()
    {
        char* const bytes = fBytes.data();
        ForPicturesBehind([&](qsizetype at, const TJpegLayout& picture) {
            for (const TJpegSegment& segment : picture.Head())
                std::ranges::copy(SegmentWithoutPlace(segment.Marker, picture.Data(segment).toByteArray()),
                    bytes + at + segment.DataBegin());
        });
        BlankPlaceInFilm(fBytes, TJpegLayout(fBytes).ImageEnd());
    }

    using TInjector = bool (TZidarUdIO::*)(QIODevice&, QIODevice&);
    void Edit(TInjector inject, const std::function<void(TIOParams&)>& edit)
    {
        Rewrite([=](TZidarUdIO& io, QIODevice& input, QIODevice& output) {
            edit(io.Params());
            return (io.*inject)(input, output);
        });
    }

    // What XMP tells of it too changes alike.
    void EditXmp(const std::function<void(TIOParams&)>& edit)
    {
        Rewrite([&](TZidarUdIO& io, QIODevice& input, QIODevice& output) {
            const auto follow = [&](const QByteArray& packet) {
                io.Params().SetXMP_Info(packet);
                edit(io.Params());
                return IEFollowTwins(io.Params().XMP_Info, io.Params());
            };
            std::atomic<bool> aborting = false;
            TProgressRec progress(aborting);
            return IEJpegReplaceXMP(input, output, follow, progress);
        });
    }

private:
    template <typename TWork> void ForPicturesBehind(const TWork& work) const
    {
        for (qsizetype at = TJpegLayout(fBytes).ImageEnd(); (at = fBytes.indexOf("\xFF\xD8\xFF", at)) >= 0;) {
            const TJpegLayout picture(QByteArrayView(fBytes).sliced(at));
            if (!picture.IsDamaged())
                work(at, picture);
            at += !picture.IsDamaged() ? picture.ImageEnd() : picture.Head().empty() ? 2 : picture.Head().back().End;
        }
    }

    void Rewrite(const std::function<bool(TZidarUdIO&, QIODevice&, QIODevice&)>& rewrite)
    {
        TZidarUdIO io;
        if (!io.ParamsFromBuffer(fBytes, ioJPEG))
            Fail(io.Error());
        QBuffer input(&fBytes), output;
        input.open(QIODevice::ReadOnly);
        output.open(QIODevice::WriteOnly);
        if (!rewrite(io, input, output))
            Fail(io.Error());
        fBytes = output.data();
    }

    [[noreturn]] void Fail(const QString& reason) const
    {
        throw std::runtime_error(
            QObject::tr("The metadata of %1 can't be changed. %2").arg(fPath, reason).trimmed().toStdString());
    }

    QString fPath;
    QByteArray fBytes;
};

// It is replaced once, when all changes have succeeded.
void EditFile(const TFile& file, const std::function<void(TJpegFile&)>& edit)
{
    TSafeFile output(file);
    QFile old;
    if (!output.Open() || !output.ReadOld(old))
        Fail(output.Error());
    const QByteArray before = old.readAll();
    if (old.error() != QFile::NoError)
        Fail(file.Path + ": " + old.errorString());
    TJpegFile jpeg(file.Path, before);
    edit(jpeg);
    const QByteArray& now = jpeg.Bytes();
    if (now != before && (output.Device().write(now) != now.size() || !output.Commit()))
        Fail(output.Error());
}

void ClearIn(TJpegFile& file, TMetadataPart part)
{
    const auto clear = [part](TIOParams& params) { ClearMetadata(params, part); };
    if (part != mpXMP && part != mpAll)
        file.EditXmp(clear);
    if (part == mpEXIF || part == mpEXIFAndIPTC)
        file.RemoveSegments(IsExif);
    if (part == mpIPTC || part == mpEXIFAndIPTC)
        file.Edit(&TZidarUdIO::InjectJpegIPTC, clear);
    if (part == mpThumbnail || part == mpGPS || part == mpCaptions || part == mpPeople)
        file.Edit(&TZidarUdIO::InjectJpegEXIF, clear);
    if (part == mpThumbnail) {
        file.KeepResources(IsNoThumbnail);
        file.RemoveSegments(IsThumbnailOfJfif);
    }
    if (part == mpGPS)
        file.ClearPlaceBehind();
    if (part == mpCaptions)
        file.RemoveSegments(IsComment);
    if (part == mpRights)
        file.KeepResources(IsNoRight);
    if (part == mpXMP)
        file.RemoveSegments(IsXmp);
    if (part == mpAll) {
        file.RemoveSegments(IsMetadata);
        file.KeepOnlyFurtherPictures();
    }
}

} // namespace

void ClearMetadata(TIOParams& params, TMetadataPart part)
{
    if (part == mpEXIF || part == mpEXIFAndIPTC) {
        KeepLook(params, [&] { params.ResetEXIF(); });
        params.JPEG_MarkerList->DeleteMarkers(IsExif);
        EditTexts(params, QLatin1String("exif:"), Nothing);
    }
    if (part == mpIPTC || part == mpEXIFAndIPTC) {
        params.IPTC_Info->Clear();
        EditTexts(params, QLatin1String("Raw profile type iptc"), Nothing);
        EditTexts(params, QLatin1String("Raw profile type 8bim"), ProfileWithoutIPTC);
    }
    if (part == mpThumbnail) {
        params.EXIF_Bitmap.reset(); // also one that nobody could read
        IEKeepResources(*params.JPEG_MarkerList, IsNoThumbnail);
        params.JPEG_MarkerList->DeleteMarkers(IsThumbnailOfJfif);
        params.TIFF_PhotoshopImageResources = IEKeepResources(params.TIFF_PhotoshopImageResources, IsNoThumbnail);
        IEDropPreviews(params);
        params.SetXMP_Info(IEWithoutThumbnails(params.XMP_Info));
    }
    if (part == mpGPS) {
        params.EXIF_GPSVersionID.clear();
        IEForgetMakersPlace(params);
        params.SetXMP_Info(IEWithoutPlace(params.XMP_Info));
        EditTexts(params, QLatin1String("exif:GPS"), Nothing);
    }
    if (part == mpPeople) {
        IEForgetMakersPeople(params);
        IEForgetMakersFaces(params, { params.Width, params.Height }, [](const QRectF&) { return true; });
        IEForgetOwner(params);
    }
    for (const TTopic& topic : Topics())
        if (topic.Part == part) {
            params.SetXMP_Info(WithoutTopic(params, topic));
            std::erase_if(params.EXIF_Entries, [&topic](const TIEExifEntry& entry) {
                return entry.Directory == TIEExifEntry::Exif && std::ranges::count(topic.ExifTags, entry.Tag) > 0;
            });
        }
    if (part == mpXMP) {
        params.SetXMP_Info({});
        params.JPEG_MarkerList->DeleteMarkers(IsXmp);
    }
    if (part == mpAll)
        KeepLook(params, [&] { params.ResetInfo(); });
}

QByteArray WithoutMetadata(const QByteArray& jpeg, bool keepsComments)
{
    const auto isNoComment = [](uint8_t marker, QByteArrayView data) {
        return marker != iejmCOM && IsMetadata(marker, data);
    };
    return WithoutSegments(jpeg, keepsComments ? TSegmentTest(isNoComment) : IsMetadata);
}

void ClearMetadataInFile(const TFile& file, TMetadataPart part)
{
    EditFile(file, [part](TJpegFile& jpeg) { ClearIn(jpeg, part); });
}

QByteArray WithoutMetadata(const QByteArray& jpeg, TMetadataPart part, const QString& path)
{
    TJpegFile file(path, jpeg);
    ClearIn(file, part);
    return file.Bytes();
}

void ReplaceThumbnailInFile(const TFile& file, const TIEBitmap& upright)
{
    const auto put = [&upright](TIOParams& params) {
        params.EXIF_Bitmap = std::make_unique<TIEBitmap>(upright);
        params.EXIF_HasEXIFData = true;
    };
    EditFile(file, [&put](TJpegFile& jpeg) { jpeg.Edit(&TZidarUdIO::InjectJpegEXIF, put); });
}
