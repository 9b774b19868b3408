#include "imaging/io/dicom/DicomDictionary.h"

#include "imaging/bitmap/Exception.h"

#include <algorithm>

namespace {

constexpr TIEDicomTagInfo Tags[] = {
#define TAG(group, element, type, status, name) { group, element, type, TIEDicomTagStatus(status) },
#include "imaging/io/dicom/DicomRegistry.inc"
#undef TAG
};

// Letters instead of pointers, which the loader would have to adjust at each start.
constexpr char Names[][71] = {
#define TAG(group, element, type, status, name) name,
#include "imaging/io/dicom/DicomRegistry.inc"
#undef TAG
};

// Curves and overlays repeat in the sixteen even groups from 5000 and 6000 on.
uint16_t ListedGroup(uint16_t group)
{
    const auto first = uint16_t(group & ~0x1E);
    return first == 0x5000 || first == 0x6000 ? first : group;
}

} // namespace

int IEDicomTagCount()
{
    return int(std::size(Tags));
}

int IEDicomTagIndex(uint16_t group, uint16_t element)
{
    const auto key = [](const TIEDicomTagInfo& tag) { return uint32_t(tag.Group) << 16 | tag.Element; };
    const uint32_t wanted = uint32_t(ListedGroup(group)) << 16 | element;
    const TIEDicomTagInfo* found = std::ranges::lower_bound(Tags, wanted, {}, key);
    return found != std::end(Tags) && key(*found) == wanted ? int(found - Tags) : -1;
}

const TIEDicomTagInfo* IEFindDicomTagInfo(uint16_t group, uint16_t element)
{
    const int index = IEDicomTagIndex(group, element);
    return index < 0 ? nullptr : &Tags[index];
}

TIEDicomTagInfo IEDicomTagInfoAt(int index)
{
    if (index < 0 || index >= IEDicomTagCount())
        throw EIEException("Invalid index");
    return Tags[index];
}

QLatin1String IEDicomTagName(uint16_t group, uint16_t element, TIEDicomTagStatus* status)
{
    const int index = IEDicomTagIndex(group, element);
    if (status)
        *status = index < 0 ? iedsProprietary : Tags[index].Status;
    return index < 0 ? QLatin1String() : QLatin1String(&Names[index][0]);
}

TIEDicomTagType IEDicomTagVR(uint16_t group, uint16_t element)
{
    const TIEDicomTagInfo* info = IEFindDicomTagInfo(group, element);
    return info ? info->VR : group % 2 ? dvUSorSS : dvUnknown;
}
