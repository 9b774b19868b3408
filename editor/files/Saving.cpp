#include "editor/files/Saving.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/dialogs/formats/FormatOptions.h"
#include "controls/widgets/ProgressWindow.h"
#include "editor/document/MDIChild.h"
#include "editor/document/Pages.h"
#include "editor/files/CopyOfFile.h"
#include "editor/files/FileContents.h"
#include "editor/options/Options.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/metadata/TrueRecord.h"
#include "imaging/io/params/ParamDefaults.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/Formats.h"
#include "imaging/io/sources/AviWriter.h"
#include "platform/Failure.h"
#include "platform/FreeName.h"
#include "platform/IniStore.h"
#include "platform/Stopped.h"
#include "platform/Volumes.h"
#include "suite/application/Extensions.h"

#include <QFile>
#include <QFileInfo>
#include <QMessageBox>
#include <QPushButton>
#include <QScopedValueRollback>

namespace {

constexpr int ThumbnailEdge = 160;
constexpr char16_t QualityKey[] = u"SaveJPEGQuality";

// Of the dialog, counted from 1; 0: it has none for this.
int FilterOf(int fileType)
{
    return IEFormatOf(fileType).PlaceToSave;
}

// Those of the document's own file that are edited, or are to be stored otherwise; of another file all, one by one.
TReplacingPages ReplacingPages(const TMDIChild& document, const QString& path)
{
    const TIEMultiBitmap& frames = *document.PageStrip()->MIO().IEMBitmap();
    TReplacingPages pages;
    if (path != document.FileName()) {
        for (int i = 0, count = std::max(frames.Count(), FramesIn(path)); i < count; ++i)
            if (i >= frames.Count())
                pages.emplace(i, TColorDepth());
            else if (const TIEMultiBitmap::TFrame& frame = frames.Peek(i); frame.Source)
                pages.emplace(i, *frame.Params);
            else
                pages.emplace(i, *frame.Bitmap);
        return pages;
    }
    pages = EditedPages(frames);
    for (int i = 0; i < frames.Count(); ++i) {
        const TIEMultiBitmap::TFrame& frame = frames.Peek(i);
        const auto isAsked = [&] {
            return FormatOptionValues(ioTIFF, *frame.Params) != FormatOptionValues(ioTIFF, *frame.Source->ReadRecord());
        };
        if (frame.Source && isAsked())
            pages.emplace(frame.Params->ImageIndex, *frame.Params);
    }
    return pages;
}

// What the file holds and the document doesn't, in sentences. `known` is what the document's own file was called when
// the dialog was opened. A copy loses nothing of the document's own file.
QStringList LossesBySaving(TMDIChild& document, const QString& path, const QString& known, bool isCopy)
{
    if (!QFileInfo::exists(path))
        return {};
    if ((path == known || path == document.FileName()) && !(document.FindFile() && path == document.FileName()))
        return { QObject::tr("It has changed since it was opened.") };
    const QString own = document.FileName();
    if (isCopy && path == own)
        return {};
    if (path == own && document.IsReadInPart())
        return { QObject::tr("Only a part of it could be read.") };
    TReplacingPicture by;
    by.HasWrittenFile = document.HasWritten(path);
    by.KeepsProfile = isCopy || path != own || document.View().BackgroundBitmap().ColorProfile;
    if (path == own)
        by.Change = document.View().BackgroundBitmap().Change;
    TFileContents old, saved;
    const auto read = [&](TWorker&) {
        if (document.Pages() && !isCopy)
            by.Pages = ReplacingPages(document, path);
        old = ContentsOfFile(path, by);
        if (isCopy)
            saved = ContentsOfFile(own);
    };
    if (!WaitWithProgress(document.window(), QObject::tr("Save As"), read))
        throw TStopped();
    if (!isCopy) {
        saved.Pages = document.Pages() ? old.Pages : 1; // who deletes some means it
        if (document.HasLayers() && IECodecSlotsOf(IEFileTypeToSave(path)).KeepsLayers)
            saved.Layers = document.View().LayersCount();
        saved.Colors = TColorDepth(document.View().CurrentBitmap());
    }
    return old.Losses(saved);
}

enum TReplaceAnswer { Replace, AnotherName, Cancel };

// The dialog has asked whether to replace a file, but not told what would be lost.
TReplaceAnswer AskToReplace(TMDIChild& document, const QString& path, const QString& known, bool isCopy)
{
    QStringList losses = LossesBySaving(document, path, known, isCopy);
    const bool losesOfFile = !losses.isEmpty();
    const QString lostFields = path == known || isCopy ? QString() : LostFields(document.IO().Params(), path);
    if (!lostFields.isEmpty())
        losses += lostFields;
    if (losses.isEmpty())
        return Replace;
    QMessageBox box(QMessageBox::Warning, QObject::tr("Save As"), {}, QMessageBox::Cancel, document.window());
    SetMessageTexts(box,
        (losesOfFile ? QObject::tr("\"%1\" holds something that this picture does not.")
                     : QObject::tr("\"%1\" can't hold all that this picture does."))
            .arg(OneLine(QFileInfo(path).fileName())),
        losses);
    QPushButton* const another = box.addButton(QObject::tr("Another &Name..."), QMessageBox::AcceptRole);
    const QAbstractButton* const replace =
        box.addButton(losesOfFile ? QObject::tr("&Replace") : QObject::tr("&Save"), QMessageBox::DestructiveRole);
    box.setDefaultButton(another);
    WaitForAnswer(box);
    return box.clickedButton() == replace ? Replace : box.clickedButton() == another ? AnotherName : Cancel;
}

QString Failure()
{
    return QObject::tr("The image could not be saved.");
}

void ShowFailure(const TMDIChild& document, const QString& path, const QString& reason)
{
    ShowWarning(
        document.window(), QObject::tr("Save As"), Failure(), reason.contains(path) ? reason : path + '\n' + reason);
}

using TWritten = std::optional<TIESavedFile>; // none: nothing was

// Beside the window, which shows how far it is and can stop it.
template <class THub, class TSave>
TWritten SaveBeside(const TMDIChild& document, THub& hub, const QString& path, TSave write)
{
    TWritten written;
    bool isStopped = false;
    const auto save = [&](TWorker& worker) {
        const QScopedValueRollback<TIEProgressEvent> progress(hub.OnProgress, [&](int percent) {
            worker.Report(percent);
            if (worker.Stopped())
                hub.Abort();
        });
        if (write())
            written = hub.Written;
        isStopped = worker.Stopped();
    };
    const bool hasEnded = WaitWithProgress(document.window(), QObject::tr("Save As"), save, FinishAtEnd);
    if (!written && hasEnded)
        ShowFailure(document, path, hub.Error());
    else if (!written && isStopped)
        ShowInformation(document.window(), QObject::tr("Save As"),
            QObject::tr("Saving was stopped. The picture is not in the file."), path);
    return written;
}

template <class THub> TWritten SaveBeside(const TMDIChild& document, THub& hub, const QString& path)
{
    return SaveBeside(document, hub, path, [&] { return hub.SaveToFile(path); });
}

// The editor shows 8 bits of each colour, and no inks. A picture that wasn't edited goes from file to file with all.
TWritten SaveUnedited(TMDIChild& document, const QString& source, const QString& path)
{
    TZidarUdIO stored;
    bool holdsMore = false;
    const auto load = [&](TWorker&) {
        holdsMore = LoadAsStored(stored, source, IEFileTypeToSave(path), document.IO());
    };
    if (!WaitWithProgress(document.window(), QObject::tr("Save As"), load))
        throw TStopped();
    if (!holdsMore)
        return SaveBeside(document, document.IO(), path);
    stored.Replaced = document.IO().Replaced;
    return SaveBeside(document, stored, path);
}

// The dialog and the writer need those of all pages, which take a while in a long file. False when it was stopped.
bool ReadRecords(const TMDIChild& document, TZidarUdMIO& hub)
{
    TIEMultiBitmap& frames = *hub.IEMBitmap();
    std::vector<std::shared_ptr<TIOParams>> records(size_t(frames.Count()));
    const bool areAllRead = WaitWithProgress(document.window(), QObject::tr("Save As"), [&](TWorker& worker) {
        for (int i = 0; i < frames.Count() && !worker.Stopped(); ++i) {
            const TIEMultiBitmap::TFrame& frame = std::as_const(frames).Peek(i);
            if (frame.Source && !frame.Params)
                records[size_t(i)] = frame.Source->ReadRecord();
            worker.Report(i * 100 / frames.Count());
        }
    });
    for (int i = 0; i < frames.Count() && areAllRead; ++i)
        if (records[size_t(i)])
            frames.Peek(i).Params = records[size_t(i)];
    return areAllRead;
}

TWritten SaveCopy(TMDIChild& document, const QString& path)
{
    QString error;
    const TWritten written = CopyBeside(document.window(), document.FileAsShown(), path, error);
    if (!error.isEmpty())
        ShowFailure(document, path, error);
    return written;
}

// In a format that has no room for another.
TWritten SaveOnlyPage(const TMDIChild& document, TZidarUdMIO& hub, const QString& path)
{
    TIEBitmap page = *hub.IEMBitmap()->Lend(0);
    page.Params = std::make_shared<TIOParams>();
    page.Params->Assign(*hub.Params(0));
    page.Params->SetImageIndex(0);
    document.TakeNewMetadata(*page.Params);
    IEForgetOtherPicture(*page.Params, page);
    TZidarUdIO writer(page);
    writer.Replaced = hub.Replaced;
    return SaveBeside(document, writer, path);
}

// With a hub that doesn't know the window.
TWritten SavePagesBeside(const TMDIChild& document, TZidarUdMIO& hub, const QString& path)
{
    hub.ParamsList(); // makes the records of new pages
    if (!IEMIOCanSave(IEFileTypeToSave(path)))
        return SaveOnlyPage(document, hub, path);
    TZidarUdMIO writer(*hub.IEMBitmap());
    writer.AutoConvertFormat = hub.AutoConvertFormat;
    writer.DefaultDitherMethod = hub.DefaultDitherMethod;
    writer.Replaced = hub.Replaced;
    if (IEFileTypeToSave(path) != ioAVI)
        return SaveBeside(document, writer, path);
    const QByteArray codec = IEAskForAVICodec();
    if (codec.isEmpty())
        return {};
    return SaveBeside(document, writer, path, [&] { return writer.SaveToFileAVI(path, codec); });
}

} // namespace

