#include "imaging/io/metadata/TrueRecord.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/annotations/ImagingAnnot.h"
#include "imaging/io/annotations/ZidarUdAnnot.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/blocks/PhotoshopResources.h"
#include "imaging/io/dicom/DicomTags.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/icc/PictureColors.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/metadata/ExifEdit.h"
#include "imaging/io/metadata/ExifTagTables.h"
#include "imaging/io/metadata/ExtendedXmp.h"
#include "imaging/io/metadata/HiddenPictures.h"
#include "imaging/io/metadata/MakersTexts.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/metadata/People.h"
#include "imaging/io/metadata/TrueDicomTags.h"
#include "imaging/io/metadata/TrueXmp.h"
#include "imaging/io/metadata/Twins.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/params/Resolution.h"
#include "imaging/io/tiff/TagsHandler.h"

#include <cmath>

namespace {

constexpr int ThumbnailEdge = 160;

struct TSubject
{
    TIOParams& Record;
    const TIEPictureChange& Change;
    const TIEBitmap& Picture; // or a smaller copy
    QSize Size;
};

// What has to be as it was, so that a statement or a block stays true.
enum TNeeds : uint8_t {
    AlwaysKept, // texts, dates, places, the camera and its settings, colour profiles
    Shares, // of the width and the height, at which points are: paths
    Places, // of points, in pixels: slices
    Pixels // the block may hold them, or nobody knows what it holds
};

bool IsStillTrue(TNeeds needs, const TSubject& subject)
{
    const TIEPictureChange& change = subject.Change;
    return needs == AlwaysKept || (needs == Shares && change.ShowsTheWhole())
        || (change.KeepsPlaces() && (needs < Pixels || !change.Pixels));
}

// ---- Orientation

void MendOrientation(const TSubject& subject)
{
    if (subject.Change.IsTurned && subject.Record.TIFF_Orientation > 1)
        subject.Record.SetOrientation(1);
}

// A page that was read from a PDF file is as large as its picture.
void MendPaper(const TSubject& subject)
{
    if (!IELiesOnItsSide(subject.Change))
        return;
    IETurnResolution(subject.Record);
    if (subject.Record.FileType == ioPDF)
        std::swap(subject.Record.PDF_PaperWidth, subject.Record.PDF_PaperHeight);
}

// ---- EXIF

// An unreadable thumbnail counts as empty, and goes.
void MendThumbnail(const TSubject& subject)
{
    if (subject.Record.EXIF_IsThumbnailChosen)
        return;
    TIEThumbnail& thumbnail = subject.Record.EXIF_Bitmap;
    if (thumbnail && !thumbnail->IsEmpty())
        thumbnail = IEMakeThumbnail(
            subject.Picture, { ThumbnailEdge, ThumbnailEdge }, rfTriangle, subject.Record.TIFF_Orientation);
    else
        thumbnail.reset();
}

// The mark of cameras for Adobe RGB. Other programs go by it where a file has no profile.
void MendColorSpace(const TSubject& subject)
{
    constexpr int sRGB = 1;
    TIOParams& record = subject.Record;
    if (record.EXIF_InteropIndex != "R03" || subject.Picture.IsEmpty()) // a stored page is copied as it is
        return;
    const bool hasProfile =
        !IEIsGrayFormat(subject.Picture.PixelFormat()) && !IEProfileToWrite(record, "RGB ").isEmpty();
    TIEICC adobe;
    adobe.Assign_AdobeRGB1998();
    if (hasProfile && !IEColorsDiffer(record.InputICCProfile(), adobe))
        return;
    record.EXIF_InteropIndex.clear();
    record.EXIF_InteropVersion.clear();
    if (!hasProfile && record.EXIF_ColorSpace > sRGB)
        record.EXIF_ColorSpace = sRGB;
}

void MendExifSize(const TSubject& subject)
{
    if (subject.Record.EXIF_ExifImageWidth <= 0)
        return;
    subject.Record.EXIF_ExifImageWidth = subject.Size.width();
    subject.Record.EXIF_ExifImageHeight = subject.Size.height();
}

// A point, a circle or a rectangle, each by its middle.
void MendSubjectPlace(const TSubject& subject)
{
    const TIEPictureChange& change = subject.Change;
    TIOParams& record = subject.Record;
    if (std::array<int, 4>& area = record.EXIF_SubjectArea; area[0] >= 0 && area[1] >= 0) {
        const int width = std::max(area[2], 0), height = area[3] >= 0 ? area[3] : width;
        const std::optional<QRectF> now =
            change.Now({ area[0] - width / 2.0, area[1] - height / 2.0, double(width), double(height) });
        area = !now ? std::array { -1, -1, -1, -1 }
                    : std::array { qRound(now->center().x()), qRound(now->center().y()),
                          area[2] < 0 ? -1 : qRound(now->width()), area[3] < 0 ? -1 : qRound(now->height()) };
    }
    if (record.EXIF_SubjectLocationX >= 0 && record.EXIF_SubjectLocationY >= 0) {
        const std::optional<QRectF> now =
            change.Now({ double(record.EXIF_SubjectLocationX), double(record.EXIF_SubjectLocationY), 0, 0 });
        record.EXIF_SubjectLocationX = now ? qRound(now->x()) : -1;
        record.EXIF_SubjectLocationY = now ? qRound(now->y()) : -1;
    }
}

// Pixels of the picture per length on the sensor.
void MendFocalPlane(const TSubject& subject)
{
    TIOParams& record = subject.Record;
    const double x = record.EXIF_FocalPlaneXResolution, y = record.EXIF_FocalPlaneYResolution;
    if (x <= 0 || y <= 0 || IsStillTrue(Places, subject))
        return;
    const std::optional<QTransform>& move = subject.Change.Move;
    IESetExifNumber(
        record, &TIOEXIFFields::EXIF_FocalPlaneXResolution, move ? std::hypot(move->m11() * x, move->m21() * y) : -1);
    IESetExifNumber(
        record, &TIOEXIFFields::EXIF_FocalPlaneYResolution, move ? std::hypot(move->m12() * x, move->m22() * y) : -1);
}

// Large values that are no texts, and that nobody reads.
bool IsUnknown(const TIEExifEntry& entry)
{
    constexpr qsizetype LargestHarmless = 512; // a smaller picture shows nothing
    constexpr int PrintImageMatching = 50341;
    return entry.Data.size() > LargestHarmless && entry.Type != ttAscii && entry.Tag != PrintImageMatching
        && !IEHasExifField(entry.Directory, entry.Tag);
}

void MendExifBlock(const TSubject& subject)
{
    IEDropPreviews(subject.Record);
    if (!IEKeepMakersFaces(subject.Record, subject.Change, subject.Size, subject.Picture) || !subject.Change.ShowsAll())
        IEForgetMakersPeople(subject.Record);
    if (subject.Change.Pixels)
        std::erase_if(subject.Record.EXIF_Entries, IsUnknown);
}

// ---- Photoshop's image resources

struct TResourceRow
{
    int First, Last;
    TNeeds Needs;
};
// The others hold pixels, layers, or what nobody knows.
constexpr TResourceRow ResourceRows[] = {
    { 1005, 1005, AlwaysKept }, // resolution
    { 1008, 1019, AlwaysKept }, // caption, border, background, print flags, halftones, transfer functions
    { 1025, 1025, Shares }, // working path
    { 1028, 1028, AlwaysKept }, // IPTC
    { 1032, 1032, Places }, // grid and guides
    { 1034, 1035, AlwaysKept }, // copyright flag, address
    { 1037, 1037, AlwaysKept }, // global angle of light
    { 1039, 1039, AlwaysKept }, // colour profile
    { 1041, 1041, AlwaysKept }, // has intentionally none
    { 1044, 1044, AlwaysKept }, // seed of layer numbers
    { 1049, 1049, AlwaysKept }, // global altitude of light
    { 1050, 1050, Places }, // slices
    { 1054, 1054, AlwaysKept }, // addresses
    { 1057, 1057, AlwaysKept }, // version
    { 1061, 1062, AlwaysKept }, // checksum of the captions, print scale
    { 1064, 1064, AlwaysKept }, // pixel aspect ratio
    { 1082, 1083, AlwaysKept }, // print information
    { 2000, 2998, Shares }, // saved paths
    { 2999, 2999, Shares }, // name of the clipping path
    { 10000, 10000, AlwaysKept }, // print flags
};

TIEResourceTest KeptResources(const TSubject& subject)
{
    return [&subject](uint16_t id, QByteArrayView) {
        const auto row = std::ranges::find_if(
            ResourceRows, [id](const TResourceRow& each) { return id >= each.First && id <= each.Last; });
        return row != std::end(ResourceRows) && IsStillTrue(row->Needs, subject);
    };
}

void MendPhotoshopData(const TSubject& subject)
{
    QByteArray& resources = subject.Record.TIFF_PhotoshopImageResources;
    resources = IEKeepResources(resources, KeptResources(subject));
    subject.Record.TIFF_PhotoshopImageSourceData.reset(); // the layers
    if (!IsStillTrue(Places, subject))
        subject.Record.PSD_SavedChannels.reset();
}

// ---- The application segments of JPEG files

struct TSegmentRow
{
    uint8_t Marker;
    QByteArrayView Start;
    TNeeds Needs;
};
constexpr uint8_t APP0 = 0xE0, APP1 = 0xE1, APP2 = 0xE2, APP13 = 0xED, APP14 = 0xEE, COM = 0xFE;
constexpr TSegmentRow SegmentRows[] = {
    { APP0, "", Pixels }, // a thumbnail
    { APP1, "http://ns.adobe.com/xmp/extension/", AlwaysKept }, // as MendXMP makes it
    { APP1, "", Pixels }, // EXIF data and XMP, which are written anew from the record
    { APP2, "ICC_PROFILE", AlwaysKept }, // what its colours are
    { APP13, "Adobe_", AlwaysKept }, // colour management
    { APP13, "Photoshop 3.0", AlwaysKept }, // its resources go one by one
    { APP14, "Adobe", AlwaysKept }, // how to decode it
    { COM, "", AlwaysKept }, // a text
};

bool IsText(QByteArrayView data)
{
    return std::ranges::all_of(data, [](char c) { return uint8_t(c) >= ' ' || c == '\0' || std::isspace(c); });
}

TNeeds NeedsOfSegment(uint8_t marker, const QByteArray& data)
{
    for (const TSegmentRow& row : SegmentRows)
        if (row.Marker == marker && data.startsWith(row.Start))
            return row.Needs;
    return IsText(data) && !IEHoldsPicture(QString::fromLatin1(data)) ? AlwaysKept : Pixels;
}

void MendSegments(const TSubject& subject)
{
    TIEMarkerList& markers = *subject.Record.JPEG_MarkerList;
    markers.DeleteMarkers(
        [&](uint8_t type, const QByteArray& data) { return !IsStillTrue(NeedsOfSegment(type, data), subject); });
    IEKeepResources(markers, KeptResources(subject));
}

// ---- Texts

void MendTexts(const TSubject& subject)
{
    TIOParams& record = subject.Record;
    QStringList keys, texts;
    for (qsizetype i = 0; i < std::min(record.PNG_TextKeys.size(), record.PNG_TextValues.size()); ++i) {
        QString& text = record.PNG_TextValues[i];
        if (record.PNG_TextKeys[i].startsWith(u"Raw profile type "))
            text = IEEditRawProfile(text, [&](const QByteArray& resources) {
                return resources.startsWith("8BIM") ? IEKeepResources(resources, KeptResources(subject)) : QByteArray();
            });
        else if (IEHoldsPicture(text))
            text.clear();
        if (!text.isEmpty()) {
            keys += record.PNG_TextKeys[i];
            texts += text;
        }
    }
    record.PNG_TextKeys = keys;
    record.PNG_TextValues = texts;
}

void MoveXMP(const TSubject& subject, TIEPeople people = {})
{
    TIOParams& record = subject.Record;
    const auto mend = [&](const QByteArray& packet) {
        return IETrueXMP(IEFollowTwins(packet, record), record, subject.Change, subject.Size, subject.Picture, people);
    };
    record.SetXMP_Info(mend(record.XMP_Info));
    IEJpegEditFurtherXMP(*record.JPEG_MarkerList, record, mend);
    people.Forget(record);
}

// Also where the regions were cleared since: they have told whose names the keywords are.
void MendXMP(const TSubject& subject)
{
    const TIOParams& record = subject.Record;
    TIEPeople people;
    if (record.AsRead && record.AsRead->XMP_Info != record.XMP_Info)
        std::ignore = IETrueXMP(record.AsRead->XMP_Info, record, subject.Change, subject.Size, subject.Picture, people);
    MoveXMP(subject, people);
}

// ---- Annotations

void MoveMark(TIEImagingObject& mark, const QTransform& move)
{
    OIAN_MARK_ATTRIBUTES::TBounds& bounds = mark.attrib.lrBounds;
    const QPointF corner(bounds.left, bounds.top);
    const QRect now = move.mapRect(QRectF(corner, QPointF(bounds.right, bounds.bottom))).toRect();
    for (QPoint& point : mark.points)
        point = move.map(corner + point).toPoint() - now.topLeft();
    bounds = { now.left(), now.top(), now.left() + now.width(), now.top() + now.height() };
}

// The library's own are layers, which only a view could move.
void MendAnnotations(const TSubject& subject)
{
    if (subject.Change.KeepsPlaces())
        return;
    subject.Record.ZidarUdAnnot->Clear();
    if (subject.Record.ImagingAnnot_Assigned())
        std::erase_if(subject.Record.ImagingAnnot().Objects, [&](TIEImagingObject& mark) {
            const OIAN_MARK_ATTRIBUTES::TBounds& bounds = mark.attrib.lrBounds;
            const QRectF place(QPointF(bounds.left, bounds.top), QPointF(bounds.right, bounds.bottom));
            const bool isThere = subject.Change.Now(place).has_value();
            if (isThere)
                MoveMark(mark, *subject.Change.Move);
            return !isThere;
        });
}

// ---- Measures

void MendDicomTags(const TSubject& subject)
{
    if (!subject.Record.DICOM_Tags_Assigned())
        return;
    TIEDicomTags& tags = subject.Record.DICOM_Tags();
    IEMakeDicomTagsTrue(tags, subject.Change, tags);
}

constexpr void (*RowsOfChanges[])(const TSubject& subject) = { MendOrientation, MendPaper, MendExifBlock, MendThumbnail,
    MendSubjectPlace, MendFocalPlane, MendPhotoshopData, MendSegments, MendTexts, MendAnnotations, MendDicomTags };
// Other programs leave these as they were, so they may be wrong in any file.
constexpr void (*RowsOfAll[])(const TSubject& subject) = { MendColorSpace, MendExifSize, MendXMP };

} // namespace

