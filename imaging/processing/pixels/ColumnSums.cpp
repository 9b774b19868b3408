#include "imaging/processing/pixels/ColumnSums.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Vectorise.h"

namespace {

IE_VECTORISED
void AddRow(int32_t* sums, const uint8_t* row, size_t count, int16_t sign)
{
    for (size_t i = 0; i < count; ++i)
        sums[i] += int16_t(row[i] * sign);
}

} // namespace

TIEColumnSums::TIEColumnSums(const TIEBitmap& bitmap)
    : fBitmap(bitmap)
    , fSums(size_t(bitmap.Width()) * size_t(bitmap.BitCount() / 8))
{ }

const int32_t* TIEColumnSums::Of(int top, int end)
{
    for (; fTop < std::min(top, fEnd); ++fTop)
        AddRow(fSums.data(), fBitmap.Scanline(fTop), fSums.size(), -1);
    fTop = top;
    for (fEnd = std::max(fEnd, top); fEnd < end; ++fEnd)
        AddRow(fSums.data(), fBitmap.Scanline(fEnd), fSums.size(), 1);
    return fSums.data();
}
