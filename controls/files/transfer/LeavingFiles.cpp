#include "controls/files/transfer/LeavingFiles.h"

#include "controls/commands/MovedFiles.h"
#include "controls/commands/Translate.h"
#include "platform/OpenFolder.h"

#include <QFile>

#include <cerrno>

#include <unistd.h>

struct TLeavingFiles::TCopied : TLeavingFile
{
    struct stat Made = {};

    explicit TCopied(const TLeavingFile& file)
        : TLeavingFile(file)
    {
        To.Read(Made);
    }
    ~TCopied()
    {
        if (Input >= 0)
            close(Input);
    }
    TCopied(const TCopied&) = delete;
    TCopied& operator=(const TCopied&) = delete;

    int Remove() const // 0 or the system's error
    {
        if (!IsStill(From, Facts, Input))
            return ESTALE;
        return From.IsGone() ? ENOENT : From.RemoveFile(&Facts); // somebody has thrown it out, or saved and renamed it
    }

    bool TakeBack() const
    {
        struct stat now;
        const bool answers = From.Read(now) || errno == ENOENT; // its disk may have been pulled out
        const bool isThere = answers && fstat(Input, &now) == 0 && (now.st_nlink > 0 || From.IsMeant());
        return isThere && To.Read(now) && IsUnchanged(Made, now) && To.RemoveFile() == 0;
    }
};

bool IsStill(const TPlace& place, const struct stat& before, int file)
{
    struct stat now;
    return place.Read(now) ? IsUnchanged(before, now) : fstat(file, &now) != 0 || now.st_nlink < before.st_nlink;
}

// Each writing out of the target folder serves all that were copied within a second.
void TLeavingFiles::Add(const TLeavingFile& file)
{
    constexpr std::chrono::seconds Soon(1);
    constexpr size_t Many = 100; // that are held open
    if (fFiles.empty())
        fPatience.setRemainingTime(Soon);
    fFiles.push_back(std::make_shared<const TCopied>(file));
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

// The copies have to outlast a stick that is pulled out now.
void TLeavingFiles::Remove()
{
    std::map<const TOpenFolder*, int> written; // 0 or the system's error
    for (const auto& file : std::exchange(fFiles, {})) {
        const auto [folder, isNew] = written.try_emplace(&file->To.Folder, 0);
        if (isNew && !file->To.Folder.Sync())
            folder->second = errno;
        const int error = folder->second != 0 ? folder->second : file->Remove();
        const bool hasChanged = error == ESTALE && file->TakeBack();
        const bool isGone = error == ENOENT && folder->second == 0;
        if (error == 0 || isGone)
            MovedFiles().Tell({ file->Move });
        else if (!hasChanged)
            fStaying[error] += file->From.Path;
        OnEnd(file->Source, hasChanged || isGone);
    }
}

// All of a locked card in one sentence.
QStringList TLeavingFiles::Errors() const
{
    QStringList errors;
    for (const auto& [error, paths] : fStaying) {
        const QString reason = error == ESTALE ? tr("changed or renamed by another program") : qt_error_string(error);
        const QString first = QFile::decodeName(paths.first());
        errors += paths.size() == 1
            ? tr("%1: It was copied, but can't be removed here: %2.").arg(first, reason)
            : tr("%1 files were copied, but can't be removed from where they were: %2. The first is %3")
                  .arg(QString::number(paths.size()), reason, first);
    }
    return errors;
}
