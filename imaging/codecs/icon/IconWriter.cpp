#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/codecs/icon/IconCodec.h"
#include "imaging/codecs/icon/IconDirectory.h"
#include "imaging/codecs/icon/IconImageWriter.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/Formats.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/pixels/TwoColors.h"
#include "imaging/processing/resample/Resample.h"

#include <QIODevice>

#include <vector>

namespace {

// The directory stands before the images, whose places are known only when all are written.
class TIconFileWriter
{
public:
    TIconFileWriter(QIODevice& stream, int count, TProgressRec& progress)
        : fStream(stream)
        , fProgress(progress)
        , fStart(stream.pos())
        , fCount(count)
    {
        fProgress.Start(count);
        const QByteArray empty(IEIconHeaderSize + count * IEIconEntrySize, '\0');
        IECheckedWrite(fStream, empty.constData(), empty.size(), fProgress);
    }

    bool NextImage() { return fProgress.Step(int(fEntries.size())); }
    void Add(const TIEBitmap& bitmap, const TIEIconImageForm& form, const TIOParams& params);
    void Finish();

private:
    QIODevice& fStream;
    TProgressRec& fProgress;
    qint64 fStart;
    int fCount;
    std::vector<TIEIconEntry> fEntries;
};

void TIconFileWriter::Add(const TIEBitmap& bitmap, const TIEIconImageForm& form, const TIOParams& params)
{
    const auto sideByte = [](int side) { return uint8_t(side < 256 ? side : 0); };
    TIEIconEntry entry;
    entry.Width = sideByte(bitmap.Width());
    entry.Height = sideByte(bitmap.Height());
    if (form.Bits <= 8) {
        entry.ColorCount = uint8_t(std::min(1 << form.Bits, 255));
    } else {
        entry.PlanesOrHotSpotX = 1;
        entry.BitsOrHotSpotY = uint16_t(form.Bits);
    }
    const qint64 begin = fStream.pos();
    IEWriteIconImage(fStream, bitmap, form, params, fProgress);
    entry.DataOffset = uint32_t(begin - fStart);
    entry.DataSize = uint32_t(fStream.pos() - begin);
    fEntries.push_back(entry);
}

void TIconFileWriter::Finish()
{
    if (fProgress.Aborted())
        return;
    std::vector<uint8_t> directory(size_t(IEIconHeaderSize + fCount * IEIconEntrySize));
    IEStoreLE16(&directory[2], iekiIcon);
    IEStoreLE16(&directory[4], uint16_t(fCount));
    uint8_t* at = &directory[IEIconHeaderSize];
    for (const TIEIconEntry& entry : fEntries) {
        at[0] = entry.Width;
        at[1] = entry.Height;
        at[2] = entry.ColorCount;
        IEStoreLE16(at + 4, entry.PlanesOrHotSpotX);
        IEStoreLE16(at + 6, entry.BitsOrHotSpotY);
        IEStoreLE32(at + 8, entry.DataSize);
        IEStoreLE32(at + 12, entry.DataOffset);
        at += IEIconEntrySize;
    }
    const qint64 end = fStream.pos();
    if (!fStream.seek(fStart) || !IECheckedWrite(fStream, directory.data(), qint64(directory.size()), fProgress)
        || !fStream.seek(end))
        IEAbortWriting(fStream, fProgress);
}

// 1, 4, 8, 24 or 32.
int KnownDepth(int bits)
{
    return bits == 1 || bits == 4 || bits == 8 || bits == 32 ? bits : 24;
}

int DepthOfRecord(const TIOParams& params)
{
    return KnownDepth(params.BitsPerSample * params.SamplesPerPixel);
}

QSize SizeOfIcon(const TIEBitmap& bitmap)
{
    const int side = IEFormatOf(ioICO).LargestSide;
    const QSize largest(side, side), size(bitmap.Width(), bitmap.Height());
    return size.boundedTo(largest) == size ? size : size.scaled(largest, Qt::KeepAspectRatio).expandedTo({ 1, 1 });
}

void Resample(TIEBitmap& bitmap, QSize size)
{
    const TResampleFilter filter = bitmap.PixelFormat() == ie1g ? rfNone : IEGlobalSettings().DefaultResampleFilter;
    IEResampleBitmapInPlace(bitmap, filter, size.width(), size.height());
}

// What isn't of the icon's proportions gets transparent margins.
void FitInto(TIEBitmap& bitmap, QSize size)
{
    const QSize fitted = QSize(bitmap.Width(), bitmap.Height()).scaled(size, Qt::KeepAspectRatio).expandedTo({ 1, 1 });
    Resample(bitmap, fitted);
    if (fitted != size)
        IECheckMemory(bitmap.Resize(size.width(), size.height(), clBlack, 0, iehCenter, ievCenter));
}

class TFrameWriter : public TIEFrameWriter
{
public:
    explicit TFrameWriter(QIODevice& stream)
        : fStream(stream)
    { }

