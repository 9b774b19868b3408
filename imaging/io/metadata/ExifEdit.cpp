#include "imaging/io/metadata/ExifEdit.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/metadata/ExifTagTables.h"
#include "imaging/io/metadata/ExifTags.h"
#include "imaging/io/metadata/HiddenPictures.h"
#include "imaging/io/metadata/Twins.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "imaging/io/tiff/TagsHandler.h"
#include "imaging/io/tiff/TiffPatch.h"
#include "platform/ByteReader.h"

namespace {

using TTagFilter = std::function<bool(int tag)>;

constexpr int TagImageDescription = 270, TagIPTC = 33723, TagICCProfile = 34675, TagPadding = 59932;
constexpr int ResolutionTags[] = { tagXResolution, tagYResolution, tagResolutionUnit };

bool IsResolution(int tag)
{
    return std::ranges::find(ResolutionTags, tag) != std::end(ResolutionTags);
}

bool AnyTag(int)
{
    return true;
}

TIETIFFIFDReader ReadBack(TIETIFFIFDWriter& writer)
{
    constexpr uint32_t Position = 8;
    TIETIFFIFDReader directory(QByteArray(Position, '\0') + writer.Layout(Position));
    directory.LittleEndian = writer.Order() == std::endian::little;
    directory.ReadIFD(Position);
    return directory;
}

// The directories that would be written of a record, without its maker note.
TIETIFFIFDReader Statement(const TIOParams& params, int orientation, std::endian order)
{
    TIETIFFIFDWriter page(order);
    IEWriteEXIFTags(page, params, false);
    page.Remove(tagOrientation);
    page.WriteSingleShort(tagOrientation, orientation);
    return ReadBack(page);
}

TTIFFTag NewTag(int code, int type, uint64_t count, const QByteArray& bytes)
{
    TTIFFTag tag;
    tag.Code = code;
    tag.Type = type;
    tag.Count = count;
    tag.Bytes = bytes;
    return tag;
}

TTIFFTag TagOf(const TIETIFFIFDReader& directory, int index)
{
    return NewTag(directory.GetTag(index), directory.GetDataType(index), directory.GetDataNum(index),
        directory.GetRawData(index));
}

// In place of the old entry, else before the first with a higher code.
TTIFFTag& Put(TTIFFDirectory& directory, TTIFFTag tag)
{
    auto place = std::ranges::find(directory.Tags, tag.Code, &TTIFFTag::Code);
    if (place == directory.Tags.end())
        place = std::ranges::find_if(directory.Tags, [&](const TTIFFTag& other) { return other.Code > tag.Code; });
    else if (!tag.BytesAt)
        tag.Position = place->Position;
    const auto index = place - directory.Tags.begin();
    directory.Remove(tag.Code);
    return *directory.Tags.insert(directory.Tags.begin() + index, std::move(tag));
}

// Runs `edit` on the directory that the tag points to. One that isn't there is made when it gets an entry.
void EditSubIFD(TTIFFDirectory& parent, int code, const std::function<void(TTIFFDirectory&)>& edit)
{
    TTIFFTag* const pointer = parent.Find(code);
    if (pointer && !pointer->SubIFDs.empty()) {
        edit(pointer->SubIFDs[0]);
        return;
    }
    TTIFFDirectory made;
    edit(made);
    if (made.Tags.empty())
        return;
    if (!pointer) {
        Put(parent, NewTag(code, ttLong, 1, {})).SubIFDs = { made };
    } else { // what it holds couldn't be read, and would be lost
        pointer->IsDamaged = true;
        pointer->SubIFDs = { made };
    }
}

bool IsSame(const TIETIFFIFDReader& had, const TIETIFFIFDReader& wanted, int index)
{
    const int old = had.FindTAG(wanted.GetTag(index));
    return old >= 0 && had.GetDataType(old) == wanted.GetDataType(index)
        && had.GetRawData(old) == wanted.GetRawData(index);
}

void PutDifferences(TTIFFDirectory& directory, const TIETIFFIFDReader& had, const TIETIFFIFDReader& wanted,
    const TTagFilter& mayChange = AnyTag, const TTagFilter& mayRemove = AnyTag)
{
    for (int i = 0; i < had.NumTags(); ++i)
        if (const int tag = had.GetTag(i); !wanted.Has(tag) && directory.Find(tag) && mayRemove(tag))
            directory.Remove(tag);
    for (int i = 0; i < wanted.NumTags(); ++i) {
        const int tag = wanted.GetTag(i);
        if (!mayChange(tag))
            continue;
        if (tag == tagGPSIFD || tag == tagInteropIFD)
            EditSubIFD(
                directory, tag, [&](TTIFFDirectory& sub) { PutDifferences(sub, had.SubIFD(tag), wanted.SubIFD(tag)); });
        else if (!IsSame(had, wanted, i))
            Put(directory, TagOf(wanted, i));
    }
}

// The first directory and those under it.
class TGroupEdit
{
public:
    TGroupEdit(TTIFFDirectory& page, const TIOParams& old, const TIOParams& params, int orientation)
        : fPage(page)
        , fOld(old)
        , fParams(params)
        , fHad(Statement(old, old.TIFF_Orientation, page.Source->Order()))
        , fWanted(Statement(params, orientation, page.Source->Order()))
    { }

