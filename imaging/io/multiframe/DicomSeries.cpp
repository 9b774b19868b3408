#include "imaging/io/multiframe/DicomSeries.h"

#include "imaging/bitmap/MultiBitmap.h"
#include "imaging/io/dicom/DicomTags.h"
#include "imaging/io/metadata/TrueDicomTags.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/params/MultiParams.h"

namespace {

constexpr uint16_t FunctionalGroups = 0x5200, Shared = 0x9229, PerFrame = 0x9230;

// What they share of their planes, each has by itself then.
void ShareNoPlanes(TIEDicomTags& tags)
{
    constexpr std::pair<uint16_t, uint16_t> Position(0x0020, 0x9113), Orientation(0x0020, 0x9116),
        Spacing(0x0028, 0x9110);
    TIEDicomItems* const shared = tags.GetTagChildren(FunctionalGroups, Shared);
    TIEDicomItems* const frames = tags.GetTagChildren(FunctionalGroups, PerFrame);
    if (!shared || shared->empty() || !frames)
        return;
    for (const auto& [group, element] : { Position, Orientation, Spacing })
        if (shared->front().GetTag(group, element)) {
            for (TIEDicomTags& frame : *frames)
                if (!frame.GetTag(group, element))
                    frame.CopyTag(shared->front(), group, element);
            shared->front().DeleteTag(group, element, true);
        }
}

} // namespace

void IEMoveDicomFrames(TIOMultiParams& records, const std::vector<int>& frames)
{
    TIEDicomItems groups;
    const TIEDicomTags* known = nullptr;
    bool isSame = true;
    for (const int frame : frames) {
        const TIOParams& record = *records.Params(frame);
        const TIEDicomTags* const tags = record.DICOM_TagsOpt();
        const TIEDicomTag* const all = tags ? tags->GetTag(FunctionalGroups, PerFrame) : nullptr;
        const auto number = size_t(record.ImageIndex);
        isSame &= tags && (!all || (number == groups.size() && all->Children.size() == frames.size()));
        groups.push_back(all && number < all->Children.size() ? all->Children[number] : TIEDicomTags());
        if (tags && (!known || all))
            known = tags;
    }
    if (isSame || !known)
        return;
    TIEDicomTags moved = *known;
    if (TIEDicomItems* const all = moved.GetTagChildren(FunctionalGroups, PerFrame))
        *all = std::move(groups);
    for (const int frame : frames)
        records.Params(frame)->DICOM_Tags() = moved;
}

TIEDicomTags IETrueDicomTags(const TIEDicomTags& read, const TIEMultiBitmap& list, const std::vector<int>& frames)
{
    const auto changeOf = [&](int frame) -> const TIEPictureChange& { return list.Peek(frame).Bitmap->Change; };
    const auto isUntouched = [&](int frame) { return changeOf(frame).IsNone(); };
    if (std::ranges::all_of(frames, isUntouched))
        return read;
    TIEPictureChange ofAll = changeOf(frames.front());
    TIEDicomTags stored = read;
    const auto liesAsFirst = [&](int frame) { return changeOf(frame).Move == ofAll.Move; };
    if (!std::ranges::all_of(frames, liesAsFirst)) {
        const auto isMoved = [&](int frame) { return !changeOf(frame).IsAnother && !changeOf(frame).KeepsPlaces(); };
        ShareNoPlanes(stored);
        ofAll = {};
        ofAll.Pixels = true;
        if (std::ranges::any_of(frames, isMoved)) // so nothing is true of all
            ofAll.Move.reset();
    }
    TIEDicomTags tags = stored;
    IEMakeDicomTagsTrue(tags, ofAll, read);

    const TIEDicomTag* const before = stored.GetTag(FunctionalGroups, PerFrame);
    TIEDicomItems* const now = tags.GetTagChildren(FunctionalGroups, PerFrame);
    for (size_t i = 0; before && now && i < std::min(before->Children.size(), frames.size()); ++i) {
        const TIEPictureChange& change = changeOf(frames[i]);
        (*now)[i] = change.IsAnother ? TIEDicomTags() : before->Children[i];
        if (!change.IsNone())
            IEMakeDicomTagsTrue((*now)[i], change, read);
    }
    return tags;
}
