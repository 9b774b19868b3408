// Small TIFF files for tests.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/tiff/TiffCodec.h"
#include "imaging/codecs/tiff/TiffTags.h"
#include "imaging/io/metadata/ExifTagTables.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "platform/ByteReader.h"
#include "platform/Streams.h"

#include <map>

using TTiffTags = std::map<int, std::vector<int>>;

constexpr int TiffDataStart = 8;

// The data, then the directory. One strip that holds all of it, unless the tags say something else.
inline QByteArray MakeTIFF(const QByteArray& data, TTiffTags tags, std::endian order = std::endian::little)
{
    tags.insert({ tagStripOffsets, { TiffDataStart } });
    tags.insert({ tagStripByteCounts, { int(data.size()) } });
    TIETIFFIFDWriter ifd(order);
    for (const auto& [tag, values] : tags)
        ifd.WriteMultiLong(tag, std::vector<uint32_t>(values.begin(), values.end()));
    char header[TiffDataStart];
    std::memcpy(header, order == std::endian::little ? "II" : "MM", 2);
    IEStore(header + 2, uint16_t(42), order);
    const auto position = uint32_t((TiffDataStart + data.size() + 1) & ~1);
    IEStore(header + 4, position, order);
    QByteArray file = QByteArray(header, TiffDataStart) + data;
    file.resize(position, '\0');
    return file + ifd.Layout(position);
}

struct TTiffRead
{
    TIEBitmap Bitmap;
    TIOParams Params;
    std::atomic<bool> Aborting = false;

    TTiffRead() = default;
    explicit TTiffRead(const QByteArray& file, bool native = true)
    {
        Params.NativePixelFormat = native;
        Read(file);
    }
    void Read(const QByteArray& file)
    {
        TIEBlockStream stream(file);
        TProgressRec progress(Aborting);
        ReadTIFFStream(stream, Bitmap, Params, progress);
    }
    // The first pixels of the first row.
    std::vector<int> Levels(int count) const
    {
        std::vector<int> levels;
        for (int x = 0; x < count; ++x)
            levels.push_back(
                Bitmap.PixelFormat() == ie16g ? Bitmap.Scanline<uint16_t>(0)[x] : Bitmap.GetPixels(x, 0).g);
        return levels;
    }
};
