#include "editor/batch/BatchRun.h"

#include "controls/commands/FollowedFiles.h"
#include "controls/commands/Messages.h"
#include "controls/commands/Translate.h"
#include "controls/widgets/ProgressWindow.h"
#include "editor/batch/BatchForm.h"
#include "editor/batch/Conversion.h"
#include "editor/document/Frame.h"
#include "editor/document/Pages.h"
#include "editor/files/FileContents.h"
#include "imaging/io/metadata/TrueRecord.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/streams/MemoryTurn.h"
#include "platform/Failure.h"
#include "platform/SideBySide.h"
#include "platform/Stopped.h"
#include "platform/Volumes.h"
#include "suite/application/OwnedWindow.h"

#include <QFileInfo>
#include <QMainWindow>
#include <QSet>

namespace {

using TDocuments = QList<TMDIChild*>;

QStringList EachFileOnce(QStringList paths)
{
    QSet<QString> seen;
    paths.removeIf([&](const QString& path) {
        const QString file = QFileInfo(path).canonicalFilePath();
        const bool isRepeated = !file.isEmpty() && seen.contains(file);
        seen += file;
        return isRepeated;
    });
    return paths;
}

class TBatchRun
{
public:
    TBatchRun(TEditorFrame& frame, const TBatchJob& job)
        : fFrame(frame)
        , fJob(job)
    { }

    TBatchReport Run()
    {
        const QStringList files = EachFileOnce(fJob.Pictures);
        if (fJob.Source == bsOpenedFiles)
            ProcessBatchDocuments(fFrame.MDIChildren());
        else if (fJob.Lossless)
            TransformFiles(files);
        else if (fJob.Output)
            ConvertFiles(files);
        else
            ProcessBatchDocuments(Open(files));
        fWritten.removeDuplicates();
        fWritten.sort();
        return { fReport, fWritten, fRenewed };
    }

private:
    // ---- Side by side

    // `each` gets a place in the list, and answers a remark for the user. It begins anew where memory was short.
    void SideBySide(const QStringList& names, const std::function<QString(qsizetype, TWorker&)>& each)
    {
        std::vector<QString> remarks(size_t(names.size()));
        std::atomic<qsizetype> done = 0;
        const bool isWhole = WaitWithProgress(&fFrame.Window(), tr("Batch process..."), [&](TWorker& worker) {
            worker.Report(0, tr("......Please wait......"));
            RunSideBySide(worker, names.size(), [&](qsizetype index) {
                try {
                    TIEMemoryTurn turn(worker.StopFlag());
                    turn.Run([&] { remarks[size_t(index)] = each(index, worker); });
                } catch (...) {
                    if (worker.Stopped())
                        return;
                    remarks[size_t(index)] = ReasonOf(std::current_exception());
                }
                const qsizetype count = std::min(++done, names.size()); // some are done again
                worker.Report(
                    int(count * 100 / names.size()), tr("%1/%2 done......Please wait...").arg(count).arg(names.size()));
            });
        });
        for (qsizetype index = 0; index < names.size(); ++index)
            Remark(names[index], remarks[size_t(index)]);
        if (!isWhole && done < names.size())
            fReport.prepend(tr("Stopped after %1 of %2 files.").arg(done.load()).arg(names.size()));
        else
            ShowNote(fFrame.Window(), tr("The batch went through %1 file(s).").arg(names.size()));
    }

    // `each` gets the file's path as it is then, and its place in the list.
    using TWorkOnFile = std::function<QString(const QString&, qsizetype, const std::atomic<bool>&)>;

    void ForFiles(const QStringList& files, const std::function<bool(qsizetype)>& isOnlyRead, const TWorkOnFile& each)
    {
        const TFollowedFiles followed(files);
        SideBySide(files, [&](qsizetype index, TWorker& worker) {
            const TFile file = isOnlyRead(index) ? followed.FileOrNewVersion(index) : followed.File(index);
            return file.Path.isEmpty() ? WhyMissing(files[index]) : each(file.Path, index, worker.StopFlag());
        });
    }

    // False when it was stopped.
    bool Look(qsizetype count, const std::function<void(qsizetype index)>& each) const
    {
        return WaitWithProgress(
            &fFrame.Window(), tr("Batch"), [&](TWorker& worker) { RunSideBySide(worker, count, each); });
    }

