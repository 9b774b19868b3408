// The files that a command works on, from the moment they were chosen. They are held open meanwhile, so that the system
// itself knows where they are, whoever renames them. On any thread.
#pragma once

#include "platform/FileId.h"

#include <QList>
#include <QStringList>

#include <chrono>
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
    // Without those. The window's thread gets the given ones where a volume doesn't answer.
    QStringList Paths() const;

private:
    struct TState;

    std::shared_ptr<TState> fState; // outlives this while a volume doesn't answer
};

[[nodiscard]] QString WhyMissing(const QString& given); // a sentence without the name
