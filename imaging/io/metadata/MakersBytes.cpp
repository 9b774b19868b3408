#include "imaging/io/metadata/MakersBytes.h"

#include "imaging/io/metadata/ExifTagTables.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/tiff/TagsHandler.h"
#include "imaging/io/tiff/TiffSpace.h"

namespace {

constexpr qsizetype HeaderSize = 8;

const TTIFFTag* FindNote(const std::vector<TTIFFDirectory>& pages)
{
    const TTIFFTag* const exif = pages.empty() ? nullptr : pages[0].Find(tagExifIFD);
    return exif && !exif->SubIFDs.empty() ? exif->SubIFDs[0].Find(tagMakerNote) : nullptr;
}

} // namespace

QByteArray IEMakersBytes(const TIOParams& params)
{
    const std::shared_ptr<const TTIFFSource> source = IEOpenTIFF(params.EXIF_Block);
    if (!params.EXIF_HasEXIFData || !source)
        return {};
    const std::vector<TTIFFDirectory> pages = IEReadTIFFPages(source, true);
    const TTIFFTag* const note = FindNote(pages);
    const TIETagsHandler& wanted = *params.EXIF_MakerNote;
    if (!note || note->IsDamaged || note->Position < HeaderSize || note->Position != wanted.Position()
        || note->Data() != wanted.UnparsedData())
        return {};

    TTIFFDirectory onlyNote;
    onlyNote.Tags = { *note };
    const TTIFFUsage all(*source, pages), makers(*source, { &onlyNote, 1 });
    QByteArray block = params.EXIF_Block;
    for (TRanges known : { all.Tables, all.Data }) {
        known.Remove(makers.Data);
        for (const auto& [from, to] : known)
            std::fill(block.begin() + from, block.begin() + std::min(qsizetype(to), block.size()), TTIFFSpace::Filler);
    }
    block.append(block.size() % 2, '\0');
    return block.sliced(HeaderSize);
}
