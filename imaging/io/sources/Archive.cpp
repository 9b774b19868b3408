#include "imaging/io/sources/Archive.h"

#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/sources/ContainerReader.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "platform/Module.h"
#include "platform/SafeFile.h"
#include "platform/TextFile.h"

#include <numeric>

namespace {

constexpr size_t MostArchiveEntries = 4'000'000;
constexpr qsizetype LargestInMemory = 1 << 30;

// No picture shrinks more than this, but for small ones.
constexpr double UsualSize = 64 << 20, MostGrowth = 100;

QString WithSlashes(QString path)
{
    path.replace(u'\\', u'/');
    return path.startsWith(u"./") ? path.mid(2) : path;
}

// Empty when it would lie outside the folder, by its own path or by a link that is there already.
QString TargetOf(const TIEArchiveEntry& entry, const QString& folder, bool useFullPath)
{
    QStringList names = entry.Path.split(u'/', Qt::SkipEmptyParts);
    if (!useFullPath && !names.isEmpty())
        names = QStringList(names.last());
    if (!entry.IsFile || names.isEmpty() || names.contains(u"..") || (useFullPath && entry.Path.startsWith(u'/')))
        return {};
    QString target = folder;
    for (const QString& name : names)
        if (QFileInfo(target += u'/' + name).isSymLink())
            return {};
    return target;
}

} // namespace

TIEArchivePath IESplitArchivePath(const QString& name)
{
    for (qsizetype end = 0; end < name.size(); ++end)
        if (name[end] == u'/' || name[end] == u'\\')
            if (const QString file = name.left(end);
                IEIsArchiveName(file) && QFileInfo(file).isFile() && !QFile::exists(name))
                return { file, WithSlashes(name.mid(end + 1)) };
    return { name };
}

bool TIEArchive::Open(QIODevice& stream, const QString& fileName, const QString& password, const TProgressRec& progress)
{
    const auto& module = LoadModule<TIEArchiveModule>();
    if (!module)
        return progress.Abort(module.Problem, iefkUnsupported);
    fStream = &stream;
    fPassword = password;
    fEntries.clear();
    fWalk = module->Walk(stream, password);
    while (const auto header = NextEntry()) {
        if (fEntries.size() == MostArchiveEntries || progress.Aborted())
            return progress.AbortUnsupported("an archive of so many files");
        const QString bareName = fileName.isEmpty() ? QStringLiteral("data") : QFileInfo(fileName).completeBaseName();
        fEntries.push_back({ header->Path.isEmpty() ? bareName : WithSlashes(IEDecode8Bit(header->Path)), header->Size,
            header->Created, header->Modified, header->Kind == TIEArchiveWalk::File });
    }
    if (!fWalk->Error().isEmpty())
        return AbortWalk(progress);
    fWalk.reset();
    return true;
}

std::optional<TIEArchiveWalk::THeader> TIEArchive::NextEntry()
{
    auto header = fWalk->Next();
    while (header && header->Kind == TIEArchiveWalk::Folder)
        header = fWalk->Next();
    return header;
}

bool TIEArchive::AbortWalk(const TProgressRec& progress)
{
    const QString reason = std::exchange(fWalk, nullptr)->Error();
    return progress.Abort(QStringLiteral("The archive can't be read: %1.").arg(reason), iefkDamaged);
}

int TIEArchive::IndexOf(const QString& path, const TProgressRec& progress) const
{
    for (const Qt::CaseSensitivity sensitivity : { Qt::CaseSensitive, Qt::CaseInsensitive })
        for (size_t i = 0; i < fEntries.size(); ++i)
            if (fEntries[i].Path.compare(path, sensitivity) == 0)
                return int(i);
    progress.Abort(QStringLiteral("The archive holds no file \"%1\".").arg(path));
    return -1;
}

bool TIEArchive::HasEntry(int index, const TProgressRec& progress) const
{
    return size_t(index) < fEntries.size()
        || progress.Abort(QStringLiteral("The archive has no entry %1.").arg(int64_t(index) + 1));
}

