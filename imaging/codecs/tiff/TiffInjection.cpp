#include "imaging/codecs/tiff/TiffInjection.h"

#include "imaging/io/metadata/ExifEdit.h"
#include "imaging/io/tiff/TiffPatch.h"
#include "imaging/io/tiff/TiffSpace.h"
#include "platform/CopyRange.h"

namespace {

constexpr int64_t PieceSize = 64 << 20; // after which the copying can be stopped

TTIFFDirectory* FindPage(std::vector<TTIFFDirectory>& chain, int index)
{
    for (TTIFFDirectory& directory : chain)
        if (!directory.Tags.empty() && index-- == 0)
            return &directory;
    return nullptr;
}

bool WritePatched(const TTIFFSource& file, const TTIFFPatch& patch, QIODevice& output, const TProgressRec& progress)
{
    const int64_t base = output.pos(), size = file.Data.BytesFrom(0);
    for (int64_t done = 0; done < size; done += PieceSize) {
        if (progress.Aborted())
            return false;
        if (!IECopyRange(*file.Stream, file.Data.StreamBase + done, output, std::min(size - done, PieceSize)))
            return IEAbortWriting(output, progress);
    }
    for (const auto& [position, bytes] : patch.Pieces) {
        if (!output.seek(base + int64_t(position)))
            return IEAbortWriting(output, progress);
        if (!IECheckedWrite(output, bytes.constData(), bytes.size(), progress))
            return false;
    }
    return output.seek(base + std::max(size, int64_t(patch.Size)));
}

} // namespace

bool IEInjectTIFFEXIF(
    QIODevice& input, QIODevice& output, const TIOParams& params, int pageIndex, const TProgressRec& progress)
{
    const std::shared_ptr<const TTIFFSource> file = IEOpenTIFF(input, input.pos());
    if (!file)
        return progress.AbortDamaged(QStringLiteral("it doesn't begin as a TIFF file"));
    const std::vector<TTIFFDirectory> before = IEReadTIFFPages(file, true);
    // Whatever is added at the end would become a part of the picture.
    if (TTIFFUsage(*file, before).IsImageCut)
        return progress.AbortDamaged(QStringLiteral("its end is missing"));
    std::vector<TTIFFDirectory> after = before;
    TTIFFDirectory* const page = FindPage(after, pageIndex);
    if (!page)
        return progress.Abort(QStringLiteral("The file has no such page."));
    IEEditExifOfPage(*page, params);
    const std::optional<TTIFFPatch> patch = IEPatchTIFF(*file, before, after, INT64_MAX);
    if (!patch)
        return progress.Abort(QStringLiteral("The metadata can't be written into this file without harming it."));
    return WritePatched(*file, *patch, output, progress);
}
