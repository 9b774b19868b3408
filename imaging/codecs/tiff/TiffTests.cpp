// Recognises files that are TIFF in form.
#include "imaging/codecs/tiff/TiffCodec.h"
#include "imaging/codecs/tiff/TiffTags.h"
#include "imaging/io/metadata/ExifTagTables.h"
#include "imaging/io/tiff/IfdReader.h"

#include <QIODevice>

namespace {

constexpr int PhotometricCFA = 32803, PhotometricLinearRaw = 34892;
constexpr int TagTIFFEPStandard = 37398;
constexpr int TagDNGVersion = 50706;

// Asks the first directory. A failure answers no.
template <typename TTest> bool TestFirstPage(QIODevice& stream, int64_t smallest, const TTest& test)
{
    const qint64 start = stream.pos();
    bool answer = false;
    try {
        uint64_t firstIFD = 0;
        TIETIFFIFDReader page(stream, start);
        answer = stream.size() - start > smallest && page.ReadHeader(firstIFD) && page.ReadIFD(firstIFD) && test(page);
    } catch (const std::exception&) { }
    stream.seek(start);
    return answer;
}

} // namespace

bool IsTIFFStream(QIODevice& stream)
{
    return TestFirstPage(
        stream, 20, [](const TIETIFFIFDReader& page) { return page.Has(tagImageWidth) && page.Has(tagImageLength); });
}

bool IsTIFFRawStream(QIODevice& stream)
{
    return TestFirstPage(stream, 8, [](const TIETIFFIFDReader& page) {
        const int version = page.FindTAG(TagDNGVersion);
        if (version >= 0 && page.GetDataType(version) == ttByte && page.GetDataNum(version) == 4)
            return true;
        const int64_t photometric = page.ReadInteger(tagPhotometric, 0, 0);
        if (photometric == PhotometricCFA || photometric == PhotometricLinearRaw)
            return true;
        // A small preview before the raw data.
        return page.Has(tagSubIFDs) && page.Has(TagTIFFEPStandard) && page.ReadInteger(tagImageWidth, 0, 0) < 200
            && page.ReadInteger(tagImageLength, 0, 0) < 200;
    });
}

bool IsHDPStream(QIODevice& stream)
{
    return stream.peek(2) == "II" && TestFirstPage(stream, 8, [](const TIETIFFIFDReader& page) {
        for (const int tag : { 48256, 48257, 48129, 48320, 48321 })
            if (!page.Has(tag))
                return false;
        return true;
    });
}

int IETIFFGetPageCount(QIODevice& stream)
{
    uint64_t firstIFD = 0;
    int count = 0;
    TIETIFFIFDReader page(stream, stream.pos());
    if (page.ReadHeader(firstIFD))
        page.ReadIFD(-1, firstIFD, count);
    return count;
}