    // `ask` may take long. Another picture that has got one of these names by then wasn't meant, and isn't replaced.
    bool MayWrite(const QStringList& paths, const std::function<bool()>& ask)
    {
        const TFollowedFiles asked(paths);
        return ask() && Look(paths.size(), [&](qsizetype index) {
            const bool isKnown = asked.Chosen()[index].Id.Created > 0; // else it may as well be a photo that got a star
            if (isKnown && asked.FileOrNewVersion(index).Path != paths[index])
                return;
            const std::lock_guard lock(fWriting);
            fReplaced += paths[index];
        });
    }

    void NoteWritten(const QString& path, const QString& source)
    {
        const std::lock_guard lock(fWriting);
        fWritten += path;
        if (path == source)
            fRenewed += path;
    }

    void TransformFiles(QStringList files)
    {
        files.removeIf(std::not_fn(HasJpegExtension));
        if (fJob.Lossless->KeepOriginal) { // the result of an earlier run can't be read while it is written anew
            const QStringList results = LosslessResults(files);
            const QSet<QString> written(results.begin(), results.end());
            files.removeIf([&](const QString& path) { return written.contains(path); });
        }
        if (!LeaveOutUpright(files) || !MayReplaceResults(files))
            return;
        const bool keeps = fJob.Lossless->KeepOriginal;
        const auto isOnlyRead = [=](qsizetype) { return keeps; };
        ForFiles(files, isOnlyRead, [&](const QString& path, qsizetype, const std::atomic<bool>&) {
            if (!keeps && !fReplaced.contains(path))
                Fail(WhyMissing(path));
            const TLosslessResult result = JpegLosslessTransformFile(path, LosslessOptionsFor(path));
            NoteWritten(result.Path, path);
            return result.Remark();
        });
    }

    // What wouldn't be turned, only written again or copied. False when nothing is left to do.
    bool LeaveOutUpright(QStringList& files) const
    {
        if (files.isEmpty())
            Fail(tr("Lossless Transform is available only for jpeg files"));
        const QStringList chosen = std::exchange(files, {}); // several threads read it
        std::vector<char> isUpright(size_t(chosen.size()));
        if (!Look(chosen.size(),
                [&](qsizetype index) { isUpright[size_t(index)] = IsAsWanted(chosen[index], *fJob.Lossless); }))
            return false;
        for (qsizetype index = 0; index < chosen.size(); ++index)
            if (!isUpright[size_t(index)])
                files += chosen[index];
        if (files.isEmpty())
            ShowInformation(
                &fFrame.Window(), tr("Batch"), tr("All of them stand upright already, so they stay as they are."));
        return !files.isEmpty();
    }

    bool MayReplaceResults(const QStringList& files)
    {
        QStringList results = LosslessResults(files);
        results.removeIf([](const QString& path) { return !QFileInfo::exists(path); });
        return MayWrite(results, [&] {
            return MayReplace(results)
                && MayLoseFurtherContents(&fFrame.Window(), tr("Batch"), results,
                    { .KeepsFilm = fJob.Lossless->KeepsFilm(), .KeepsProfile = true });
        });
    }

    TLosslessOptions LosslessOptionsFor(const QString& path) const
    {
        TLosslessOptions options = *fJob.Lossless;
        options.OnlyNewFile = !fReplaced.contains(LosslessResultPath(path, options));
        return options;
    }

    QStringList LosslessResults(QStringList files) const
    {
        for (QString& path : files)
            path = LosslessResultPath(path, *fJob.Lossless);
        return files;
    }

    void ConvertFiles(const QStringList& files)
    {
        if (!PlanTargets(files))
            return;
        const auto isOnlyRead = [&](qsizetype index) { return fTargets[size_t(index)].Path != files[index]; };
        ForFiles(files, isOnlyRead, [&](const QString& path, qsizetype index, const std::atomic<bool>& stop) {
            TConversionTarget& target = fTargets[size_t(index)];
            if (target.Path == files[index]) // it is replaced where it is by now
                target.Path = path;
            return Convert({ path }, target, stop);
        });
    }

