#include "editor/files/Saving.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/files/disk/Volumes.h"
#include "controls/widgets/ProgressWindow.h"
#include "editor/document/MDIChild.h"
#include "editor/document/Pages.h"
#include "editor/files/ColorDepth.h"
#include "editor/files/ExifSize.h"
#include "imaging/codecs/psd/PsdCodec.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/Formats.h"
#include "imaging/io/registry/FrameCount.h"
#include "platform/Failure.h"
#include "platform/FreeName.h"
#include "suite/application/Extensions.h"

#include <QFile>
#include <QFileInfo>
#include <QMessageBox>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QStandardPaths>

namespace {

constexpr int ThumbnailEdge = 160;

// Of the dialog, counted from 1; 0: it has none for this.
int FilterOf(int fileType)
{
    return IEFormatOf(fileType).PlaceToSave;
}

int LayersIn(const QString& path, int type)
{
    QFile file(path);
    if (type == ioPSD && file.open(QIODevice::ReadOnly))
        return IEPSDLayerCount(file);
    TZidarUdIO io;
    return type == ioIEN && io.ParamsFromFile(path) ? io.Params().IEN_LayerCount : 0;
}

// What the file holds and the document doesn't, in sentences. `known` is what the document's own file was called when
// the dialog was opened.
QStringList LossesBySaving(TMDIChild& document, const QString& path, const QString& known)
{
    if (!QFileInfo::exists(path))
        return {};
    if ((path == known || path == document.FileName()) && !(document.FindFile() && path == document.FileName()))
        return { QObject::tr("It holds another picture now than the one that was opened.") };
    QStringList losses;
    const int type = IEFileTypeOfFile(path, ieftContentFirst);
    const bool keepsLayers = document.HasLayers() && IEFileTypeToSave(path) == ioIEN;
    if (const int layers = keepsLayers ? 1 : LayersIn(path, type); layers > 1)
        losses += QObject::tr("Its %1 layers would become one picture.").arg(layers);
    else if (const int pages = document.Pages() ? 1 : IEGetFileFramesCount(path); pages > 1)
        losses += QObject::tr("Its %1 pages would become one picture.").arg(pages);
    const int bits = ColorDepthOfFile(path), bitsLeft = ColorDepth(document.View().IEBitmap());
    if (type == ioPDF || type == ioSVG || type == ioPS)
        losses += QObject::tr("Its text and drawings would become pixels.");
    else if (bits > bitsLeft)
        losses += QObject::tr("Its %1 bits for each color would become %2.").arg(bits).arg(bitsLeft);
    return losses;
}

enum TReplaceAnswer { Replace, AnotherName, Cancel };

// The dialog has asked whether to replace the file, but not told what that would lose.
TReplaceAnswer AskToReplace(TMDIChild& document, const QString& path, const QString& known)
{
    const QStringList losses = LossesBySaving(document, path, known);
    if (losses.isEmpty())
        return Replace;
    QMessageBox box(QMessageBox::Warning, QObject::tr("Save As"), {}, QMessageBox::Cancel, document.window());
    SetMessageTexts(box,
        QObject::tr("\"%1\" holds something that this picture does not.").arg(OneLine(QFileInfo(path).fileName())),
        losses);
    QPushButton* const another = box.addButton(QObject::tr("Another &Name..."), QMessageBox::AcceptRole);
    const QAbstractButton* const replace = box.addButton(QObject::tr("&Replace"), QMessageBox::DestructiveRole);
    box.setDefaultButton(another);
    WaitForAnswer(box);
    return box.clickedButton() == replace ? Replace : box.clickedButton() == another ? AnotherName : Cancel;
}

void ShowFailure(const TMDIChild& document, const QString& path, const QString& reason)
{
    ShowWarning(document.window(), QObject::tr("Save As"), QObject::tr("The image could not be saved."),
        reason.contains(path) ? reason : path + '\n' + reason);
}

// Beside the window, which shows how far it is and can stop it.
template <class THub> bool SaveBeside(const TMDIChild& document, THub& hub, const QString& path)
{
    bool isSaved = false;
    const bool hasEnded = WaitWithProgress(document.window(), QObject::tr("Save As"), [&](TWorker& worker) {
        const QScopedValueRollback<TIEProgressEvent> progress(hub.OnProgress, [&](int percent) {
            worker.Report(percent);
            if (worker.Stopped())
                hub.Abort();
        });
        isSaved = hub.SaveToFile(path);
    });
    if (!isSaved && hasEnded)
        ShowFailure(document, path, hub.Error());
    return isSaved;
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

// With a hub that doesn't know the window.
bool SavePagesBeside(const TMDIChild& document, TZidarUdMIO& hub, const QString& path)
{
    hub.ParamsList(); // makes the records of new pages
    TZidarUdMIO writer(*hub.IEMBitmap());
    writer.AutoConvertFormat = hub.AutoConvertFormat;
    writer.DefaultDitherMethod = hub.DefaultDitherMethod;
    return SaveBeside(document, writer, path);
}

} // namespace

bool TDocumentSaver::SaveAs(TMDIChild& document)
{
    document.EndEditing();
    const bool isTaken = !document.FileName().isEmpty() && VolumeAnswers(document.FileName()) && !document.FindFile()
        && QFileInfo::exists(document.FileName());
    if (isTaken)
        ShowInformation(document.window(), QObject::tr("Save As"),
            QObject::tr("This file holds another picture now than the one that was opened. Please take another name."),
            document.FileName());
    PrepareDialog(document);
    if (isTaken)
        fDialog.FileName = QFile::decodeName(FreeName(QFile::encodeName(document.FileName())));
    if (!(document.Pages() ? SavePages(document) : SaveImage(document)))
        return false;
    document.SetFileName(fDialog.FileName);
    document.SetChanged(false);
    return true;
}

void TDocumentSaver::PrepareDialog(const TMDIChild& document)
{
    if (fDialog.Filter.isEmpty()) {
        fDialog.Filter = SaveDialogFilter();
        fDialog.FilterIndex = FilterOf(document.Pages() ? ioTIFF : ioJPEG);
    }
    fDialog.FileName.clear();
    if (!document.FileName().isEmpty())
        fDialog.InitialDir = VolumeAnswers(document.FileName())
            ? QFileInfo(document.FileName()).path()
            : QStandardPaths::writableLocation(QStandardPaths::PicturesLocation);
    const int own = IEFileTypeToSave(document.FileName());
    const auto last = std::ranges::find(IEFormats(), fDialog.FilterIndex, &TIEFormat::PlaceToSave);
    if (document.Pages() ? own == ioTIFF || own == ioGIF : FilterOf(own) > 0)
        fDialog.FilterIndex = FilterOf(own);
    else if (document.Pages() && !IEMIOCanSave(last->FileType))
        fDialog.FilterIndex = FilterOf(ioTIFF);
}

template <class THub> bool TDocumentSaver::ChooseFile(TMDIChild& document, THub& hub)
{
    const QString known = document.FileName();
    TReplaceAnswer answer = AnotherName;
    while (answer == AnotherName && fDialog.Execute(document.window(), hub))
        answer = AskToReplace(document, fDialog.FileName, known);
    return answer == Replace;
}

bool TDocumentSaver::SavePages(TMDIChild& document)
{
    TZidarUdMIO& hub = document.PageStrip()->MIO();
    document.Pages()->StopPlaying();
    if (document.PageStrip()->ImageCount() == 0)
        Fail(QObject::tr("There is no page to save. Add a page first."));
    return document.Pages()->SettleEdits() && ReadRecords(document, hub) && ChooseFile(document, hub)
        && SavePagesBeside(document, hub, fDialog.FileName);
}

// The layers are merged in the document only once the file is there.
bool TDocumentSaver::SaveImage(TMDIChild& document)
{
    TIEBitmap flat;
    TZidarUdIO flatHub(flat);
    const bool hasLayers = document.HasLayers();
    if (hasLayers) {
        TIEBitmap merged = document.Flattened();
        flat.SwitchTo(merged);
        flatHub.AssignParams(document.IO());
        flatHub.OnProgress = document.IO().OnProgress;
    }
    if (!ChooseFile(document, hasLayers ? flatHub : document.IO()))
        return false;

    document.TakeNewMetadata((hasLayers ? flatHub : document.IO()).Params());
    UpdateExif(hasLayers ? flatHub : document.IO(), document);
    if (hasLayers)
        document.IO().AssignParams(flatHub);
    const bool merges = hasLayers && IEFileTypeToSave(fDialog.FileName) != ioIEN;
    if (!SaveBeside(document, merges ? flatHub : document.IO(), fDialog.FileName))
        return false;
    if (merges)
        document.View().LayersMergeAll();
    return true;
}

void TDocumentSaver::UpdateExif(TZidarUdIO& io, const TMDIChild& document) const
{
    TIOParams& params = io.Params();
    if (const int orientation = document.OrientationToSave(); UpdateOrientation && orientation > 0)
        params.SetOrientation(orientation);
    UpdateExifSize(io);
    if (UpdateThumbnail)
        params.UpdateEXIFThumbnail(ThumbnailEdge, ThumbnailEdge, rfTriangle, true);
}
