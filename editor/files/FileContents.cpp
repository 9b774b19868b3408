#include "editor/files/FileContents.h"

#include "controls/commands/Messages.h"
#include "controls/widgets/ProgressWindow.h"
#include "imaging/bitmap/MultiBitmap.h"
#include "imaging/codecs/jpeg/JpegLayout.h"
#include "imaging/codecs/png/PngCodec.h"
#include "imaging/codecs/psd/PsdCodec.h"
#include "imaging/io/blocks/PhotoshopResources.h"
#include "imaging/io/icc/PictureColors.h"
#include "imaging/io/libjpeg/JpegEngine.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/FrameCount.h"
#include "imaging/io/streams/StreamHelpers.h"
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

// They go into the new file as far as they still fit.
void LookAtResources(const TIOParams& record, const TReplacingPicture& by, QStringList& found)
{
    constexpr uint16_t WorkPath = 1025, Guides = 1032, Slices = 1050, FirstPath = 2000, LastPath = 2998;
    constexpr qsizetype GuideCount = 12;
    bool hasPaths = false, hasGuides = false, hasSlices = false;
    IEKeepResources(record.TIFF_PhotoshopImageResources, [&](uint16_t id, QByteArrayView data) {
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

void LookAtPages(QFile& file, const TReplacingPicture& by, TFileContents& found)
{
    constexpr int BitsPerSample = 258, Photometric = 262, ExtraSamples = 338;
    constexpr int PlacesOnMap[] = { 33550, 33922, 34264, 34735 };
    constexpr uint64_t Inks = 5, OfUnknownUse = 0;
    bool hasPlace = false, hasSelections = false;
    const TIETIFFHandler pages(file);
    for (int page = 0; page < pages.PageCount(); ++page) {
        if (by.Pages && !by.Pages->contains(page))
            continue;
        const TTIFFDirectory& tags = *pages.Page(page);
        const auto numbers = [&](int code) {
            const TTIFFTag* const tag = tags.Find(code);
            return tag ? tag->Numbers(pages.Order()) : std::vector<uint64_t>();
        };
        TColorDepth colors;
        for (const uint64_t bits : numbers(BitsPerSample))
            colors.Bits = std::max(colors.Bits, int(bits));
        colors.HasInks = std::ranges::count(numbers(Photometric), Inks) > 0;
        if (by.Pages) {
            found.LossesOfPages += colors.Losses(by.Pages->at(page));
        } else {
            found.Colors.Bits = std::max(found.Colors.Bits, colors.Bits);
            found.Colors.HasInks |= colors.HasInks;
        }
        hasPlace |= std::ranges::any_of(PlacesOnMap, [&](int tag) { return tags.Find(tag); });
        hasSelections |= std::ranges::count(numbers(ExtraSamples), OfUnknownUse) > 0;
    }
    found.LossesOfPages.removeDuplicates();
    if (hasPlace)
        found.Others += QObject::tr("its place on the map");
    if (hasSelections)
        found.Others += QObject::tr("saved selections");
}

void LookAtLayers(QFile& file, const TReplacingPicture& by, TFileContents& found)
{
    const TPSDContents contents = IEReadPSDContents(file);
    found.Layers = contents.Layers;
    found.Colors.HasInks = contents.HasInks;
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

void LookAtDrawing(int fileType, const TReplacingPicture& by, TFileContents& found)
{
    if (by.HasWrittenFile)
        return;
    found.Drawings = { QObject::tr("text"), QObject::tr("drawings") };
    if (fileType == ioPDF) // whose pages are drawn with fewer dots than some scans have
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

int FramesIn(QFile& file, int fileType)
{
    return fileType == ioPNG ? IEPNGFrameCount(file) : IEGetFileFramesCount(file.fileName(), fileType);
}

} // namespace

// ---- Colors

TColorDepth::TColorDepth(const TIEBitmap& picture)
    : Bits(std::max(picture.BitCount() / std::max(picture.ChannelCount(), 1), 8))
    , HasInks(picture.PixelFormat() == ieCMYK)
{ }

TColorDepth::TColorDepth(const TIOParams& record)
    : Bits(std::max(record.BitsPerSample, 8))
    , HasInks(record.FileType == ioTIFF ? record.TIFF_PhotometInterpret == ioTIFF_CMYK
                                        : record.FileType == ioJPEG
                  && (record.JPEG_ColorSpace == ioJPEG_CMYK || record.JPEG_ColorSpace == ioJPEG_YCbCrK))
{ }

QStringList TColorDepth::Losses(const TColorDepth& by) const
{
    QStringList losses;
    if (Bits > by.Bits)
        losses += QObject::tr("Its %1 bits for each color would become %2.").arg(Bits).arg(by.Bits);
    if (HasInks && !by.HasInks)
        losses += QObject::tr("Its inks (CMYK) would become red, green and blue.");
    return losses;
}

TReplacingPages EditedPages(const TIEMultiBitmap& pages)
{
    TReplacingPages edited;
    for (int i = 0; i < pages.Count(); ++i)
        if (const TIEMultiBitmap::TFrame& page = pages.Peek(i); page.Params && !page.Source)
            edited.emplace(page.Params->ImageIndex, *page.Bitmap);
    return edited;
}

// ---- All

QStringList TFileContents::Losses(const TFileContents& by) const
{
    QStringList losses;
    if (Layers > 1 && by.Layers <= 1)
        losses += QObject::tr("Its %1 layers would become one picture.").arg(Layers);
    else if (Pages > 1 && by.Pages <= 1)
        losses += QObject::tr("Its %1 pages would become one picture.").arg(Pages);
    return losses + Colors.Losses(by.Colors) + LossesOfPages + FurtherLosses(by);
}

QStringList TFileContents::FurtherLosses(const TFileContents& by) const
{
    QStringList losses;
    if (const QStringList drawings = Except(Drawings, by.Drawings); !drawings.isEmpty())
        losses +=
            QObject::tr("Its %1 would become pixels.").arg(QLocale(QLocale::English).createSeparatedList(drawings));
    if (const QStringList others = Except(Others, by.Others); !others.isEmpty())
        losses += QObject::tr("It would lose: %1.").arg(others.join(", "));
    return losses;
}

TFileContents ContentsOfFile(const QString& path, const TReplacingPicture& by)
{
    TFileContents found;
    const int fileType = IEFileTypeOfFile(path, ieftContentFirst);
    QFile file(path);
    if (!IEOpenForReading(file)) {
        if (QFileInfo::exists(path))
            found.Others += QObject::tr("all that it holds, which can't be read");
        return found;
    }
    TIOParams record(path);
    found.Pages = FramesIn(file, fileType);
    file.seek(0);
    if (fileType != ioTIFF && fileType != ioDICOM) // whose pages have their own, and whose values tell more than shades
        found.Colors = TColorDepth(record);
    if (fileType == ioPDF || fileType == ioSVG || fileType == ioPS)
        LookAtDrawing(fileType, by, found);
    else if (fileType == ioJPEG)
        LookBehindPhoto(file.readAll(), by, found.Others);
    else if (fileType == ioHEIF)
        LookIntoHeif(file, found.Others);
    else if (fileType == ioTIFF)
        LookAtPages(file, by, found);
    else if (fileType == ioPSD)
        LookAtLayers(file, by, found);
    else if (fileType == ioIEN)
        found.Layers = record.IEN_LayerCount;
    else if (fileType == ioAVI)
        ListenToFilm(file, found.Others);
    else if (fileType == ioDICOM && !by.HasWrittenFile && record.SamplesPerPixel == 1)
        found.Others += QObject::tr("its measured values, of which the shades that are seen would be left");
    if (fileType == ioPSD || (fileType == ioTIFF && (!by.Pages || by.Pages->contains(0))))
        LookAtResources(record, by, found.Others);
    const bool isCopied = by.Pages && by.Pages->empty();
    if (!by.KeepsProfile && !isCopied && record.InputICCProfile_Assigned() && IEHasWideColors(record.InputICCProfile()))
        found.Others += QObject::tr("the colors that only wide screens show");
    return found;
}

int FramesIn(const QString& path)
{
    QFile file(path);
    return IEOpenForReading(file) ? FramesIn(file, IEFileTypeOfFile(path, ieftContentFirst)) : 0;
}

bool MayLoseFurtherContents(
    QWidget* window, const QString& title, const QStringList& paths, const TReplacingPicture& by)
{
    std::vector<QStringList> losses(size_t(paths.size()));
    const auto look = [&](TWorker& worker) {
        RunSideBySide(worker, paths.size(),
            [&](qsizetype index) { losses[size_t(index)] = ContentsOfFile(paths[index], by).FurtherLosses({}); });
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
