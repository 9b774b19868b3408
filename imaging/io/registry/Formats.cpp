#include "imaging/io/registry/Formats.h"

namespace {

using enum TIEExtension::TUse;

constexpr TIEPixelFormats BitsOrColors(ie1g, ie24RGB);
constexpr TIEPixelFormats GrayOrDeepColors(ie1g, ie8g, ie16g, ie24RGB, ie48RGB);

#define IE_FORMAT(Id, Number, ...) { .FileType = Id, __VA_ARGS__ },
constexpr TIEFormat Formats[] = {
#include "imaging/io/registry/Formats.inc"
};
#undef IE_FORMAT

constexpr TIEFormat OfPlugIns = { .Pixels = BitsOrColors, .Alpha = ieahFull };

} // namespace

std::span<const TIEFormat> IEFormats()
{
    return Formats;
}

const TIEFormat& IEFormatOf(int fileType)
{
    const auto found = std::ranges::find(Formats, fileType, &TIEFormat::FileType);
    return found == std::end(Formats) ? OfPlugIns : *found;
}