    void EditPage(const TTagFilter& mayChange, const TTagFilter& mayRemove)
    {
        const auto isPlain = [](int tag) { return tag != tagExifIFD && !IsResolution(tag); };
        PutDifferences(
            fPage, fHad, fWanted, [&](int tag) { return isPlain(tag) && mayChange(tag); },
            [&](int tag) { return isPlain(tag) && mayRemove(tag); });
        // Numbers and unit belong together, and the record has only inches.
        if (IsNewResolution(0) || IsNewResolution(1))
            for (const int tag : ResolutionTags)
                if (fWanted.Has(tag))
                    Put(fPage, TagOf(fWanted, fWanted.FindTAG(tag)));
    }

    void EditExif(TTIFFDirectory& exif) const
    {
        const TIETIFFIFDReader wanted = fWanted.SubIFD(tagExifIFD);
        const bool isNew = exif.Tags.empty();
        PutDifferences(exif, fHad.SubIFD(tagExifIFD), wanted);
        if (isNew && !exif.Tags.empty())
            Put(exif, TagOf(wanted, wanted.FindTAG(tagExifVersion)));
        EditMakerNote(exif);
    }

private:
    bool IsNewResolution(size_t axis) const
    {
        const double wanted = axis ? fParams.EXIF_YResolution : fParams.EXIF_XResolution;
        if (fOld.EXIF_AssumedResolution[axis] > 0)
            return wanted > 0 && wanted != fParams.EXIF_AssumedResolution[axis];
        return wanted > 0 && wanted != (axis ? fOld.EXIF_YResolution : fOld.EXIF_XResolution)
            && wanted != (axis ? fOld.DpiY : fOld.DpiX);
    }

    void EditMakerNote(TTIFFDirectory& exif) const
    {
        const TIETagsHandler& note = *fParams.EXIF_MakerNote;
        const TTIFFTag* const old = exif.Find(tagMakerNote);
        const QByteArray oldBytes = old ? old->Data() : QByteArray();
        const QByteArray& bytes = note.UnparsedData();
        const bool wasRead = oldBytes.size() >= 2;
        if (bytes.isEmpty() && wasRead)
            exif.Remove(tagMakerNote);
        if (bytes.isEmpty() || bytes == oldBytes || bytes.size() > TIETagsHandler::MaxLength
            || (old && note.WriteToBuffer(uint32_t(old->Position)) == oldBytes))
            return;
        TTIFFTag tag = NewTag(tagMakerNote, ttUndefined, uint64_t(bytes.size()), bytes);
        tag.Position = note.Position();
        tag.BytesAt = [&note](uint64_t position) { return note.WriteToBuffer(uint32_t(position)); };
        Put(exif, tag);
    }

