#include "suite/marks/Marks.h"

#include "controls/commands/FollowedFiles.h"
#include "controls/commands/Messages.h"
#include "controls/commands/MovedFiles.h"
#include "controls/files/transfer/TransferWindow.h"
#include "controls/widgets/ProgressWindow.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/metadata/SeenPictures.h"
#include "imaging/io/metadata/Twins.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/FileToRead.h"
#include "platform/SafeFile.h"
#include "platform/SeekableFile.h"
#include "platform/Ticket.h"
#include "platform/TrimmedBlanks.h"
#include "platform/Volumes.h"
#include "suite/marks/MarkPainting.h"

#include <QDateTime>
#include <QFileInfo>
#include <QPushButton>
#include <QScopeGuard>

#include <semaphore>

namespace {

constexpr QLatin1String Uncolored("Uncolored"); // Search writes it where there is no label

struct TMark
{
    TChosenMarks::TKind Kind;
    TMarks Marks; // the one of this kind

    QString Text() const
    {
        if (Kind == TChosenMarks::Rating)
            return Marks.Rating == Unrated ? QObject::tr("Rating removed") : QObject::tr("Rated %1").arg(Marks.Rating);
        return Marks.Label.isEmpty() ? QObject::tr("Label removed") : QObject::tr("Label \"%1\"").arg(Marks.Label);
    }
};

bool TakesMarks(const QString& path)
{
    if (!IsKnownImageFormat(path) || QFileInfo(path).isDir())
        return false;
    const int content = IEFileTypeOfFile(path, ieftContent);
    return (content == ioUnknown ? IEFileTypeOfExtension(path) : content) == ioJPEG;
}

// What a person or a camera has written where labels stand.
bool IsOwnText(const QString& comment)
{
    const QStringView text = TrimmedBlanks(comment);
    return !text.isEmpty() && text != Uncolored && !ColorOfLabel(text).isValid();
}

// False when the record has it already, and the XMP beside it says nothing else.
bool PutMark(TIOParams& params, const TMark& mark)
{
    const auto put = [&](const TMarks& marks) {
        if (mark.Kind == TChosenMarks::Rating)
            return std::exchange(params.EXIF_XPRating, marks.Rating) != marks.Rating;
        return std::exchange(params.EXIF_UserComment, marks.Label) != marks.Label;
    };
    const bool isNew = put(mark.Marks);
    put({ mark.Marks.Rating == Unrated ? 0 : Unrated, mark.Marks.Label + '-' });
    params.KeepAsRead(); // so that XMP follows in any case
    put(mark.Marks);
    return isNew || IEFollowTwins(params.XMP_Info, params) != params.XMP_Info;
}

// Changes nothing else in the file, and answers why it failed. No label takes the place of another text, which is
// answered in `ownText` where one should; without that the text goes. `now` is the version that has the mark.
QString WriteMark(const TFile& file, const TMark& mark, QString* ownText, TFileStamp& now, bool& takesNone)
{
    TZidarUdIO io;
    const auto failure = [&io] { return io.Error().isEmpty() ? QObject::tr("The file is damaged.") : io.Error(); };
    TSafeFile output(file);
    TIEFileToRead input;
    if (!IEOpenToChange(output, file, input))
        return output.Error();
    const int content = IEFileTypeOfFile(input, file.Path, ieftContent);
    takesNone = content != ioUnknown && content != ioJPEG;
    if (takesNone)
        return {};
    if (!io.ParamsFromStream(input, ioJPEG) || !input.seek(0))
        return failure();
    if (const QString comment = IEUserComment(io.Params());
        ownText && mark.Kind == TChosenMarks::Label && IsOwnText(comment)) {
        if (ColorOfLabel(mark.Marks.Label).isValid())
            *ownText = comment;
        now = IEStampOfOpened(input);
        return {};
    }
    if (!PutMark(io.Params(), mark)) {
        now = IEStampOfOpened(input);
        return {};
    }
    if (!std::exchange(io.Params().EXIF_HasEXIFData, true) && io.Params().EXIF_ExifVersion.isEmpty())
        io.Params().EXIF_ExifVersion = "0230";
    if (io.InjectJpegEXIF(input, output.Device()) && output.Commit()) {
        now = output.Written();
        return {};
    }
    return output.Error().isEmpty() ? failure() : output.Error();
}

// What one command does to its files.
struct TMarking
{
    TMarking(const QList<TFile>& files, const TMark& mark, bool replacesTexts)
        : Files(files)
        , Mark(mark)
        , ReplacesTexts(replacesTexts)
        , Times(files.size())
    { }