void IEForgetOtherPicture(TIOParams& params, const TIEBitmap& picture)
{
    if (!picture.Change.IsAnother)
        return;
    params.ResetInfo();
    if (picture.ColorProfile)
        params.InputICCProfile() = *picture.ColorProfile;
}

void IEMovePlacesBack(TIOParams& params, const TIEPictureChange& change)
{
    if (!change.Move || change.KeepsPlaces())
        return;
    TIEPictureChange back;
    back.Moved(change.Move->inverted(), change.After, change.Before);
    const TIEBitmap none;
    const TSubject subject { params, back, none, change.Before };
    MendSubjectPlace(subject);
    MendFocalPlane(subject);
    MoveXMP(subject);
}

void IEDropPreviews(TIOParams& params)
{
    const QByteArray old = params.EXIF_Block;
    if (!old.isEmpty())
        params.EXIF_Block = IEExifBlockWithoutPictures(old);
    TIETagsHandler& note = *params.EXIF_MakerNote;
    QByteArray bytes = note.UnparsedData();
    const auto place = qsizetype(note.Position());
    if (!params.EXIF_Block.isEmpty() && old.mid(place, bytes.size()) == bytes)
        bytes = params.EXIF_Block.mid(place, bytes.size());
    else
        IEBlankPictures(bytes);
    note.SetBytes(bytes);
}

std::unique_ptr<TIOParams> IETrueRecord(
    const TIOParams& params, const TIEPictureChange& change, const TIEBitmap& preview, QSize size)
{
    auto record = std::make_unique<TIOParams>();
    record->Assign(params);
    record->EnableCMS = params.EnableCMS;
    const TSubject subject { *record, change, preview, size };
    // A portrait that was turned back to how it was stored has changed, too: its thumbnail stands upright.
    if (!change.IsNone() || params.EXIF_AppliedOrientation > 1)
        for (const auto mend : RowsOfChanges)
            mend(subject);
    for (const auto mend : RowsOfAll)
        mend(subject);
    return record;
}

std::unique_ptr<TIOParams> IETrueRecord(const TIOParams& params, const TIEBitmap& picture)
{
    return IETrueRecord(params, picture.Change, picture, { picture.Width(), picture.Height() });
}

std::unique_ptr<TIOParams> IETrueRecord(const TIOParams& params, const TIELayerList& layers)
{
    if (const TIEBitmap* const background = layers.empty() ? nullptr : std::as_const(*layers.front()).Bitmap())
        return IETrueRecord(params, *background);
    TIEBitmap another;
    another.Change.Replaced();
    return IETrueRecord(params, another);
}
