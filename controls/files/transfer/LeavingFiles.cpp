#include "controls/files/transfer/LeavingFiles.h"

#include "controls/commands/MovedFiles.h"
#include "controls/commands/Translate.h"
#include "platform/Drives.h"
#include "platform/OpenFolder.h"

#include <QFile>

#include <cerrno>

// Each writing out of the target folder serves all that were copied within a second.
void TLeavingFiles::Add(const TLeavingFile& file)
{
    constexpr std::chrono::seconds Soon(1);
    constexpr size_t Many = 100;
    if (fFiles.empty())
        fPatience.setRemainingTime(Soon);
    fFiles.push_back(file);
    fFiles.back().From.Id = file.Move.Was;
    fFiles.back().To.Id = file.Move.Now;
    const bool hasOtherNames = file.Facts.st_nlink > 1; // under which it would seem to be changed once this one goes
    if (hasOtherNames || fFiles.size() == Many)
        Remove();
    RemoveDue();
}

void TLeavingFiles::RemoveDue()
{
    if (fPatience.hasExpired())
        Remove();
}

// Clouds tell only after the copying what others have saved there before, and the copy may be cut off.
static bool IsOutdated(const TLeavingFile& file)
{
    struct stat now;
    const bool isLate = !DriveOf(file.From.Folder.Handle()).WritesAtOnce;
    return file.From.IsMeant() || (isLate && file.From.Read(now) && now.st_mtim.tv_sec >= file.Facts.st_mtim.tv_sec);
}

// The copies have to outlast a stick that is pulled out now.
void TLeavingFiles::Remove()
{
    std::map<const TOpenFolder*, int> written; // 0 or the system's error
    for (const TLeavingFile& file : std::exchange(fFiles, {})) {
        const auto [folder, isNew] = written.try_emplace(&file.To.Folder, 0);
        if (isNew && !file.To.Folder.Sync())
            folder->second = errno;
        struct stat now;
        const bool isStill = file.From.Read(now) && IsUnchanged(file.Facts, now);
        const int error = folder->second != 0 ? folder->second : isStill ? file.From.RemoveFile(&file.Facts) : ESTALE;
        if (error == 0)
            TellMove(file);
        else if (error != ESTALE)
            fStaying[error] += file.From.Path;
        else
            fChanged += file.From.Path;
        if (error == ESTALE && IsOutdated(file)) // an older version would only be in its way
            (void)file.To.RemoveFile(&file.Facts);
    }
}

void TLeavingFiles::TellMove(const TLeavingFile& file)
{
    MovedFiles().Tell(
        { { file.From.NameNow(file.Move.From), file.To.NameNow(file.Move.To), false, file.Move.Was, file.Move.Now } });
}

// All of a locked card in one sentence.
QStringList TLeavingFiles::Errors() const
{
    QStringList errors;
    for (const QByteArray& path : fChanged)
        errors +=
            tr("%1: It was changed or renamed while it was copied, so it stays here.").arg(QFile::decodeName(path));
    for (const auto& [error, paths] : fStaying) {
        const QString first = QFile::decodeName(paths.first()), reason = WhyFailed(first, error);
        errors += paths.size() == 1
            ? tr("%1: It was copied, but can't be removed here: %2.").arg(first, reason)
            : tr("%1 files were copied, but can't be removed from where they were: %2. The first is %3")
                  .arg(QString::number(paths.size()), reason, first);
    }
    return errors;
}