// Photos are edited upright. Pictures that come from no JPEG file begin with the quality that was chosen last. PNG
// files are half the size where each row has its best filter.
void SetPictureDefaults()
{
    IEIOParamDefaults().EnableAdjustOrientation = true;
    IEIOParamDefaults().PNG_Filter = ioPNG_FILTER_ALL;
    int& quality = IEIOParamDefaults().JPEG_Quality;
    quality = std::clamp(EditorIni().ReadInteger(OptionsSection, QualityKey, quality), 1, 100);
}

bool TDocumentSaver::SaveAs(TMDIChild& document)
{
    document.EndEditing();
    // The dialog would begin among the pictures, where whoever confirms it takes the photo on the drive for saved.
    if (const QString own = document.FileName(); !own.isEmpty() && !document.IsFolderThere()
        && !Confirm(document.window(), QObject::tr("Save As"),
            (VolumeAnswers(own) ? QObject::tr("Its folder isn't there any more.") : NoAnswerText(own)) + ' '
                + QObject::tr("Save the picture elsewhere?"),
            own, QObject::tr("&Elsewhere...")))
        return false;
    const bool isTaken = !document.FileName().isEmpty() && VolumeAnswers(document.FileName()) && !document.FindFile()
        && QFileInfo::exists(document.FileName());
    if (isTaken)
        ShowInformation(document.window(), QObject::tr("Save As"),
            QObject::tr("This file has changed since it was opened. Please take another name."), document.FileName());
    PrepareDialog(document);
    if (isTaken)
        fDialog.FileName = QFile::decodeName(FreeName(QFile::encodeName(document.FileName())));
    bool withLayers = true;
    const TWritten written = document.Pages() ? SavePages(document) : SaveImage(document, withLayers);
    if (!written)
        return false;
    document.SavedAs(fDialog.FileName, *written, withLayers, fDialog.KeepsFile);
    TakeBackFailures(QObject::tr("Save As"), Failure(), { fDialog.FileName });
    if (const QString lost = LostCompression(fCompression, fDialog.FileName); !lost.isEmpty())
        ShowNote(*document.window(), lost);
    return true;
}

