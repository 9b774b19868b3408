#include "editor/files/FurtherContents.h"

#include "editor/document/MDIChild.h"
#include "imaging/codecs/jpeg/JpegLayout.h"
#include "imaging/io/blocks/PhotoshopResources.h"
#include "imaging/io/libjpeg/JpegEngine.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/tiff/IfdReader.h"
#include "platform/ByteReader.h"

#include <QFile>

namespace {

// Other views and depths, as the standard on several pictures in a file lists them; smaller copies don't count.
bool HasFurtherPictures(const TJpegLayout& photo)
{
    constexpr QByteArrayView Start("MPF\0", 4);
    constexpr int Entries = 0xB002;
    constexpr size_t RestOfEntry = 12;
    constexpr uint32_t Kind = 0xFF0000, SmallerCopy = 0x010000;
    for (const TJpegSegment& segment : photo.Find(iejmAPP2, Start)) {
        TIETIFFIFDReader list(photo.Data(segment).sliced(Start.size()).toByteArray());
        if (uint64_t first = 0; !list.ReadHeader(first) || !list.ReadIFD(first))
            continue;
        const QByteArray entries = list.ReadRawData(Entries);
        TByteReader reader(entries, list.Order());
        reader.Skip(sizeof Kind + RestOfEntry); // the photo itself
        while (reader.Left() >= sizeof Kind + RestOfEntry) {
            if ((reader.Number<uint32_t>() & Kind) != SmallerCopy)
                return true;
            reader.Skip(RestOfEntry);
        }
    }
    return false;
}

void LookBehindPhoto(const QByteArray& bytes, QStringList& found)
{
    const TJpegLayout photo(bytes);
    const QByteArrayView rest = QByteArrayView(bytes).sliced(std::min(photo.ImageEnd(), bytes.size()));
    const auto has = [&](const char* text) { return rest.indexOf(QByteArrayView(text)) >= 0; };
    if (has("hdr-gain-map") || has("HDRGainMap") || has("iso:ts:21496"))
        found += QObject::tr("the map that makes it brighter on HDR screens");
    else if (!rest.isEmpty() && HasFurtherPictures(photo))
        found += QObject::tr("the further pictures behind the photo");
    if (has("ftyp"))
        found += QObject::tr("the film behind the photo");
}

void LookIntoHeif(QFile& file, QStringList& found)
{
    constexpr qint64 LongestDescription = 1 << 18;
    const QByteArray start = file.read(LongestDescription);
    if (start.contains("hdrgainmap") || start.contains("tmap"))
        found += QObject::tr("the map that makes it brighter on HDR screens");
}

// They go into the new file as far as they still fit.
void LookAtResources(const QString& path, const TIEPictureChange& change, QSize size, QStringList& found)
{
    constexpr uint16_t WorkPath = 1025, Guides = 1032, Slices = 1050, FirstPath = 2000, LastPath = 2998;
    constexpr qsizetype GuideCount = 12;
    bool hasPaths = false, hasGuides = false, hasSlices = false;
    IEKeepResources(TIOParams(path).TIFF_PhotoshopImageResources, [&](uint16_t id, QByteArrayView data) {
        hasPaths |= id == WorkPath || (id >= FirstPath && id <= LastPath);
        hasGuides |= id == Guides && data.size() >= GuideCount + 4 && IELoadBE32(data.data() + GuideCount) > 0;
        hasSlices |= id == Slices && data.toByteArray().count("sliceID") > 1; // the picture itself is the first one
        return false;
    });
    if (hasPaths && !change.ShowsTheWhole(size))
        found += QObject::tr("paths");
    if (hasGuides && !change.KeepsPlaces())
        found += QObject::tr("guides");
    if (hasSlices && !change.KeepsPlaces())
        found += QObject::tr("slices");
}

void LookAtTags(QFile& file, QStringList& found)
{
    constexpr int ExtraSamples = 338, PlacesOnMap[] = { 33550, 33922, 34264, 34735 };
    TIETIFFIFDReader page(file, 0);
    uint64_t first = 0;
    if (!page.ReadHeader(first) || !page.ReadIFD(first))
        return;
    if (std::ranges::any_of(PlacesOnMap, [&](int tag) { return page.Has(tag); }))
        found += QObject::tr("its place on the map");
    if (std::ranges::count(page.ReadArrayIntegers(ExtraSamples), 0) > 0)
        found += QObject::tr("saved selections");
}

} // namespace

QStringList FurtherContents(const QString& path, int fileType, const TMDIChild* edited)
{
    QStringList found;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return found;
    if (fileType == ioJPEG)
        LookBehindPhoto(file.readAll(), found);
    else if (fileType == ioHEIF)
        LookIntoHeif(file, found);
    else if (fileType == ioTIFF)
        LookAtTags(file, found);
    if (fileType == ioPSD || fileType == ioTIFF) {
        TIEPictureChange change;
        change.Replaced();
        if (edited)
            change = edited->View().BackgroundBitmap().Change;
        LookAtResources(path, change, edited ? edited->View().PageSize() : QSize(), found);
        if (edited && edited->IO().Params().PSD_SavedChannels && !change.KeepsPlaces())
            found += QObject::tr("saved selections");
    }
    if (fileType == ioDICOM && TIOParams(path).SamplesPerPixel == 1)
        found += QObject::tr("its measured values, of which the shades that are seen would be left");
    return found;
}