    QString Convert(TConversionSource&& source, TConversionTarget& target, const std::atomic<bool>& stop)
    {
        // What is written to the folder where a drive was mounted is hidden when it comes back.
        if (const QString& folder = fJob.Output->Folder; MountPointOf(folder) != fMountPoint)
            Fail(tr("The folder %1 isn't there any more.").arg(folder));
        const QString remark = TConversion(fJob, stop).Convert(source, target);
        NoteWritten(target.Path, source.File);
        return remark.isEmpty() && target.IsRenamed ? tr("Its name was taken; it is saved as %1").arg(target.Path)
                                                    : remark;
    }

    // `edited` are those sources whose pictures aren't as in their files.
    bool PlanTargets(const QStringList& sources, const QStringList& lost = {}, const QStringList& edited = {})
    {
        if (const QString& folder = fJob.Output->Folder; !folder.isEmpty() && !QDir().mkpath(folder))
            Fail(tr("The folder %1 can't be made.").arg(folder));
        fMountPoint = MountPointOf(fJob.Output->Folder);
        fTargets = ConversionTargets(sources, *fJob.Output, lost);
        QStringList replaced;
        for (const TConversionTarget& target : fTargets)
            if (target.Replaces())
                replaced += target.Path;
        if (!MayWrite(replaced, [&] { return MayReplace(replaced); }))
            return false;
        for (TConversionTarget& target : fTargets) // what others write from now on is kept
            if (target.Replaces() && (fReplaced.contains(target.Path) || !QFileInfo::exists(target.Path)))
                target.Replaced = IEStampOfFile(target.Path);
        return MayLoseContents(sources, edited);
    }

    // A file that stays as it is loses nothing.
    bool MayLoseContents(const QStringList& sources, const QStringList& edited) const
    {
        std::vector<char> isWritten(fTargets.size());
        const std::atomic<bool> never = false;
        const auto look = [&](qsizetype index) {
            const TConversionTarget& target = fTargets[size_t(index)];
            isWritten[size_t(index)] = target.Replaces() && !LosesDrawings(sources[index], target.Path)
                && (edited.contains(sources[index]) || !TConversion(fJob, never).Keeps(sources[index], target));
        };
        if (!Look(sources.size(), look))
            return false;
        QStringList written;
        for (size_t index = 0; index < fTargets.size(); ++index)
            if (isWritten[index])
                written += fTargets[index].Path;
        return MayLoseFurtherContents(&fFrame.Window(), tr("Batch"), written,
            fJob.Steps.empty() ? TReplacingPicture { .Change = {} } : TReplacingPicture());
    }

    bool MayReplace(const QStringList& targets) const
    {
        return MayReplaceFiles(&fFrame.Window(), tr("Batch"), targets);
    }

    bool MayChange(const QString& question, const QStringList& files, const QString& verb) const
    {
        return files.isEmpty()
            || Confirm(&fFrame.Window(), tr("Batch"), question.arg(files.size()), files.join(u'\n'), verb);
    }

    void Remark(const QString& name, const QString& text)
    {
        if (!text.isEmpty())
            fReport += name + ": " + text;
    }

    // ---- In the window, one after the other

    // Between two of them it is painted, and Stop is heard. False after that.
    bool ForEachInWindow(const QStringList& names, const std::function<void(qsizetype index)>& each)
    {
        qsizetype done = 0;
        bool isStopped = false; // an operation that takes long has a Stop of its own
        const qsizetype count = names.size();
        const auto next = [&] {
            try {
                each(done);
            } catch (const TStopped&) {
                isStopped = true;
                return;
            } catch (...) {
                Remark(names[done], ReasonOf(std::current_exception()));
            }
            ++done;
        };
        (void)WaitWithProgress(&fFrame.Window(), tr("Batch process..."), [&](TWorker& worker) {
            while (done < count && worker.Ask(next) && !isStopped)
                worker.Report(int(done * 100 / count), tr("%1/%2 done......Please wait...").arg(done).arg(count));
        });
        if (done < count)
            fReport.prepend(tr("Stopped after %1 of %2 files.").arg(done).arg(count));
        return done == count;
    }

    TDocuments Open(const QStringList& files)
    {
        TDocuments opened;
        const bool all = ForEachInWindow(files, [&](qsizetype index) {
            TMDIChild& document = fFrame.OpenImageFile(files[index]);
            opened += &document;
            if (const QString warning = document.LoadWarning(); !warning.isEmpty())
                Remark(files[index], warning);
        });
        return all ? opened : TDocuments();
    }

