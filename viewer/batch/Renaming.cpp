#include "viewer/batch/Renaming.h"

#include "controls/commands/MovedFiles.h"
#include "controls/files/transfer/FileOperations.h"
#include "platform/FreeName.h"
#include "suite/metadata/Tags.h"

#include <QFile>
#include <QRegularExpression>

#include <cerrno>

namespace {

QString WhyRefused(const QString& path, const QString& newPath)
{
    if (newPath == path)
        return {};
    if (newPath.isEmpty())
        return QObject::tr("Its tags are empty.");
    const QString name = newPath.mid(path.lastIndexOf('/') + 1);
    static const QRegularExpression tag("<[^<>]+>");
    if (const auto left = tag.match(QString(name).remove(FileNameWithoutExt(path))); left.hasMatch())
        return QObject::tr("\"%1\": there is no tag %2.").arg(name, left.captured());
    if (name.split('/').contains("..")) // which may come from the file's own metadata
        return QObject::tr("\"%1\" leads out of the folder.").arg(name);
    if (name.section('/', -1).startsWith('.') && !path.section('/', -1).startsWith('.')) // as when a tag has no value
        return QObject::tr("\"%1\" would be a hidden file.").arg(name);
    return {};
}

QString MoveFile(const TFile& file, const QString& newPath)
{
    if (newPath == file.Path)
        return {};
    const QString name = newPath.mid(file.Path.lastIndexOf('/') + 1);
    const int error = GiveName(QFile::encodeName(file.Path), QFile::encodeName(newPath), file.Id);
    if (error == ESTALE)
        return WhyMissing(file.Path);
    if (error == EEXIST)
        return QObject::tr("\"%1\" exists already.").arg(name);
    return error == 0 ? QString() : QString("\"%1\": %2").arg(name, WhyNotNamed(newPath, error));
}

} // namespace

TRenaming::TRenaming(
    const TFollowedFiles& files, const std::vector<QString>& paths, const std::vector<QString>& newPaths)
    : fFiles(files)
    , fNewPaths(newPaths)
    , fPaths(paths)
{
    QSet<QString> names, spellings;
    for (const QString& path : paths) {
        names += path.toCaseFolded();
        spellings += path;
    }
    fCaseMatters = names.size() < spellings.size();
    for (size_t i = 0; i < paths.size(); ++i) {
        fRefusals.push_back(
            paths[i].isEmpty() ? WhyMissing(files.Given()[qsizetype(i)]) : WhyRefused(paths[i], newPaths[i]));
        fHolders.insert(NameOf(paths[i]), qsizetype(i));
        if (const QString name = NameOf(newPaths[i]); fRefusals[i].isEmpty() && !fHeirs.contains(name))
            fHeirs.insert(name, qsizetype(i));
    }
}

QString TRenaming::NameOf(const QString& path) const
{
    return fCaseMatters ? path : path.toCaseFolded();
}

// Only for one that is going to leave: who has no name to go to stays.
qsizetype TRenaming::WaitsFor(qsizetype file) const
{
    const QString name = NameOf(fNewPaths[size_t(file)]);
    const qsizetype holder = fHolders.value(name, Nobody);
    const bool leaves =
        holder != Nobody && holder != file && fHeirs.value(NameOf(fNewPaths[size_t(holder)]), Nobody) == holder;
    return leaves && fHeirs.value(name, Nobody) == file ? holder : Nobody;
}

TRenaming::TQueue TRenaming::QueueOf(qsizetype file) const
{
    TQueue queue;
    for (qsizetype next = file; next != Nobody && !IsDone(next) && !queue.IsRing; next = WaitsFor(next)) {
        queue.Files.push_back(next);
        queue.IsRing = WaitsFor(next) == file;
    }
    return queue;
}

void TRenaming::Run(TWorker& worker, std::vector<std::optional<QString>>& outcomes)
{
    fOutcomes = &outcomes;
    const auto count = qsizetype(outcomes.size());
    for (qsizetype file = 0, done = 0; file < count && !worker.Stopped(); ++file) {
        const TQueue queue = QueueOf(file);
        if (queue.IsRing)
            GoRound(queue.Files);
        else
            for (auto next = queue.Files.rbegin(); next != queue.Files.rend() && !worker.Stopped(); ++next)
                Go(*next);
        done += qsizetype(queue.Files.size());
        worker.Report(int(done * 100 / count));
    }
}

// One that can't go because the one before it stays names the real obstacle.
void TRenaming::Go(qsizetype file)
{
    const QString& refusal = fRefusals[size_t(file)];
    const QString problem = refusal.isEmpty() ? Move(file, fNewPaths[size_t(file)]) : refusal;
    const qsizetype before = WaitsFor(file);
    const QString obstacle = before == Nobody ? QString() : *(*fOutcomes)[size_t(before)];
    (*fOutcomes)[size_t(file)] = problem.isEmpty() || obstacle.isEmpty() ? problem : obstacle;
}

// Several names may lead to one file, so it is first looked for where it was put.
TFile TRenaming::Find(qsizetype file) const
{
    const TFile now = fFiles.File(file);
    const TFile put { fPaths[size_t(file)], now.Id };
    return now.Id.Exists() && put.IsThere() ? put : now;
}

// What has gone to another folder meanwhile gets its name there.
QString TRenaming::Move(qsizetype file, QString newPath)
{
    const TFile now = Find(file);
    if (now.Path.isEmpty())
        return WhyMissing(fFiles.Given()[file]);
    const QString& before = fPaths[size_t(file)];
    if (const qsizetype folder = before.lastIndexOf('/') + 1; newPath.startsWith(before.first(folder)))
        newPath.replace(0, folder, now.Path.first(now.Path.lastIndexOf('/') + 1));
    const QString problem = MoveFile(now, newPath);
    if (problem.isEmpty())
        fPaths[size_t(file)] = newPath;
    return problem;
}

// Each waits for the next, and the last for the first, which steps aside. When one can't go on, all go back.
void TRenaming::GoRound(const std::vector<qsizetype>& files)
{
    TFileMoves done;
    const auto move = [&](qsizetype file, const QString& newPath) {
        const QString path = Find(file).Path, problem = Move(file, newPath);
        if (problem.isEmpty())
            done.prepend({ path, fPaths[size_t(file)] });
        return problem;
    };
    const qsizetype first = files.front();
    const QString& name = fNewPaths[size_t(first)];
    QString problem = move(first, QFile::decodeName(FreeName(QFile::encodeName(name))));
    for (size_t i = files.size() - 1; i > 0 && problem.isEmpty(); --i)
        problem = move(files[i], fNewPaths[size_t(files[i])]);
    if (problem.isEmpty())
        problem = move(first, name);
    if (!problem.isEmpty())
        for (const TFileMove& back : done)
            if (const QString failure = MoveFile({ back.To, {} }, back.From); !failure.isEmpty())
                problem += ' ' + failure;
    for (const qsizetype file : files)
        (*fOutcomes)[size_t(file)] = problem;
}