void TDocumentSaver::PrepareDialog(const TMDIChild& document)
{
    const QFileInfo known(document.FileName());
    const bool answers = VolumeAnswers(document.FileName()), hasPages = document.Pages();
    fDialog.FileName.clear();
    fDialog.FileInSight = answers ? document.FileName() : QString();
    if (!document.FileName().isEmpty())
        fDialog.InitialDir = document.IsFolderThere() ? known.path() : QString();
    const int own = document.SuitableFormat != ioUnknown
        ? document.SuitableFormat
        : IEFileTypeToSave(answers ? document.FileName() : known.fileName());
    const bool holdsPages = hasPages && (IEMIOCanSave(own) || document.PageStrip()->ImageCount() > 1);
    const auto last = std::ranges::find(IEFormats(), fDialog.FilterIndex, &TIEFormat::PlaceToSave);
    const bool suitsLast =
        !fDialog.Filter.isEmpty() && last != IEFormats().end() && (!hasPages || IEMIOCanSave(last->FileType));
    const TIEFileFormatInfo* const format = IEFileFormatInfoOf(own);
    const bool isUnlisted = FilterOf(own) == 0 && !ExtensionsOf({ own }, true).isEmpty()
        && (hasPages ? IEMIOCanSave(own) : format && format->WriteFunction);
    fDialog.Filter = SaveDialogFilter(isUnlisted ? own : int(ioUnknown));
    if (isUnlisted)
        fDialog.FilterIndex = int(fDialog.Filter.count('|') + 1) / 2;
    else if (holdsPages ? own == ioTIFF || own == ioGIF : FilterOf(own) > 0)
        fDialog.FilterIndex = FilterOf(own);
    else if (!suitsLast)
        fDialog.FilterIndex = FilterOf(!hasPages ? ioJPEG : own == ioPDF ? ioPDF : ioTIFF);
}

