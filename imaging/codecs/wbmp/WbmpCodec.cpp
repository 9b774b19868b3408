#include "imaging/codecs/wbmp/WbmpCodec.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/Formats.h"
#include "imaging/io/streams/BufferedReadStream.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/processing/resample/Resample.h"

#include <QIODevice>

namespace {

// Groups of 7 bits, the highest first; the eighth bit says that another one follows.
int ReadNumber(TIEBufferedReadStream& input)
{
    int number = 0;
    for (int i = 0, byte = 0x80; i < 4 && (byte & 0x80); i++) {
        byte = input.Byte();
        if (byte < 0)
            return 0;
        number = number << 7 | (byte & 0x7F);
    }
    return number;
}

QByteArray Number(int value)
{
    QByteArray bytes(1, char(value & 0x7F));
    for (value >>= 7; value > 0; value >>= 7)
        bytes.prepend(char(0x80 | (value & 0x7F)));
    return bytes;
}

// Bits of a size that fits.
TIEBitmap BitsToWrite(const TIEBitmap& bitmap)
{
    const int largest = IEFormatOf(ioWBMP).LargestSide, side = std::max(bitmap.Width(), bitmap.Height());
    TIEBitmap bits = bitmap;
    if (side > largest) {
        const auto scaled = [=](int value) { return std::max(1, int(int64_t(value) * largest / side)); };
        IEResampleBitmapInPlace(bits, rfFastLinear, scaled(bitmap.Width()), scaled(bitmap.Height()));
    }
    bits.SetPixelFormat(ie1g);
    return bits;
}

} // namespace

void ReadWBMPStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    constexpr int LargestSide = 10'000'000;
    TIEBufferedReadStream input(stream);
    const int type = input.Byte(), fixedHeader = input.Byte();
    const int width = ReadNumber(input), height = ReadNumber(input);
    if (type != 0 || fixedHeader != 0 || width < 1 || height < 1 || std::max(width, height) > LargestSide) {
        progress.AbortDamaged("its header can't be read");
        return;
    }
    params.Width = params.OriginalWidth = width;
    params.Height = params.OriginalHeight = height;
    params.BitsPerSample = params.SamplesPerPixel = params.ImageCount = 1;
    params.ColorMap.clear();
    params.UpdateDpi(dpiResetToDefault);
    if (paramsOnly)
        return;
    if (input.Left() == 0 || !IEAllocateDecoded(bitmap, width, height, ie1g, progress)) {
        progress.AbortDamaged("it has no pixels");
        return;
    }
    const int64_t rowSize = (width + 7) / 8;
    progress.Start(height);
    for (int y = 0; y < height; y++)
        if (input.Read(bitmap.Scanline(y), rowSize) < rowSize || !progress.Step(y + 1)) {
            progress.AbortDamaged("its pixels are incomplete");
            return;
        }
}

void WriteWBMPStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams&, TProgressRec& progress)
{
    if (bitmap.IsEmpty())
        throw EIEException("Bitmap is invalid");
    const TIEBitmap bits = BitsToWrite(bitmap);
    const QByteArray header = QByteArray(2, '\0') + Number(bits.Width()) + Number(bits.Height());
    IECheckedWrite(stream, header.constData(), header.size(), progress);
    progress.Start(bits.Height());
    for (int y = 0; y < bits.Height() && progress.Step(y); y++)
        IECheckedWrite(stream, bits.Scanline(y), (bits.Width() + 7) / 8, progress);
}
