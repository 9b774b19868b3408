#include "editor/batch/BatchRun.h"

#include "controls/commands/FollowedFiles.h"
#include "controls/commands/Messages.h"
#include "controls/commands/Translate.h"
#include "controls/widgets/ProgressWindow.h"
#include "editor/batch/BatchForm.h"
#include "editor/batch/Conversion.h"
#include "editor/document/Frame.h"
#include "editor/document/Pages.h"
#include "editor/files/WhatFilesHold.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/io/streams/MemoryTurn.h"
#include "platform/Failure.h"
#include "platform/SideBySide.h"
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
        if (fJob.Source == bsOpenedFiles) {
            ProcessBatchDocuments(fFrame.MDIChildren());
            return { fReport, fWritten };
        }
        const QStringList files = EachFileOnce(fJob.Pictures);
        if (fJob.Lossless)
            TransformFiles(files);
        else if (fJob.Output)
            ConvertFiles(files);
        else
            ProcessBatchDocuments(Open(files));
        return { fReport, fWritten };
    }

private:
    // ---- Files, side by side

    // `each` gets the file's path as it is then, and its place in the list.
    using TWorkOnFile = std::function<QString(const QString&, qsizetype, const std::atomic<bool>&)>;

    void ForFiles(const QStringList& files, const TWorkOnFile& each)
    {
        const TFollowedFiles followed(files);
        std::vector<QString> remarks(size_t(files.size()));
        std::atomic<qsizetype> done = 0;
        const bool isWhole = WaitWithProgress(&fFrame.Window(), tr("Batch process..."), [&](TWorker& worker) {
            worker.Report(0, tr("......Please wait......"));
            RunSideBySide(worker, files.size(), [&](qsizetype index) {
                try {
                    TIEMemoryTurn turn(worker.StopFlag());
                    turn.Run([&] {
                        remarks[size_t(index)] = followed.Work(
                            index, [&](const TFile& file) { return each(file.Path, index, worker.StopFlag()); });
                    });
                } catch (...) {
                    if (worker.Stopped())
                        return;
                    remarks[size_t(index)] = ReasonOf(std::current_exception());
                }
                const qsizetype count = std::min(++done, files.size()); // some are done again
                worker.Report(
                    int(count * 100 / files.size()), tr("%1/%2 done......Please wait...").arg(count).arg(files.size()));
            });
        });
        for (qsizetype index = 0; index < files.size(); ++index)
            Remark(files[index], remarks[size_t(index)]);
        if (!isWhole && done < files.size())
            fReport.prepend(tr("Stopped after %1 of %2 files.").arg(done.load()).arg(files.size()));
        else
            ShowNote(fFrame.Window(), tr("The batch went through %1 file(s).").arg(files.size()));
    }

    void TransformFiles(QStringList files)
    {
        files.removeIf(std::not_fn(HasJpegExtension));
        if (files.isEmpty())
            Fail(tr("Lossless Transform is available only for jpeg files"));
        if (fJob.Lossless->KeepOriginal) { // the result of an earlier run can't be read while it is written anew
            const QStringList results = LosslessResults(files);
            const QSet<QString> written(results.begin(), results.end());
            files.removeIf([&](const QString& path) { return written.contains(path); });
        }
        if (!MayReplaceResults(files))
            return;
        ForFiles(files, [&](const QString& path, qsizetype, const std::atomic<bool>&) {
            return JpegLosslessTransformFile(path, LosslessOptionsFor(path)).Remark();
        });
    }

    bool MayReplaceResults(const QStringList& files)
    {
        QStringList results = LosslessResults(files);
        results.removeIf([](const QString& path) { return !QFileInfo::exists(path); });
        fReplaced = QSet<QString>(results.begin(), results.end());
        return MayReplace(results);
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
        std::mutex written;
        ForFiles(files, [&](const QString& path, qsizetype index, const std::atomic<bool>& stop) {
            TConversionTarget& target = fTargets[size_t(index)];
            const QString loss = TConversion(fJob, stop).ConvertFile(path, target);
            const std::lock_guard lock(written);
            fWritten += target.Path;
            return loss.isEmpty() ? RemarkOn(target) : loss;
        });
    }

    bool PlanTargets(const QStringList& sources, const QStringList& lost = {})
    {
        if (const QString& folder = fJob.Output->Folder; !folder.isEmpty() && !QDir().mkpath(folder))
            Fail(tr("The folder %1 can't be made.").arg(folder));
        fTargets = ConversionTargets(sources, *fJob.Output, lost);
        QStringList replaced;
        for (const TConversionTarget& target : fTargets)
            if (target.Replaces())
                replaced += target.Path;
        if (!MayReplace(replaced))
            return false;
        for (TConversionTarget& target : fTargets)
            if (target.Replaces())
                target.Replaced = IEStampOfFile(target.Path);
        return true;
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

    static QString RemarkOn(const TConversionTarget& target)
    {
        return target.IsRenamed ? tr("Its name was taken; it is saved as %1").arg(target.Path) : QString();
    }

    void Remark(const QString& name, const QString& text)
    {
        if (!text.isEmpty())
            fReport += name + ": " + text;
    }

    // ---- Documents, one after the other

    // They belong to the window's thread. Between two of them it is painted, and Stop is heard. False after that.
    bool ForEachInWindow(const QStringList& names, const std::function<void(qsizetype index)>& each)
    {
        qsizetype done = 0;
        const qsizetype count = names.size();
        const auto next = [&] {
            try {
                each(done);
            } catch (...) {
                Remark(names[done], ReasonOf(std::current_exception()));
            }
            ++done;
        };
        (void)WaitWithProgress(&fFrame.Window(), tr("Batch process..."), [&](TWorker& worker) {
            while (done < count && worker.Ask(next))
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

    void ProcessBatchDocuments(const TDocuments documents)
    {
        QStringList names, jpegFiles, lost;
        for (TMDIChild* document : documents) {
            if (!document->FindFile() && QFileInfo::exists(document->FileName()))
                lost += document->Name();
            names += document->Name();
            if (document->IsJpegFile())
                jpegFiles += document->FileName();
        }
        if (fJob.Lossless && !MayReplaceResults(jpegFiles))
            return;
        const bool editsFiles = std::ranges::any_of(fJob.Steps, [](auto& step) { return bool(step.RunOnFile); });
        if (fJob.Output ? !PlanTargets(names, lost)
                        : editsFiles && !MayChange(tr("Clear metadata in %1 file(s)?"), jpegFiles, tr("C&lear")))
            return;

        TDocuments finished;
        ForEachInWindow(names, [&](qsizetype index) {
            TMDIChild& document = *documents[index];
            fFrame.Activate(document);
            if (fJob.Lossless)
                Transform(document);
            else if (fJob.Output)
                Convert(document, fTargets[size_t(index)]);
            else
                ApplyBatchActions(document);
            finished += &document;
        });
        if (fJob.Output || (fJob.Lossless && fJob.CloseAfterTransform))
            for (TMDIChild* document : finished)
                document->close(); // which asks about what isn't saved
    }

    static void RequireFile(TMDIChild& document)
    {
        if (!document.FindFile())
            Fail(tr("The file is gone, or it holds another picture now."));
    }

    void ApplyBatchActions(TMDIChild& document)
    {
        for (const TBatchStep& step : fJob.Steps) {
            if (step.RunOnFile && !fJob.Output) {
                if (!document.IsJpegFile())
                    continue;
                RequireFile(document);
                step.RunOnFile(document.FileName());
            }
            fFrame.Edit(step.Caption, [&](TZidarUdProc& proc) { step.Run(proc, document.IO().Params()); });
        }
    }

    void Convert(TMDIChild& document, TConversionTarget& target)
    {
        if (fJob.Output->Folder.isEmpty() && document.FileName().isEmpty())
            Fail(tr("It has no source folder, since it was never saved."));
        if (target.Replaces() && QFileInfo(target.Path) == QFileInfo(document.FileName())) {
            RequireFile(document); // the question was about the picture that was in it then
            target.Replaced = IEStampOfFile(target.Path); // new metadata is taken over
        }
        CheckKeepsDrawings(document.FileName(), target.Path);
        const std::atomic<bool> never = false;
        const TConversion conversion(fJob, never);
        const QString name = document.Name();
        TPages* const pages = document.Pages();
        const bool withAllPages = pages && KeepsAllFrames(document.Name(), *fJob.Output);
        if (withAllPages) {
            pages->StopPlaying();
            pages->TakeEdits(); // as for Save As: whoever converts means what is seen
            TIEMultiBitmap frames = CopyOfFrames(document.PageStrip()->MIO());
            conversion.ConvertFrames(frames, target);
        } else {
            const bool hadUnsavedWork = document.HasUnsavedWork();
            document.TakeNewMetadata(document.IO().Params());
            ApplyBatchActions(document);
            TIEBitmap picture = document.Flattened();
            TZidarUdIO image(picture);
            image.AssignParams(document.IO());
            conversion.Save(image, target);
            if (!hadUnsavedWork)
                document.CountAsSaved();
        }
        if (!pages || withAllPages) {
            document.SavedAs(target.Path, withAllPages);
        }
        fWritten += target.Path;
        if (!pages)
            Remark(name, LostFields(document.IO().Params(), target.Path));
        Remark(
            name, pages && !withAllPages ? OnlyOneFrame(pages->Strip().ImageCount(), target.Path) : RemarkOn(target));
    }

    static TIEMultiBitmap CopyOfFrames(TZidarUdMIO& hub)
    {
        TIEMultiBitmap copy;
        const TIEMultiBitmap& frames = *hub.IEMBitmap();
        for (int index = 0; index < frames.Count(); ++index) {
            TIEMultiBitmap::TFrame& frame = copy.Frame(copy.Add(*frames.Lend(index)));
            frame.DelayTime = frames.Peek(index).DelayTime;
            frame.Background = frames.Peek(index).Background;
            TZidarUdMIO(copy).Params(index)->Assign(*hub.Params(index));
        }
        return copy;
    }

    // It is the file that is transformed. A document with unsaved edits keeps them.
    void Transform(TMDIChild& document)
    {
        if (!document.IsJpegFile() || fTransformed.contains(document.FileName()))
            return;
        RequireFile(document);
        fTransformed += document.FileName();
        const TLosslessResult result =
            JpegLosslessTransformFile(document.FileName(), LosslessOptionsFor(document.FileName()));
        Remark(document.FileName(), result.Remark());
        if (document.HasUnsavedWork())
            return;
        TZidarUdIO transformed;
        if (!transformed.LoadFromFile(result.Path))
            Fail(transformed.Error());
        fFrame.Edit({}, [&](TZidarUdProc& proc) {
            proc.SaveUndoCaptioned(tr("Lossless Transform") + QString::number(proc.UndoCount()));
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
    QSet<QString> fReplaced; // by lossless transforms
    QStringList fTransformed, fReport, fWritten;
};

void ShowReport(TEditorFrame& frame, const TBatchReport& report)
{
    QSet<QString> folders;
    for (const QString& path : report.Written)
        folders += QFileInfo(path).path();
    const QString written = report.Written.isEmpty() ? QString()
        : folders.size() == 1 ? tr("%1 file(s) written to %2").arg(report.Written.size()).arg(*folders.begin())
                              : tr("%1 file(s) written, to %2 folders").arg(report.Written.size()).arg(folders.size());
    if (report.Remarks.isEmpty() && !written.isEmpty())
        ShowInformation(&frame.Window(), tr("Batch"), written);
    else
        ShowFailures(&frame.Window(), tr("Batch"), tr("Not everything went as planned."),
            written.isEmpty() ? report.Remarks : QStringList(written) + report.Remarks);
}

} // namespace

TBatchReport RunBatch(TEditorFrame& frame, const TBatchJob& job)
{
    return TBatchRun(frame, job).Run();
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
