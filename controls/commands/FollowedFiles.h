// The files that a command works on, from the moment they were chosen. They are held open until their turn is over, so
// that the system itself knows where they are, whoever renames them. On any thread.
#pragma once

#include "platform/FileId.h"

#include <QList>
#include <QStringList>

#include <chrono>
#include <functional>
#include <memory>

class TFollowedFiles
{
public:
    using TClock = std::chrono::system_clock;

    explicit TFollowedFiles(const QList<TFile>& files, TClock::time_point chosen = TClock::now());
    explicit TFollowedFiles(const QStringList& paths); // the files that have these names now

    const QStringList& Given() const;
    // Empty when it is gone, or has been replaced by another one: that is left alone, and named as WhyMissing says.
    TFile File(qsizetype index) const;
    QString Path(qsizetype index) const { return File(index).Path; }
    // For a copy, which harms nobody: also a file that has been saved under its name since it was chosen.
    TFile FileOrNewVersion(qsizetype index) const;
    bool IsInTrash(qsizetype index) const; // so somebody knows that it is gone, and wants it so
    // The turn of one of them: `work` runs unless it is missing, and answers an empty text or why it failed.
    QString Work(qsizetype index, const std::function<QString(const TFile& file)>& work) const;
    // The same for metadata, also of a new version with the same picture: again where others have changed it meanwhile.
    QString Write(qsizetype index, const std::function<QString(const TFile& file)>& write) const;
    // Ends its turn. The disk can't free the space of a file that is held, also when it has been deleted or saved anew.
    void LetGo(qsizetype index) const;
    // Without those. The window's thread gets the given ones where a volume doesn't answer.
    QStringList Paths() const;

private:
    struct TState;

    std::shared_ptr<TState> fState; // outlives this while a volume doesn't answer
};

[[nodiscard]] QString WhyMissing(const QString& given); // a sentence without the name