bool TIEArchive::Copy(int index, const std::function<bool(QByteArrayView)>& take, const TProgressRec& progress)
{
    if (!fWalk || index < fNext) {
        fWalk = LoadModule<TIEArchiveModule>()->Walk(*fStream, fPassword);
        fNext = 0;
    }
    for (; fNext <= index; ++fNext)
        if (progress.Aborted() || !NextEntry())
            return AbortWalk(progress);
    QByteArray block(65536, Qt::Uninitialized);
    while (const qint64 count = fWalk->Read(block.data(), block.size())) {
        if (count < 0)
            return AbortWalk(progress);
        if (!take(QByteArrayView(block).first(count)) || progress.Aborted())
            return false;
    }
    return true;
}

std::optional<QByteArray> TIEArchive::Unpack(int index, const TProgressRec& progress)
{
    if (!HasEntry(index, progress))
        return {};
    const double most = UsualSize + MostGrowth * double(fStream->size());
    QByteArray content;
    const auto isSound = [&](double size) {
        return size <= most
            || progress.Abort(
                QStringLiteral("\"%1\" is too large for the size of its archive.").arg(fEntries[size_t(index)].Path),
                iefkOverBudget);
    };
    const auto take = [&](QByteArrayView block) {
        content += block;
        return isSound(double(content.size())) && IEClaimDecoded(double(block.size()), progress)
            && (content.size() <= LargestInMemory || progress.AbortNoMemory());
    };
    if (isSound(double(fEntries[size_t(index)].Size)) && Copy(index, take, progress))
        return content;
    return {};
}

bool TIEArchive::Extract(std::vector<int> indexes, const QString& folder, bool useFullPath, TProgressRec& progress)
{
    if (folder.isEmpty())
        return progress.Abort(QStringLiteral("The folder has no name."));
    std::ranges::sort(indexes);
    double total = 0, done = 0;
    for (const int index : indexes) {
        if (!HasEntry(index, progress))
            return false;
        const TIEArchiveEntry& entry = fEntries[size_t(index)];
        if (TargetOf(entry, folder, useFullPath).isEmpty())
            return progress.Abort(QStringLiteral("\"%1\" is a link or leads out of the folder.").arg(entry.Path));
        total += double(entry.Size);
    }
    for (const int index : indexes) {
        const QString target = TargetOf(fEntries[size_t(index)], folder, useFullPath);
        QDir().mkpath(QFileInfo(target).path());
        TSafeFile file(target);
        const auto take = [&](QByteArrayView block) {
            done += double(block.size());
            return file.Device().write(block.data(), block.size()) == block.size()
                && (total <= 0 || progress.Report(int(std::min(done / total, 1.0) * 100)));
        };
        if (!file.Open() || !Copy(index, take, progress) || !file.Commit())
            return progress.Abort(file.Error());
    }
    return true;
}

bool TIEExtraction::From(const QString& fileName, TProgressRec& progress) const
{
    const TIEArchivePath path = IESplitArchivePath(fileName);
    QFile file(path.File);
    return IEOpenForReading(file, progress) && From(file, progress, path);
}

bool TIEExtraction::From(QIODevice& stream, TProgressRec& progress, const TIEArchivePath& path) const
{
    TIEStreamWindow window;
    window.LookAt(stream);
    TIEArchive archive;
    if (!progress.Report(0) || !archive.Open(window, path.File, Password, progress))
        return false;
    std::vector<int> all(archive.Entries().size());
    std::iota(all.begin(), all.end(), 0);
    std::vector<int> indexes = Entries.Indexes.value_or(all);
    if (!path.Entry.isEmpty() && (!Entries.Indexes || indexes.size() == 1))
        indexes = { archive.IndexOf(path.Entry, progress) };
    return archive.Extract(indexes, DestFolder, UseFullPath, progress);
}
