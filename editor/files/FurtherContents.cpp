#include "editor/files/FurtherContents.h"

#include "controls/commands/Messages.h"
#include "controls/widgets/ProgressWindow.h"
#include "imaging/codecs/jpeg/JpegLayout.h"
#include "imaging/codecs/psd/PsdCodec.h"
#include "imaging/io/blocks/PhotoshopResources.h"
#include "imaging/io/libjpeg/JpegEngine.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/tiff/IfdReader.h"
#include "imaging/io/tiff/TiffHandler.h"
#include "platform/ByteReader.h"
#include "platform/SideBySide.h"

#include <QFileInfo>
#include <QLocale>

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

void LookBehindPhoto(const QByteArray& bytes, const TReplacingPicture& by, QStringList& found)
{
    const TJpegLayout photo(bytes);
    const QByteArrayView rest = QByteArrayView(bytes).sliced(std::min(photo.ImageEnd(), bytes.size()));
    const auto has = [&](const char* text) { return rest.indexOf(QByteArrayView(text)) >= 0; };
    if (has("hdr-gain-map") || has("HDRGainMap") || has("iso:ts:21496"))
        found += QObject::tr("the map that makes it brighter on HDR screens");
    else if (!rest.isEmpty() && HasFurtherPictures(photo))
        found += QObject::tr("the further pictures behind the photo");
    if (!by.KeepsFilm && has("ftyp"))
        found += QObject::tr("the film behind the photo");
}

void LookIntoHeif(QFile& file, QStringList& found)
{
    constexpr qint64 LongestDescription = 1 << 18;
    const QByteArray start = file.read(LongestDescription);
    if (start.contains("hdrgainmap") || start.contains("tmap"))
        found += QObject::tr("the map that makes it brighter on HDR screens");
}

bool IsWrittenAnew(const TReplacingPicture& by, int page)
{
    return !by.Pages || std::ranges::count(*by.Pages, page) > 0;
}

// They go into the new file as far as they still fit.
void LookAtResources(const QString& path, const TReplacingPicture& by, QStringList& found)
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
    if (hasPaths && !by.Change.ShowsTheWhole())
        found += QObject::tr("paths");
    if (hasGuides && !by.Change.KeepsPlaces())
        found += QObject::tr("guides");
    if (hasSlices && !by.Change.KeepsPlaces())
        found += QObject::tr("slices");
}

void LookAtTags(QFile& file, const TReplacingPicture& by, QStringList& found)
{
    constexpr int ExtraSamples = 338, PlacesOnMap[] = { 33550, 33922, 34264, 34735 };
    bool hasPlace = false, hasSelections = false;
    const TIETIFFHandler pages(file);
    for (int page = 0; page < pages.PageCount(); ++page) {
        if (!IsWrittenAnew(by, page))
            continue;
        const TTIFFDirectory& tags = *pages.Page(page);
        const TTIFFTag* const extra = tags.Find(ExtraSamples);
        hasPlace |= std::ranges::any_of(PlacesOnMap, [&](int tag) { return tags.Find(tag); });
        hasSelections |= extra && std::ranges::count(extra->Numbers(pages.Order()), 0) > 0;
    }
    if (hasPlace)
        found += QObject::tr("its place on the map");
    if (hasSelections)
        found += QObject::tr("saved selections");
}

void LookAtLayers(QFile& file, const TReplacingPicture& by, TFurtherContents& found)
{
    const TPSDContents contents = IEReadPSDContents(file);
    if (contents.HasTexts)
        found.Drawings += QObject::tr("text");
    if (contents.HasShapes)
        found.Drawings += QObject::tr("shapes");
    if (contents.HasSmartObjects)
        found.Drawings += QObject::tr("smart objects");
    if (contents.HasGroups)
        found.Others += QObject::tr("the groups of its layers");
    if (contents.HasEffects)
        found.Others += QObject::tr("effects and adjustments");
    if (contents.HasSavedSelections && !by.Change.KeepsPlaces())
        found.Others += QObject::tr("saved selections");
}

void LookAtDrawing(int fileType, const TReplacingPicture& by, TFurtherContents& found)
{
    if (by.HasWrittenFile)
        return;
    found.Drawings = { QObject::tr("text"), QObject::tr("drawings") };
    if (fileType == ioPDF) // whose pages are read with 72 dots per inch
        found.Others += QObject::tr("the sharpness of its scans");
}

void ListenToFilm(QFile& file, QStringList& found)
{
    constexpr qint64 LongestStart = 1 << 18;
    const QByteArray start = file.read(LongestStart);
    for (qsizetype at = start.indexOf("auds"); at >= 0; at = start.indexOf("auds", at + 1))
        if (at >= 8 && start.sliced(at - 8, 4) == "strh") {
            found += QObject::tr("its sound");
            return;
        }
}

QStringList Except(QStringList all, const QStringList& some)
{
    all.removeIf([&](const QString& one) { return some.contains(one); });
    return all;
}

} // namespace

TFurtherContents TFurtherContents::Without(const TFurtherContents& kept) const
{
    return { Except(Drawings, kept.Drawings), Except(Others, kept.Others) };
}

QStringList TFurtherContents::Losses() const
{
    QStringList losses;
    if (!Drawings.isEmpty())
        losses +=
            QObject::tr("Its %1 would become pixels.").arg(QLocale(QLocale::English).createSeparatedList(Drawings));
    if (!Others.isEmpty())
        losses += QObject::tr("It would lose: %1.").arg(Others.join(", "));
    return losses;
}

TFurtherContents FurtherContentsOf(const QString& path, const TReplacingPicture& by)
{
    TFurtherContents found;
    const int fileType = IEFileTypeOfFile(path, ieftContentFirst);
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return found;
    if (fileType == ioPDF || fileType == ioSVG || fileType == ioPS)
        LookAtDrawing(fileType, by, found);
    else if (fileType == ioJPEG)
        LookBehindPhoto(file.readAll(), by, found.Others);
    else if (fileType == ioHEIF)
        LookIntoHeif(file, found.Others);
    else if (fileType == ioTIFF)
        LookAtTags(file, by, found.Others);
    else if (fileType == ioPSD)
        LookAtLayers(file, by, found);
    else if (fileType == ioAVI)
        ListenToFilm(file, found.Others);
    else if (fileType == ioDICOM && !by.HasWrittenFile && TIOParams(path).SamplesPerPixel == 1)
        found.Others += QObject::tr("its measured values, of which the shades that are seen would be left");
    if (fileType == ioPSD || (fileType == ioTIFF && IsWrittenAnew(by, 0)))
        LookAtResources(path, by, found.Others);
    return found;
}

bool MayLoseFurtherContents(
    QWidget* window, const QString& title, const QStringList& paths, const TReplacingPicture& by)
{
    std::vector<QStringList> losses(size_t(paths.size()));
    const auto look = [&](TWorker& worker) {
        RunSideBySide(worker, paths.size(),
            [&](qsizetype index) { losses[size_t(index)] = FurtherContentsOf(paths[index], by).Losses(); });
    };
    if (!WaitWithProgress(window, title, look))
        return false;
    QStringList lines;
    for (qsizetype index = 0; index < paths.size(); ++index)
        if (const QStringList& lost = losses[size_t(index)]; !lost.isEmpty())
            lines += QFileInfo(paths[index]).fileName() + ": " + lost.join(' ');
    return lines.isEmpty()
        || Confirm(window, title, QObject::tr("%1 file(s) hold more than the new ones would.").arg(lines.size()),
            lines.join('\n'), QObject::tr("&Replace"));
}
