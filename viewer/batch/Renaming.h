// Gives many files new names in one run. No other file is ever replaced.
#pragma once

#include "controls/commands/FollowedFiles.h"
#include "platform/BackgroundWork.h"

#include <QHash>

#include <optional>
#include <vector>

// Who wants the name of another one of the files waits until that has left it. Of several that want the same name the
// first gets it.
class TRenaming
{
public:
    // Where the files are, and will be.
    TRenaming(const TFollowedFiles& files, const std::vector<QString>& paths, const std::vector<QString>& newPaths);

    void Run(TWorker& worker, std::vector<std::optional<QString>>& outcomes); // see TSelectedFilesForm

private:
    static constexpr qsizetype Nobody = -1;

    // Each file waits for the next one's name. The last can go at once, or waits for the first.
    struct TQueue
    {
        std::vector<qsizetype> Files;
        bool IsRing = false;
    };

    QString NameOf(const QString& path) const; // the same for both spellings of one name
    bool IsDone(qsizetype file) const { return (*fOutcomes)[size_t(file)].has_value(); }
    qsizetype WaitsFor(qsizetype file) const;
    TQueue QueueOf(qsizetype file) const;
    void Go(qsizetype file);
    void GoRound(const std::vector<qsizetype>& files);
    TFile Find(qsizetype file) const;
    QString Move(qsizetype file, QString newPath); // answers why it stays

    const TFollowedFiles& fFiles;
    const std::vector<QString>& fNewPaths;
    std::vector<QString> fPaths; // where each was last put
    std::vector<std::optional<QString>>* fOutcomes = nullptr;
    std::vector<QString> fRefusals;
    bool fCaseMatters = false; // not on cards and Windows shares: none of the files differ only in that
    QHash<QString, qsizetype> fHolders, fHeirs; // of the names, now and later
};