template <class THub> bool TDocumentSaver::ChooseFile(TMDIChild& document, THub& hub)
{
    const QString known = document.FileName(), shown = document.FileAsShown();
    fDialog.FileToKeep = shown == known ? shown : QString();
    fDialog.CanKeepAs = [shown](const QString& path) { return IsSavedByCopying(shown, path); };
    TReplaceAnswer answer = AnotherName;
    while (answer == AnotherName && fDialog.Execute(document.window(), hub)) {
        fDialog.KeepsFile &= !document.FileAsShown().isEmpty(); // others may have changed it meanwhile
        do { // others may write to the file while the question stands
            hub.Replaced = IEStampOfFile(fDialog.FileName);
            answer = AskToReplace(document, fDialog.FileName, known, fDialog.KeepsFile);
        } while (answer == Replace && IEStampOfFile(fDialog.FileName) != hub.Replaced);
    }
    return answer == Replace;
}

TWritten TDocumentSaver::SavePages(TMDIChild& document)
{
    TZidarUdMIO& hub = document.PageStrip()->MIO();
    document.Pages()->StopPlaying();
    if (document.PageStrip()->ImageCount() == 0)
        Fail(QObject::tr("There is no page to save. Add a page first."));
    document.Pages()->TakeEdits(); // whoever saves means what is seen
    if (!ReadRecords(document, hub) || !ChooseFile(document, hub))
        return {};
    fCompression = hub.Params(0)->TIFF_Compression;
    const TWritten written =
        fDialog.KeepsFile ? SaveCopy(document, fDialog.FileName) : SavePagesBeside(document, hub, fDialog.FileName);
    if (written)
        document.Pages()->FollowFile(IEFileTypeToSave(fDialog.FileName));
    return written;
}

// Layers go into the file where it can give them back. The document keeps them in any case.
TWritten TDocumentSaver::SaveImage(TMDIChild& document, bool& withLayers)
{
    TIEBitmap flat;
    TZidarUdIO flatHub(flat);
    const bool hasLayers = document.HasLayers();
    if (hasLayers) {
        flat = document.Flattened();
        flatHub.AssignParams(document.IO());
        flatHub.OnProgress = document.IO().OnProgress;
    }
    TZidarUdIO& hub = hasLayers ? flatHub : document.IO();
    const int quality = hub.Params().JPEG_Quality;
    if (!ChooseFile(document, hub))
        return {};
    fCompression = hub.Params().TIFF_Compression;
    const bool mayHoldMore = !hasLayers && !QFileInfo::exists(fDialog.FileName);
    const QString source = mayHoldMore ? document.FileAsShown() : QString();
    if (hub.Params().JPEG_Quality != quality && IEFileTypeToSave(fDialog.FileName) == ioJPEG) {
        IEIOParamDefaults().JPEG_Quality = hub.Params().JPEG_Quality;
        EditorIni().WriteInteger(OptionsSection, QualityKey, hub.Params().JPEG_Quality);
    }

    document.TakeNewMetadata(hub.Params());
    if (fDialog.KeepsFile) {
        withLayers = true;
        return SaveCopy(document, fDialog.FileName);
    }
    UpdateExif(hub);
    if (&hub == &flatHub)
        document.IO().AssignParams(flatHub);
    const TIECodecSlots& slots = IECodecSlotsOf(IEFileTypeToSave(fDialog.FileName));
    const TIELayerList& layers = document.View().Layers();
    const bool keepsLayers = hasLayers && slots.KeepsLayers && layers.size() >= slots.FewestLayersToWrite;
    withLayers = !hasLayers || (keepsLayers && slots.KeepsLayers(layers));
    TZidarUdIO& writer = keepsLayers ? document.IO() : hub;
    writer.Replaced = hub.Replaced;
    return source.isEmpty() ? SaveBeside(document, writer, fDialog.FileName)
                            : SaveUnedited(document, source, fDialog.FileName);
}

void TDocumentSaver::UpdateExif(TZidarUdIO& io) const
{
    if (UpdateThumbnail)
        io.Params().UpdateEXIFThumbnail(ThumbnailEdge, ThumbnailEdge, rfTriangle, true);
}