    TTIFFDirectory& fPage;
    const TIOParams& fOld;
    const TIOParams& fParams;
    const TIETIFFIFDReader fHad, fWanted;
};

// A block without the pointer may have the values in its first directory.
bool HoldsExifValues(const TTIFFDirectory& page)
{
    return !page.Find(tagExifIFD) && std::ranges::any_of(page.Tags, [](const TTIFFTag& tag) {
        return tag.Code == tagMakerNote || IEHasExifField(TIEExifEntry::Exif, tag.Code);
    });
}

void PutThumbnail(std::vector<TTIFFDirectory>& pages, const QByteArray& jpeg, std::endian order)
{
    pages.resize(std::max<size_t>(pages.size(), 2));
    TTIFFDirectory& page = pages[1];
    std::erase_if(page.Tags, [](const TTIFFTag& tag) { return IEIsOwnedElsewhere(TIEExifEntry::Thumbnail, tag.Code); });
    TIETIFFIFDWriter writer(order);
    IEDescribeThumbnail(writer, uint32_t(jpeg.size()), !page.Find(tagXResolution));
    PutDifferences(page, {}, ReadBack(writer));
    Put(page, NewTag(tagJPEGData, ttLong, 1, jpeg));
}

void ReplaceThumbnail(std::vector<TTIFFDirectory>& pages, const TIOParams& params, int orientation)
{
    const QByteArray jpeg = params.EXIF_Bitmap.Stored(orientation);
    if (jpeg.isEmpty()) {
        pages.resize(1);
        return;
    }
    PutThumbnail(pages, jpeg, pages[0].Source->Order());
    if (pages[1].Find(tagOrientation)) {
        QByteArray value(2, '\0');
        IEStore(value.data(), uint16_t(orientation), pages[0].Source->Order());
        Put(pages[1], NewTag(tagOrientation, ttShort, 1, value));
    }
}

// The orientation for a file whose pixels stay as they are, and which says `stated` now.
int OrientationOfFile(const TIOParams& params, int64_t stated)
{
    const bool wasApplied = params.TIFF_Orientation == 1 && stated > 0 && params.EXIF_AppliedOrientation == stated;
    return wasApplied ? int(stated) : params.TIFF_Orientation;
}

class TBlockEdit
{
public:
    // The thumbnail is stored as the picture is, so it turns only with the pixels.
    TBlockEdit(const TIOParams& params, int orientation, bool pixelsMayTurn)
        : fParams(params)
        , fOrientation(orientation)
        , fBlock(IEOpenTIFF(params.EXIF_Block))
    {
        if (fBlock && IELoadEXIFFromBuffer(params.EXIF_Block, fOld, false))
            fBefore = IEReadTIFFPages(fBlock, true);
        HasNewThumbnail =
            (pixelsMayTurn && orientation != fOld.TIFF_Orientation) || !params.EXIF_Bitmap.IsSame(fOld.EXIF_Bitmap);
    }

    bool HasNewThumbnail;

    std::optional<QByteArray> Result(qsizetype maximumSize, bool withThumbnail) const
    {
        if (fBefore.empty())
            return {};
        std::vector<TTIFFDirectory> pages = fBefore;
        TGroupEdit edit(pages[0], fOld, fParams, fOrientation);
        if (HoldsExifValues(pages[0]))
            edit.EditExif(pages[0]);
        else
            EditSubIFD(pages[0], tagExifIFD, [&](TTIFFDirectory& exif) { edit.EditExif(exif); });
        edit.EditPage(AnyTag, AnyTag);
        if (!withThumbnail)
            pages.resize(1);
        else if (HasNewThumbnail)
            ReplaceThumbnail(pages, fParams, fOrientation);

        const std::optional<TTIFFPatch> patch = IEPatchTIFF(*fBlock, fBefore, pages, uint64_t(maximumSize));
        if (!patch || patch->Size > uint64_t(maximumSize))
            return {};
        return patch->AppliedTo(fParams.EXIF_Block);
    }

private:
    const TIOParams& fParams;
    const int fOrientation;
    const std::shared_ptr<const TTIFFSource> fBlock;
    TIOParams fOld;
    std::vector<TTIFFDirectory> fBefore;
};

} // namespace