    void ProcessBatchDocuments(const TDocuments& documents)
    {
        if (fJob.Output)
            return ConvertDocuments(documents);
        QStringList names, jpegFiles;
        for (const TMDIChild* document : documents) {
            names += document->Name();
            if (document->IsJpegFile())
                jpegFiles += document->FileName();
        }
        if (fJob.Lossless && (!LeaveOutUpright(jpegFiles) || !MayReplaceResults(jpegFiles)))
            return;
        const bool editsFiles = std::ranges::any_of(fJob.Steps, [](auto& step) { return bool(step.RunOnFile); });
        if (editsFiles && !MayChange(tr("Clear metadata in %1 file(s)?"), jpegFiles, tr("C&lear")))
            return;

        TDocuments finished;
        ForEachInWindow(names, [&](qsizetype index) {
            TMDIChild& document = *documents[index];
            fFrame.Activate(document);
            fJob.Lossless ? Transform(document, names[index]) : ApplyBatchActions(document);
            finished += &document;
        });
        const auto unsaved = std::ranges::count_if(finished, &TMDIChild::HasUnsavedWork);
        if (fJob.Lossless && fJob.CloseAfterTransform)
            Close(finished);
        else if (unsaved > 0)
            ShowNote(fFrame.Window(),
                tr("%1 picture(s) aren't saved yet. A batch with \"Converting\" saves them all.").arg(unsaved));
    }

    // Those with work that is in no file stay.
    void Close(const TDocuments& documents)
    {
        for (TMDIChild* document : documents)
            if (document->HasUnsavedWork())
                Remark(document->Name(),
                    (QStringList(tr("It stays open, since it has changes that aren't saved."))
                        + document->LacksOfFile())
                        .join(' '));
            else
                document->close();
    }

    static void RequireFile(TMDIChild& document)
    {
        if (!document.FindFile())
            Fail(tr("The file is gone, or it holds another picture now."));
    }

    // Before it is replaced: who renames a photo while something is asked may want to keep it.
    static void RequireFile(TMDIChild& document, const QString& asked)
    {
        RequireFile(document);
        if (document.FileName() != asked)
            Fail(tr("It was renamed meanwhile, and stays as it is."));
    }

    void ApplyBatchActions(TMDIChild& document)
    {
        for (const TBatchStep& step : fJob.Steps) {
            if (step.RunOnFile) {
                if (!document.IsJpegFile()) {
                    Remark(document.Name(),
                        tr("Its metadata stays: only JPEG files are cleared. \"Actions+Converting\" saves it "
                           "without."));
                    continue;
                }
                RequireFile(document);
                step.RunOnFile(document.FileName());
            }
            fFrame.Edit(step.Caption, [&](TZidarUdProc& proc) { step.Run(proc, document.IO().Params()); });
            if (step.Caption.isEmpty() && !step.RunOnFile) // it changes only the record
                document.NoteUnsavedWork();
        }
    }

    // ---- Documents that are converted

    // They belong to the window, so each is copied there when its turn has come. The steps change only the copy.
    void ConvertDocuments(const TDocuments& documents)
    {
        QStringList names, lost, edited;
        for (TMDIChild* document : documents) {
            const bool isInFile = document->FindFile(); // which may have another name now
            names += document->Name();
            if (!IsAsInFile(*document))
                edited += document->Name();
            if (!isInFile && QFileInfo::exists(document->FileName()))
                lost += document->Name();
        }
        if (!PlanTargets(names, lost, edited))
            return;
        enum TOutcome : uint8_t { Failed, FromFile, FromWindow };
        std::vector<TOutcome> outcomes(size_t(documents.size()));
        std::mutex asking;
        SideBySide(names, [&](qsizetype index, TWorker& worker) {
            TConversionTarget& target = fTargets[size_t(index)];
            const auto source = std::make_shared<TConversionSource>();
            const auto failure = std::make_shared<std::exception_ptr>();
            {
                const std::lock_guard turn(asking);
                if (!worker.Ask([=, this, &target, &asked = names[index], document = documents[index]] {
                        try {
                            if (target.Path == asked && VolumeAnswers(asked) && QFileInfo::exists(asked))
                                RequireFile(*document, asked);
                            *source = SourceOf(*document, target);
                        } catch (...) {
                            *failure = std::current_exception();
                        }
                    }))
                    throw TStopped();
            }
            if (*failure)
                std::rethrow_exception(*failure);
            const TOutcome outcome = source->Frames || source->Image ? FromWindow : FromFile;
            const QString remark = Convert(std::move(*source), target, worker.StopFlag());
            outcomes[size_t(index)] = outcome;
            return remark;
        });
        TDocuments finished;
        for (qsizetype index = 0; index < documents.size(); ++index) {
            const TOutcome outcome = outcomes[size_t(index)];
            if (outcome == FromWindow && fJob.Steps.empty() && !HasOtherPages(*documents[index])) // all of it is there
                documents[index]->SavedAs(
                    fTargets[size_t(index)].Path, fTargets[size_t(index)].Written, bool(documents[index]->Pages()));
            if (outcome != Failed)
                finished += documents[index];
        }
        Close(finished);
    }