    const TFollowedFiles Files;
    const TMark Mark;
    const bool ReplacesTexts;
    QList<qint64> Times; // when each was written; 0: it wasn't
    QList<std::pair<TFile, QString>> OwnTexts; // of files that are to be asked about
    QStringList Succeeded, Failures;
    qsizetype Others = 0; // that take none

    void Run(TWorker& worker, const TTicket& ticket)
    {
        bool isMyTurn = false;
        for (qsizetype i = 0; i < Times.size() && !worker.Stopped(); ++i) {
            if (!SeemsToTakeMarks(i)) {
                ++Others;
                continue;
            }
            if (!std::exchange(isMyTurn, true))
                ticket.Wait(&worker);
            if (!worker.Stopped())
                Write(worker, i);
        }
    }

private:
    // A network drive takes long to open a file: most of them tell it when they are written to.
    bool SeemsToTakeMarks(qsizetype i) const
    {
        if (IEFileTypeOfExtension(Files.Given()[i]) == ioJPEG && !Files.Chosen()[i].Id.IsFolder)
            return true;
        const QString path = Files.Path(i);
        return path.isEmpty() || TakesMarks(path);
    }

    void Write(TWorker& worker, qsizetype i)
    {
        static std::counting_semaphore<> atOnce(8); // a disk that is busy with one goes on with others
        atOnce.acquire();
        const auto end = qScopeGuard([] { atOnce.release(); });
        TFile written { Files.Given()[i], {} };
        const QString& path = written.Path;
        QString reason, ownText;
        TFileStamp now;
        bool takesNone = false;
        try {
            reason = Files.Write(i, [&](const TFile& file) {
                written = file;
                ownText.clear();
                worker.Report(int(i * 100 / Times.size()), path);
                return WriteMark(file, Mark, ReplacesTexts ? nullptr : &ownText, now, takesNone);
            });
        } catch (...) {
            reason = ReasonOf(std::current_exception());
        }
        if (takesNone) {
            ++Others;
        } else if (reason.isEmpty() && !ownText.isEmpty()) {
            OwnTexts.emplace_back(written, ownText);
        } else if (reason.isEmpty()) {
            Succeeded += path;
            Times[i] = now.Time ? now.Time / 1'000'000 : QDateTime::currentMSecsSinceEpoch(); // a cloud isn't sure yet
        } else {
            Failures += reason.contains(path) ? reason : path + ": " + reason;
        }
    }
};

QString Title()
{
    return QObject::tr("Rating & Color Labels");
}

void AskToReplace(QWidget* window, const TMarking& marking, const TMarksDone& done);

// Without a window where that has gone.
void MarkFiles(
    QWidget* window, QList<TFile> files, const TMark& mark, const TMarksDone& done, bool replacesTexts = false)
{
    if (files.isEmpty())
        return ShowNote(*window, QObject::tr("The file is gone, or it holds another picture now."));
    const bool isOne = files.size() == 1;
    const QString name = QFileInfo(files.first().Path).fileName();
    for (TFile& file : files) {
        if (!file.Id.Exists()) {
            RequireVolume(file.Path);
            file = IEFileAt(file.Path);
        }
        ChosenMarks().Choose(file, mark.Kind, mark.Marks);
    }
    if (window && isOne && IEFileTypeOfExtension(name) == ioJPEG)
        ShowNote(*window, mark.Text() + ": " + name);

    const auto marking = std::make_shared<TMarking>(files, mark, replacesTexts);
    KeepRefused(marking->Files.Given());
    const auto work = [marking, ticket = TTicket(files)](TWorker& worker) { marking->Run(worker, ticket); };
    const auto end = [=, stays = QPointer(window)] {
        const qsizetype all = marking->Times.size(), succeeded = marking->Succeeded.size();
        for (qsizetype i = 0; i < all; ++i)
            ChosenMarks().Written(files[i], marking->Mark.Kind, marking->Times[i]);
        if (stays && done)
            done(marking->Succeeded);
        if (stays && !isOne && succeeded > 0)
            ShowNote(*stays, marking->Mark.Text() + ": " + QObject::tr("%1 of %2 files").arg(succeeded).arg(all));
        else if (stays && marking->Others == all)
            ShowNote(*stays,
                (isOne ? name + ": " : QString()) + QObject::tr("Nothing was changed: this works on JPEG files only."));
        else if (stays && succeeded == 0)
            ShowNote(*stays, {}); // it told what isn't so
        ShowFailures(stays, Title(), QObject::tr("Sorry, failed to inject EXIF tag"), marking->Failures);
        AskToReplace(stays, *marking, done);
    };
    RunWithProgress(isOne ? nullptr : window, Title(), work, end);
}

void AskToReplace(QWidget* window, const TMarking& marking, const TMarksDone& done)
{
    if (marking.OwnTexts.isEmpty())
        return;
    QStringList lines;
    QList<TFile> files;
    for (const auto& [file, text] : marking.OwnTexts) {
        lines += QFileInfo(file.Path).fileName() + ": \"" + OneLine(text) + '"';
        files += file;
    }
    const auto replace = [=, stays = QPointer(window), mark = marking.Mark, moves = MovedFiles().Count()] {
        // The person may have renamed them since, and the disk may not answer any more.
        QList<TFile> chosen = NewFiles(files, MovedFiles().Since(moves));
        for (qsizetype i = 0; i < chosen.size(); ++i)
            if (chosen[i].Path.isEmpty())
                chosen[i] = files[i]; // so that it is named
        MarkFiles(stays, chosen, mark, done, true);
    };
    AskInBar(window, Title(), QObject::tr("Should the color label replace the comments of these photos?"), lines,
        QObject::tr("&Replace"), replace);
}

} // namespace

