#include "imaging/codecs/tiff/TiffInjection.h"

#include "imaging/io/metadata/ExifTagTables.h"
#include "imaging/io/metadata/ExifTags.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "imaging/io/tiff/TagsHandler.h"
#include "imaging/io/tiff/TiffPageWriter.h"
#include "platform/ByteReader.h"

#include <algorithm>

namespace {

constexpr int CopiedTags[] = { 271, 272, 306, tagOrientation, tagXResolution, tagYResolution, tagResolutionUnit, 305,
    315, tagWhitePoint, tagYCbCrPositioning, tagPrimaryChromaticities, tagYCbCrCoefficients, tagReferenceBlackWhite,
    33432, tagRating, 40091, 40092, 40093, 40094, 40095, tagExifIFD, tagGPSIFD };

// The record's group as a file of its own, in the byte order of the file that it goes into.
std::vector<TTIFFDirectory> MakeGroup(const TIOParams& params, std::endian order)
{
    QByteArray header(8, '\0');
    header.replace(0, 2, order == std::endian::little ? "II" : "MM");
    IEStore(header.data() + 2, uint16_t(42), order);
    IEStore(header.data() + 4, uint32_t(header.size()), order);
    TIETIFFIFDWriter page(order);
    IEWriteEXIFTags(page, params);
    const std::shared_ptr<const TTIFFSource> source = IEOpenTIFF(header + page.Layout(uint32_t(header.size())));
    return source ? IEReadTIFFPages(source) : std::vector<TTIFFDirectory>();
}

bool IsSame(const TTIFFDirectory& first, const TTIFFDirectory& second);

bool IsSame(const TTIFFTag& first, const TTIFFTag& second)
{
    if (!first.SubIFDs.empty())
        return std::ranges::equal(
            first.SubIFDs, second.SubIFDs, [](const auto& a, const auto& b) { return IsSame(a, b); });
    return first.Type == second.Type && first.Count == second.Count && first.Data() == second.Data();
}

bool IsSame(const TTIFFDirectory& first, const TTIFFDirectory& second)
{
    return first.Tags.size() == second.Tags.size() && std::ranges::all_of(first.Tags, [&](const TTIFFTag& tag) {
        const TTIFFTag* other = second.Find(tag.Code);
        return other && IsSame(tag, *other);
    });
}

// A maker note that the record has from this very file stays where it is.
void KeepMakerNote(const TTIFFTag& oldExif, TTIFFTag& newExif, const TIOParams& params)
{
    if (oldExif.SubIFDs.empty() || newExif.SubIFDs.empty())
        return;
    const TTIFFTag* const oldNote = oldExif.SubIFDs[0].Find(tagMakerNote);
    TTIFFTag* const newNote = newExif.SubIFDs[0].Find(tagMakerNote);
    if (oldNote && newNote && oldNote->Data() == params.EXIF_MakerNote->UnparsedData())
        *newNote = *oldNote;
}

// Pixels per inch, 0 when the page doesn't say.
double ResolutionOf(const TTIFFDirectory& page, int tag)
{
    const TTIFFTag* const resolution = page.Find(tag);
    const QByteArray value = resolution && resolution->Type == ttRational ? resolution->Data() : QByteArray();
    TByteReader reader(value, page.Source->Order());
    const auto numerator = reader.Number<uint32_t>(), denominator = reader.Number<uint32_t>();
    const TTIFFTag* const unit = page.Find(tagResolutionUnit);
    const bool isCentimetre = unit && unit->Numbers(reader.Order) == std::vector<uint64_t> { 3 };
    return denominator ? numerator / double(denominator) * (isCentimetre ? 2.54 : 1) : 0;
}

// Numbers and unit belong together, and the record has only inches.
bool HasSameResolution(const TTIFFDirectory& page, const TTIFFDirectory& group)
{
    return std::ranges::all_of(std::array { int(tagXResolution), int(tagYResolution) }, [&](int tag) {
        return !group.Find(tag) || std::abs(ResolutionOf(page, tag) - ResolutionOf(group, tag)) < 0.01;
    });
}

void PutInto(TTIFFDirectory& page, TTIFFDirectory& group, const TIOParams& params)
{
    const bool keepsResolution = HasSameResolution(page, group);
    for (const int code : CopiedTags) {
        TTIFFTag* const added = group.Find(code);
        const bool isResolution = code == tagXResolution || code == tagYResolution || code == tagResolutionUnit;
        if (!added || (isResolution && keepsResolution) || (code == tagExifIFD && !params.EXIF_HasEXIFData))
            continue;
        const TTIFFTag* const old = page.Find(code);
        if (old && code == tagExifIFD)
            KeepMakerNote(*old, *added, params);
        if (old && IsSame(*old, *added))
            continue;
        // Where a page says nothing, it is upright already.
        if (!old && code == tagOrientation && params.TIFF_Orientation == 1)
            continue;
        page.Remove(code);
        page.Tags.push_back(*added);
    }
}

} // namespace

bool IEInjectTIFFEXIF(
    QIODevice& input, QIODevice& output, const TIOParams& params, int pageIndex, const TProgressRec& progress)
{
    const std::shared_ptr<const TTIFFSource> file = IEOpenTIFF(input, input.pos());
    if (!file)
        return false;
    std::vector<TTIFFDirectory> pages = IEReadTIFFPages(file);
    std::vector<TTIFFDirectory> group = MakeGroup(params, file->Order());
    if (pageIndex < 0 || size_t(pageIndex) >= pages.size() || group.empty())
        return false;
    PutInto(pages[size_t(pageIndex)], group[0], params);
    TTIFFPageWriter writer(output, file->Order(), file->Version, progress);
    return writer.WriteUpdate(*file, pages);
}