    bool HasOtherPages(const TMDIChild& document) const // than the one that would be converted
    {
        return document.Pages() && !KeepsAllFrames(document.Name(), *fJob.Output);
    }

    static bool IsAsInFile(TMDIChild& document)
    {
        return document.FindFile() && document.FileAsShown() == document.FileName();
    }

    TConversionSource SourceOf(TMDIChild& document, TConversionTarget& target) const
    {
        const bool isAsInFile = IsAsInFile(document), hasOtherPages = HasOtherPages(document);
        const QString path = document.FileName(), shown = document.FileAsShown();
        // Another file doesn't tell what was cleared or written in a picture's own one since.
        const bool tellsAll = document.Pages() ? !hasOtherPages || IEFileTypeOfExtension(path) == ioICO : isAsInFile;
        if (!shown.isEmpty() && tellsAll)
            return { shown };
        if (fJob.Output->Folder.isEmpty() && path.isEmpty())
            Fail(tr("It has no source folder, since it was never saved."));
        if (fJob.Output->Folder.isEmpty() && !document.IsFolderThere())
            Fail(tr("Its folder isn't there any more."));
        if (target.Replaces() && QFileInfo(target.Path) == QFileInfo(path)) {
            RequireFile(document); // the question was about the picture that was in it then
            target.Replaced = IEStampOfFile(target.Path); // new metadata is taken over
        }
        CheckKeepsDrawings(path, target.Path);
        TConversionSource source;
        if (document.Pages() && !hasOtherPages) {
            document.Pages()->StopPlaying();
            document.Pages()->TakeEdits(); // as for Save As: whoever converts means what is seen
            source.Frames = CopyOfFrames(document.PageStrip()->MIO());
            return source;
        }
        source.File = document.HasLayers() || document.Pages() ? QString() : shown;
        source.Image = std::make_unique<TZidarUdIO>();
        *source.Image->IEBitmap() = document.Flattened();
        document.TakeNewMetadata(document.IO().Params());
        source.Image->AssignParams(document.IO());
        if (document.Pages())
            IEForgetOtherPicture(source.Image->Params(), *source.Image->IEBitmap());
        if (TIOParams& record = source.Image->Params(); record.EXIF_Bitmap && !record.EXIF_IsThumbnailChosen)
            record.UpdateEXIFThumbnail(ThumbnailEdge, ThumbnailEdge, rfTriangle, true); // that is of the last save
        source.FrameCount = document.Pages() ? document.PageStrip()->ImageCount() : 1;
        return source;
    }

    // Pages that nobody has decoded stay in their file.
    static std::unique_ptr<TIEMultiBitmap> CopyOfFrames(TZidarUdMIO& hub)
    {
        auto copies = std::make_unique<TIEMultiBitmap>();
        const TIEMultiBitmap& frames = *hub.IEMBitmap();
        for (int index = 0; index < frames.Count(); ++index) {
            const TIEMultiBitmap::TFrame& frame = frames.Peek(index);
            TIEMultiBitmap::TFrame& copy = copies->Peek(copies->Add(*frame.Bitmap));
            copy.DelayTime = frame.DelayTime;
            copy.Background = frame.Background;
            std::ignore = frames.Record(index); // reads it
            copy.Params = std::make_shared<TIOParams>();
            copy.Params->Assign(*hub.Params(index));
            copy.Source = frame.Source;
        }
        return copies;
    }

    // ---- Lossless transforms of documents