void SetRating(QWidget* window, const QList<TFile>& files, int value, const TMarksDone& done)
{
    MarkFiles(window, files, { TChosenMarks::Rating, { .Rating = value } }, done);
}

void SetColorLabel(QWidget* window, const QList<TFile>& files, const QString& text, const TMarksDone& done)
{
    MarkFiles(window, files, { TChosenMarks::Label, { .Label = text } }, done);
}

TChosenMarks& ChosenMarks()
{
    static TChosenMarks marks;
    return marks;
}

TMarks TChosenMarks::Of(const TFile& file, qint64 time, TMarks read) const
{
    const auto find = [&](TKind kind) {
        const auto found = fChosen.find({ file.Path, kind });
        const bool isNewer = found != fChosen.end() && (found->Awaited > 0 || time <= found->Time);
        return isNewer && IEIsSameFile(found->File, file.Id) ? &found->Marks : nullptr;
    };
    if (const TMarks* chosen = find(Rating))
        read.Rating = chosen->Rating;
    if (const TMarks* chosen = find(Label))
        read.Label = chosen->Label;
    return read;
}

void TChosenMarks::Choose(const TFile& file, TKind kind, const TMarks& marks)
{
    TChosen& chosen = fChosen[{ file.Path, kind }];
    if (!IEIsSameFile(chosen.File, file.Id))
        chosen = { .File = file.Id, .Marks = {} };
    chosen.Marks = marks;
    ++chosen.Awaited;
    Q_EMIT Changed();
}

void TChosenMarks::Written(const TFile& file, TKind kind, qint64 time)
{
    const auto chosen = fChosen.find({ file.Path, kind });
    if (chosen == fChosen.end() || !IEIsSameFile(chosen->File, file.Id) || --chosen->Awaited > 0)
        return;
    chosen->Time = time;
    if (time == 0) {
        fChosen.erase(chosen);
        Q_EMIT Changed();
    }
}
