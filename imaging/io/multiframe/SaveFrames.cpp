#include "imaging/io/dicom/DicomTags.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/metadata/TrueRecord.h"
#include "imaging/io/multiframe/DicomSeries.h"
#include "imaging/io/multiframe/FrameSources.h"
#include "imaging/io/multiframe/MultiFrameWork.h"
#include "imaging/io/registry/DialogFilter.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/Formats.h"
#include "imaging/io/tiff/TiffStoredPage.h"
#include "imaging/processing/resample/Resample.h"
#include "platform/SafeFile.h"

#include <QScopedValueRollback>

namespace {

// Of a frame that isn't decoded: no less than it will take.
int64_t PixelBytesOf(const TIEMultiBitmap::TFrame& frame)
{
    if (!frame.Source)
        return int64_t(frame.Bitmap->RowLen()) * frame.Bitmap->Height();
    constexpr double Most = 1e12; // a damaged file may state anything
    const TIOParams& record = *frame.Params;
    const double bytes = std::max(std::ceil(double(record.BitsPerSample) * record.SamplesPerPixel / 8), 3.0);
    return int64_t(std::clamp((record.Width * bytes + 3) * record.Height, 0.0, Most));
}

// Some readers order a TIFF file's pages by their numbers.
void NumberPages(TIOMultiParams& records, const std::vector<int>& frames)
{
    for (int number = 0; const int frame : frames) {
        records.Params(frame)->TIFF_PageNumber = number++;
        records.Params(frame)->TIFF_PageCount = int(frames.size());
    }
}

void NumberFrames(TIOMultiParams& records, const std::vector<int>& frames)
{
    IEMoveDicomFrames(records, frames); // by the old numbers
    for (int number = 0; const int frame : frames)
        records.Params(frame)->SetImageIndex(number++);
}

QSize SizeWhenRead(const TIEMultiBitmap& frames, int index)
{
    const TIEMultiBitmap::TFrame& frame = frames.Peek(index);
    if (frame.Source)
        return frame.Source->ReadSize();
    const QSize before = frame.Bitmap->Change.Before;
    return before.isEmpty() ? QSize(frame.Bitmap->Width(), frame.Bitmap->Height()) : before;
}

// Some TIFF files keep a smaller copy of a page beside it, mostly behind. It is marked, but so are all pages of some
// scanners. The index of the page; -1: this is no such copy.
int PictureOfThumbnail(const TIEMultiBitmap& frames, int index)
{
    constexpr int ReducedResolution = 1;
    const auto isMarked = [&](int frame) {
        const std::shared_ptr<TIOParams>& record = frames.Record(frame);
        return record && record->FileType == ioTIFF && (record->TIFF_NewSubfileType & ReducedResolution);
    };
    if (!isMarked(index))
        return -1;
    for (const int step : { -1, 1 }) {
        int whole = index + step;
        while (whole >= 0 && whole < frames.Count() && isMarked(whole))
            whole += step;
        if (whole < 0 || whole >= frames.Count())
            continue;
        const QSize copy = SizeWhenRead(frames, index), picture = SizeWhenRead(frames, whole);
        if (copy.width() < picture.width() && copy.height() < picture.height())
            return whole;
    }
    return -1;
}

// Where its picture has changed and it hasn't. nullptr: it stays.
std::shared_ptr<TIEBitmap> ThumbnailMadeAnew(const TIEMultiBitmap& frames, int index)
{
    const int whole = PictureOfThumbnail(frames, index);
    const TIEBitmap* const shown = whole < 0 || frames.Peek(whole).Source ? nullptr : frames.Peek(whole).Bitmap.get();
    if (!shown || shown->IsEmpty() || shown->Change.IsNone())
        return nullptr;
    const std::shared_ptr<TIEBitmap> old = frames.Lend(index);
    if (!old->Change.IsNone())
        return nullptr;
    auto copy = std::make_shared<TIEBitmap>(*shown);
    const QSize size = QSize(shown->Width(), shown->Height())
                           .scaled(old->Width(), old->Height(), Qt::KeepAspectRatio)
                           .expandedTo({ 1, 1 });
    IEResampleBitmapInPlace(*copy, rfTriangle, size.width(), size.height());
    return copy;
}

} // namespace

// Single images can't be told from lists by mistake: a type that holds only one is refused.
int TZidarUdMIO::TypeToSave(const QString& fileName)
{
    if (const int fileType = IEExtensionToFileType(fileName))
        return fileType;
    int fileType = IEFileTypeOfExtension(fLastFilename);
    if (!fileType && ParamsCount() > 0)
        fileType = Params(0)->FileType;
    return IEMIOCanSave(fileType) && fileType != ioAVI ? fileType : int(ioTIFF);
}

std::vector<int> TZidarUdMIO::FramesToSave(bool selectedOnly) const
{
    if (selectedOnly && fMView)
        return fMView->IOSelectedImages();
    std::vector<int> all(IEMBitmap() ? size_t(IEMBitmap()->Count()) : 0);
    for (size_t i = 0; i < all.size(); ++i)
        all[i] = int(i);
    return all;
}

