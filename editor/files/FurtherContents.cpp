#include "editor/files/FurtherContents.h"

#include "imaging/codecs/jpeg/JpegLayout.h"
#include "imaging/codecs/psd/PsdCodec.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/tiff/IfdReader.h"
#include "platform/ByteReader.h"

#include <QFile>

namespace {

void LookBehindPhoto(const QByteArray& bytes, QStringList& found)
{
    const qsizetype end = TJpegLayout(bytes).ImageEnd();
    const QByteArrayView rest = QByteArrayView(bytes).sliced(std::min(end, bytes.size()));
    const auto has = [&](const char* text) { return rest.indexOf(QByteArrayView(text)) >= 0; };
    if (has("hdr-gain-map") || has("HDRGainMap") || has("iso:ts:21496"))
        found += QObject::tr("the map that makes it brighter on HDR screens");
    if (has("ftypmp4") || has("ftypisom") || has("ftypqt"))
        found += QObject::tr("the film behind the photo");
}

void LookIntoHeif(QFile& file, QStringList& found)
{
    constexpr qint64 LongestDescription = 1 << 18;
    const QByteArray start = file.read(LongestDescription);
    if (start.contains("hdrgainmap") || start.contains("tmap"))
        found += QObject::tr("the map that makes it brighter on HDR screens");
}

void LookAtResources(QFile& file, QStringList& found)
{
    constexpr int Guides = 1032, WorkPath = 1025, Slices = 1050, FirstPath = 2000, LastPath = 2997;
    constexpr qsizetype GuideCount = 12;
    bool hasPaths = false;
    for (const auto& [id, data] : IEPSDResources(file)) {
        hasPaths |= id == WorkPath || (id >= FirstPath && id <= LastPath);
        if (id == Guides && data.size() >= GuideCount + 4 && IELoadBE32(data.constData() + GuideCount) > 0)
            found += QObject::tr("guides");
        if (id == Slices && data.count("sliceID") > 1) // the picture itself is the first one
            found += QObject::tr("slices");
    }
    if (hasPaths)
        found += QObject::tr("paths");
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

QStringList FurtherContents(const QString& path, int fileType)
{
    QStringList found;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return found;
    if (fileType == ioJPEG)
        LookBehindPhoto(file.readAll(), found);
    else if (fileType == ioHEIF)
        LookIntoHeif(file, found);
    else if (fileType == ioPSD)
        LookAtResources(file, found);
    else if (fileType == ioTIFF)
        LookAtTags(file, found);
    return found;
}