std::optional<QByteArray> IEEditExifBlock(const TIOParams& params, qsizetype maximumSize, bool withThumbnail)
{
    if (params.EXIF_Block.isEmpty())
        return {};
    return TBlockEdit(params, params.TIFF_Orientation, true).Result(maximumSize, withThumbnail);
}

std::optional<QByteArray> IEEditExifBlockOfFile(
    const TIOParams& params, const QByteArray& blockOfFile, qsizetype maximumSize)
{
    TIETIFFIFDReader page(blockOfFile);
    if (uint64_t first = 0; page.ReadHeader(first))
        page.ReadIFD(first);
    const TBlockEdit edit(
        params, OrientationOfFile(params, page.ReadInteger(tagOrientation, 0, 1)), params.EXIF_AppliedOrientation != 0);
    const std::optional<QByteArray> block = edit.Result(maximumSize, true);
    return block || !edit.HasNewThumbnail ? block : edit.Result(maximumSize, false);
}

QByteArray IEExifBlockWithoutPictures(const QByteArray& block)
{
    constexpr int Kept[] = { tagExifIFD, tagGPSIFD, tagInteropIFD, tagMakerNote, TagIPTC, TagICCProfile, TagPadding };
    const std::shared_ptr<const TTIFFSource> source = IEOpenTIFF(block);
    if (!source)
        return {};
    const std::vector<TTIFFDirectory> before = IEReadTIFFPages(source, true);
    std::vector<TTIFFDirectory> after = before;
    if (after.empty())
        return {};
    after.resize(std::min<size_t>(after.size(), 2));
    for (const TTIFFTag& tag : before[0].Tags)
        if (IEIsOwnedElsewhere(TIEExifEntry::Image, tag.Code) && !std::ranges::count(Kept, tag.Code))
            after[0].Remove(tag.Code);
    const std::optional<TTIFFPatch> patch = IEPatchTIFF(*source, before, after, uint64_t(block.size()));
    if (!patch)
        return {};
    QByteArray result = patch->AppliedTo(block);
    IEBlankPictures(result);
    return result;
}

void IEEditExifOfPage(TTIFFDirectory& page, const TIOParams& params)
{
    TIETIFFIFDReader directory = page.Source->Data;
    uint64_t next = 0;
    directory.ReadSingleIFD(page.Position, next);
    TIOParams old;
    IEReadEXIFTags(directory, old, false);

    const auto isCopied = [](int tag) {
        return tag == tagGPSIFD || (tag != TagImageDescription && IEHasExifField(TIEExifEntry::Image, tag));
    };
    const auto wasCleared = [&](int tag) {
        return isCopied(tag) && std::ranges::any_of(params.EXIF_Entries, [tag](const TIEExifEntry& entry) {
            return tag == tagGPSIFD ? entry.Directory == TIEExifEntry::GPS
                                    : entry.Directory == TIEExifEntry::Image && entry.Tag == tag;
        });
    };
    TGroupEdit edit(page, old, params, OrientationOfFile(params, old.TIFF_Orientation));
    if (params.EXIF_HasEXIFData)
        EditSubIFD(page, tagExifIFD, [&](TTIFFDirectory& exif) { edit.EditExif(exif); });
    edit.EditPage(isCopied, wasCleared);

    TTIFFTag* const xmp = page.Find(tagXMPPacket);
    if (const QByteArray packet = xmp ? xmp->Data() : QByteArray(), edited = IEFollowTwins(packet, params);
        edited != packet)
        Put(page, NewTag(tagXMPPacket, ttByte, uint64_t(edited.size()), edited));
}