bool TZidarUdMIO::SaveToFile(const QString& fileName, int fileType, bool selectedOnly)
{
    if (fileName.trimmed().isEmpty()) {
        fAborting = true;
        fFailure = { iefkOther, QStringLiteral("The file has no name.") };
        return false;
    }
    if (fileType == ioUnknown)
        fileType = TypeToSave(fileName);
    if (fileType == ioAVI)
        return SaveToFileAVI(fileName, {}, selectedOnly);
    const TWork work(*this, ietSaving);
    const std::vector<int> frames = FramesToSave(selectedOnly);
    TSafeFile file(fileName, Replaced);
    if (frames.empty())
        return Refuse(QStringLiteral("There are no images to save."));
    if (!file.Open())
        return Refuse(file.Error());
    if (!SaveFrames(file.Device(), fileType, frames)) {
        if (!file.Error().isEmpty()) // a full disk, whatever the codec made of it
            fFailure = { iefkOther, file.Error() };
        return false;
    }
    if (!IECommit(file, Written))
        return Refuse(file.Error());
    IEMBitmap()->Filename = fileName;
    return true;
}

bool TZidarUdMIO::SaveToFile(const QString& fileName, bool selectedOnly)
{
    return SaveToFile(fileName, ioUnknown, selectedOnly);
}

bool TZidarUdMIO::SaveToStream(QIODevice& stream, int fileType, bool selectedOnly)
{
    if (fileType == ioUnknown)
        fileType = TypeToSave({});
    const TWork work(*this, ietSaving);
    const std::vector<int> frames = FramesToSave(selectedOnly);
    return frames.empty() ? Refuse(QStringLiteral("There are no images to save."))
                          : SaveFrames(stream, fileType, frames);
}

bool TZidarUdMIO::SaveFrames(QIODevice& stream, int fileType, const std::vector<int>& frames)
{
    const auto& makeWriter = IECodecSlotsOf(fileType).MakeFrameWriter;
    if (!makeWriter)
        return Refuse(QStringLiteral("Several images can't be saved together in this format."), iefkUnsupported);
    TIEFramesToWrite all { int(frames.size()), 0, *ParamsList().Params(0) };
    for (const int index : frames) {
        const TIEMultiBitmap::TFrame& frame = IEMBitmap()->Peek(index);
        if (!frame.Source && frame.Bitmap->IsEmpty())
            return Refuse(QStringLiteral("Image %1 is empty.").arg(index + 1));
        all.PixelBytes += PixelBytesOf(frame);
        if (IEFormatOf(fileType).HoldsOneOf(iehDelays))
            all.Screen = all.Screen.expandedTo(
                frame.Source ? frame.Source->ReadSize() : QSize(frame.Bitmap->Width(), frame.Bitmap->Height()));
        all.IsBigEndian |= frame.Source && frame.Params->TIFF_ByteOrder == ioBigEndian;
    }
    if (fileType == ioTIFF)
        NumberPages(ParamsList(), frames);
    NumberFrames(ParamsList(), frames);
    TProgressRec whole = SilentProgress();
    return IERunGuarded(whole, [&] {
        const std::unique_ptr<TIEFrameWriter> writer = makeWriter(stream, all);
        for (int i = 0; i < all.Count && !fAborting; ++i) {
            TProgressRec progress = ProgressOfFrame(i, all.Count);
            SaveFrame(*writer, fileType, frames, i, progress);
            Report(i + 1, all.Count, 0);
        }
        if (!fAborting)
            writer->Finish(whole);
    });
}

// One that nobody has decoded to change it.
bool TZidarUdMIO::CopyStoredPage(TIEFrameWriter& writer, int index, TProgressRec& progress)
{
    const std::shared_ptr<const TIEFrameSource> source = IEMBitmap()->Peek(index).Source;
    auto* const copier = dynamic_cast<TIEStoredPageWriter*>(&writer);
    const std::optional<TIETIFFStoredPage> stored = copier ? IEStoredPage(source.get()) : std::nullopt;
    const auto truth = [](const TIOParams& record) {
        return IETrueRecord(record, {}, {}, { record.Width, record.Height });
    };
    return stored && copier->AddStoredPage(*stored, *truth(*source->ReadRecord()), *truth(*Params(index)), progress);
}

void TZidarUdMIO::SaveFrame(
    TIEFrameWriter& writer, int fileType, const std::vector<int>& frames, int number, TProgressRec& progress)
{
    const int index = frames[size_t(number)];
    const std::shared_ptr<TIEBitmap> thumbnail = ThumbnailMadeAnew(*IEMBitmap(), index);
    if (!thumbnail && (CopyStoredPage(writer, index, progress) || progress.Aborted()))
        return;
    const std::shared_ptr<TIEBitmap> picture = thumbnail ? thumbnail : IEMBitmap()->Lend(index);
    TIEBitmap& bitmap = *picture;
    if (bitmap.IsEmpty()) {
        progress.Abort(QStringLiteral("Image %1 can't be read from its file.").arg(index + 1));
        return;
    }
    TIOParams params(&bitmap);
    params.Assign(*Params(index));
    const bool sharesRecord = fileType == ioDICOM; // with the patient's other pictures
    if (!sharesRecord)
        IEForgetOtherPicture(params, bitmap);
    const QScopedValueRollback dither(bitmap.DitherMethod, DefaultDitherMethod);
    TIEBitmap copy;
    if (const TIEBitmap* image = IEPrepareToWrite(bitmap, copy, fileType, params, AutoConvertFormat, progress)) {
        const std::unique_ptr<TIOParams> record = IETrueRecord(params, *image);
        if (sharesRecord && number == 0 && params.DICOM_Tags_Assigned())
            record->DICOM_Tags() = IETrueDicomTags(params.DICOM_Tags(), *IEMBitmap(), frames);
        writer.AddFrame(*image, *record, progress);
    }
}