    void AddFrame(const TIEBitmap& bitmap, TIOParams& params, TProgressRec&) override
    {
        constexpr int MostImages = 32;
        if (fImages.Count() == MostImages)
            return;
        TIEMultiBitmap::TFrame& image = fImages.Frame(fImages.Add(bitmap));
        image.Params = std::make_shared<TIOParams>();
        image.Params->Assign(params);
        Resample(*image.Bitmap, SizeOfIcon(bitmap));
    }

    void Finish(TProgressRec& progress) override
    {
        std::vector<TIEIconImage> images;
        for (int i = 0; i < fImages.Count(); ++i)
            images.push_back({ fImages.Frame(i).Bitmap.get(), fImages.Frame(i).Params.get() });
        WriteICOImagesStream(fStream, images, progress);
    }

private:
    QIODevice& fStream;
    TIEMultiBitmap fImages;
};

} // namespace

std::unique_ptr<TIEFrameWriter> IEMakeICOFrameWriter(QIODevice& stream, const TIEFramesToWrite&)
{
    return std::make_unique<TFrameWriter>(stream);
}

void WriteICOStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    if (bitmap.IsEmpty())
        throw EIEException("Bitmap is invalid");
    const auto isEmpty = [](QSize size) { return size.width() <= 0 || size.height() <= 0; };
    std::vector<QSize> sizes(params.ICO_Sizes.begin(), std::ranges::find_if(params.ICO_Sizes, isEmpty));
    const bool itself = sizes.empty();
    if (itself)
        sizes.push_back(SizeOfIcon(bitmap));

    const bool oneBit = bitmap.PixelFormat() == ie1g;
    params.ColorMap.clear();
    TIconFileWriter file(stream, int(sizes.size()), progress);
    for (size_t i = 0; i < sizes.size() && file.NextImage(); i++) {
        TIEBitmap resized;
        resized.AssignEx(bitmap);
        FitInto(resized, sizes[i]);
        const int wanted = !itself ? params.ICO_BitCount[i] : bitmap.HasAlphaChannel(true) ? 32 : bitmap.BitCount();
        TIEIconImageForm form;
        form.Bits = wanted ? KnownDepth(wanted) : oneBit ? 1 : DepthOfRecord(params);
        form.AsPng = params.ICO_Format == ieifPNG;
        form.ReserveIndex = true;
        file.Add(resized, form, params);
    }
    file.Finish();
}

void WriteICOImagesStream(QIODevice& stream, std::span<const TIEIconImage> images, TProgressRec& progress)
{
    TIconFileWriter file(stream, int(images.size()), progress);
    for (const TIEIconImage& image : images) {
        if (!file.NextImage())
            break;
        TIEIconImageForm form;
        form.Bits = IEHasPartialAlpha(*image.Bitmap) ? 32
            : image.Bitmap->PixelFormat() == ie1g    ? 1
                                                     : DepthOfRecord(*image.Params);
        form.AsPng = image.Params->ICO_Format == ieifPNG;
        file.Add(*image.Bitmap, form, *image.Params);
    }
    file.Finish();
}
