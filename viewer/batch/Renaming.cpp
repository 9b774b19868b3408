#include "viewer/batch/Renaming.h"

#include "controls/commands/MovedFiles.h"
#include "platform/FreeName.h"
#include "suite/metadata/Tags.h"

#include <QFile>
#include <QRegularExpression>

namespace {

QString WhyRefused(const QString& path, const QString& newPath)
{
    if (newPath == path)
        return {};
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

QString MoveFile(const QString& path, const QString& newPath)
{
    if (newPath == path)
        return {};
    const QString name = newPath.mid(path.lastIndexOf('/') + 1);
    const int error = MoveWithoutReplacing(QFile::encodeName(path), QFile::encodeName(newPath));
    if (error == EEXIST)
        return QObject::tr("\"%1\" exists already.").arg(name);
    if (error == EINVAL)
        return QObject::tr("\"%1\" holds a character that names on this disk can't have.").arg(name);
    if (error != 0)
        return QString("\"%1\": %2").arg(name, qt_error_string(error));
    MovedFiles().Tell({ { path, newPath } });
    return {};
}

} // namespace

TRenaming::TRenaming(
    const TFollowedFiles& files, const std::vector<QString>& paths, const std::vector<QString>& newPaths)
    : fFiles(files)
    , fNewPaths(newPaths)
{
    for (size_t i = 0; i < paths.size(); ++i) {
        fRefusals.push_back(
            paths[i].isEmpty() ? WhyMissing(files.Given()[qsizetype(i)]) : WhyRefused(paths[i], newPaths[i]));
        fHolders.insert(paths[i], qsizetype(i));
        if (fRefusals[i].isEmpty() && !fHeirs.contains(newPaths[i]))
            fHeirs.insert(newPaths[i], qsizetype(i));
    }
}

// Only for one that is going to leave: who has no name to go to stays.
qsizetype TRenaming::WaitsFor(qsizetype file) const
{
    const QString& name = fNewPaths[size_t(file)];
    const qsizetype holder = fHolders.value(name, Nobody);
    const bool leaves = holder != Nobody && holder != file && fHeirs.value(fNewPaths[size_t(holder)], Nobody) == holder;
    return leaves && fHeirs.value(name, Nobody) == file ? holder : Nobody;
}

void TRenaming::Run(TWorker& worker, std::vector<std::optional<QString>>& outcomes)
{
    const auto count = qsizetype(outcomes.size());
    for (qsizetype file = 0, done = 0; file < count; ++file) {
        std::vector<qsizetype> waiting;
        qsizetype next = file;
        for (; next != Nobody && !outcomes[size_t(next)]; next = WaitsFor(next)) {
            if (!waiting.empty() && next == file)
                break;
            waiting.push_back(next);
        }
        if (waiting.size() > 1 && next == file && !worker.Stopped()) {
            const QString problem = GoRound(waiting);
            for (const qsizetype one : waiting) {
                outcomes[size_t(one)] = problem;
                fFiles.LetGo(one);
            }
            done += qsizetype(waiting.size());
            waiting.clear();
        }
        for (; !waiting.empty(); waiting.pop_back()) {
            if (worker.Stopped())
                return;
            const qsizetype one = waiting.back();
            const QString& refusal = fRefusals[size_t(one)];
            const QString problem = refusal.isEmpty() ? Move(one, fNewPaths[size_t(one)]) : refusal;
            const qsizetype before = WaitsFor(one);
            const bool isBehind = !problem.isEmpty() && before != Nobody && !outcomes[size_t(before)]->isEmpty();
            outcomes[size_t(one)] = isBehind ? outcomes[size_t(before)] : problem; // names the real obstacle
            fFiles.LetGo(one);
            ++done;
        }
        worker.Report(int(done * 100 / count));
    }
}

QString TRenaming::Move(qsizetype file, const QString& newPath) const
{
    const QString path = fFiles.Path(file);
    return path.isEmpty() ? WhyMissing(fFiles.Given()[file]) : MoveFile(path, newPath);
}

// Each waits for the next, and the last for the first, which steps aside. When one can't go on, all go back.
QString TRenaming::GoRound(const std::vector<qsizetype>& files) const
{
    TFileMoves done;
    const auto move = [&](qsizetype file, const QString& newPath) {
        const QString path = fFiles.Path(file), problem = Move(file, newPath);
        if (problem.isEmpty())
            done.prepend({ path, newPath });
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
            if (const QString failure = MoveFile(back.To, back.From); !failure.isEmpty())
                problem += ' ' + failure;
    return problem;
}