    // It is the file that is transformed. A document with unsaved edits keeps them.
    void Transform(TMDIChild& document, const QString& asked)
    {
        if (!document.IsJpegFile() || fTransformed.contains(document.FileName()))
            return;
        fJob.Lossless->KeepOriginal ? RequireFile(document) : RequireFile(document, asked);
        fTransformed += document.FileName();
        if (IsAsWanted(document.FileName(), *fJob.Lossless))
            return;
        const TLosslessResult result =
            JpegLosslessTransformFile(document.FileName(), LosslessOptionsFor(document.FileName()));
        fWritten += result.Path;
        Remark(document.FileName(), result.Remark());
        const bool isEdited = document.HasUnsavedWork();
        document.LoseFile(result.Path);
        if (isEdited)
            return;
        TZidarUdIO transformed;
        if (!transformed.LoadFromFile(result.Path))
            Fail(transformed.Error());
        if (result.Path == document.FileName())
            document.SetFileName(result.Path); // undo leads back to it, too
        fFrame.Edit({}, [&](TZidarUdProc& proc) {
            proc.SaveUndo(tr("Lossless Transform") + QString::number(proc.UndoCount()), ieuImage, true, 0);
            document.BecomeNew(result.Path);
            document.View().Deselect();
            document.IO().AssignParams(transformed);
            document.View().CurrentBitmap().SwitchTo(*transformed.IEBitmap());
            document.View().CurrentBitmap().TakeMeaningOf(*transformed.IEBitmap());
            document.View().IOBitmapChanged();
        });
        document.SetFileName(result.Path);
        document.NoteRead();
    }

    TEditorFrame& fFrame;
    const TBatchJob& fJob;
    std::vector<TConversionTarget> fTargets;
    QString fMountPoint; // of the folder for all of them
    QSet<QString> fReplaced; // that the user has agreed to
    QStringList fTransformed, fReport;
    QStringList fWritten, fRenewed;
    std::mutex fWriting; // down the lists of files
};

void ShowReport(TEditorFrame& frame, const TBatchReport& report)
{
    QSet<QString> folders;
    QStringList names;
    for (const QString& path : report.Written) {
        folders += QFileInfo(path).path();
        names += QFileInfo(path).fileName();
    }
    const QString written = report.Written.isEmpty() ? QString()
        : folders.size() == 1 ? tr("%1 file(s) written to %2").arg(report.Written.size()).arg(*folders.begin())
                              : tr("%1 file(s) written, to %2 folders").arg(report.Written.size()).arg(folders.size());
    if (report.Remarks.isEmpty() && !written.isEmpty())
        ShowInformation(
            &frame.Window(), tr("Batch"), written, (folders.size() == 1 ? names : report.Written).join(u'\n'));
    else
        ShowFailures(&frame.Window(), tr("Batch"), tr("Not everything went as planned."),
            written.isEmpty() ? report.Remarks : QStringList(written) + report.Remarks);
}

} // namespace

TBatchReport RunBatch(TEditorFrame& frame, const TBatchJob& job)
{
    const TBatchReport report = TBatchRun(frame, job).Run();
    frame.ShowNewFiles(report.Renewed, job.Lossless.has_value());
    frame.CheckFiles(report.Written);
    return report;
}

void AddBatchCommand(TEditorFrame& frame)
{
    const auto documentsChanged = std::make_shared<bool>(true);
    QObject::connect(&frame, &TEditorFrame::DocumentActivated, &frame, [=] { *documentsChanged = true; });
    const auto batch1Click = [&frame, documentsChanged] {
        auto& form = OwnedWindow<TBatchForm>(frame.Window());
        if (std::exchange(*documentsChanged, false))
            form.FollowDocuments(frame.HasDocument());
        const std::optional<TBatchJob> job = form.Execute(frame.HasDocument());
        if (job && job->Source != bsOpenedFiles && job->Pictures.isEmpty())
            ShowWarning(&frame.Window(), tr("Batch"), tr("The source holds no supported image file."));
        else if (job)
            ShowReport(frame, RunBatch(frame, *job));
    };
    frame.Commands().Add({ "Batch1", tr("Batch.."), "", {}, batch1Click, Always, {}, {}, tr("Batch & Convertor") });
    frame.Commands().AddMenu({ "Automate1", tr("Automate"), "", { "Batch1" } });
}
