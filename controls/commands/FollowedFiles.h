// The files that a command works on, as they were chosen. Each is looked at when its turn comes: the suite's own moves
// are followed, what others rename in watched folders, and the pictures that were seen on network drives
// (SeenPictures.h). One that is gone otherwise, or has been replaced, is left alone and named as WhyMissing says. On
// any thread.
#pragma once

#include "platform/FileId.h"

#include <QList>
#include <QSet>
#include <QStringList>

#include <chrono>
#include <functional>

class TFollowedFiles
{
public:
    // Those of which only the path is known are the ones that have these names now.
    explicit TFollowedFiles(const QList<TFile>& files);
    explicit TFollowedFiles(const QStringList& paths);

    const QList<TFile>& Chosen() const { return fFiles; } // without an identity where nothing had the name
    const QStringList& Given() const { return fGiven; } // their names then
    qint64 Moves() const { return fMoves; } // that were done before
    TFollowedFiles Only(const QSet<QString>& given) const; // these of them
    QStringList Names() const; // that they have now as far as is known: the disk isn't asked
    TFile File(qsizetype index) const; // without a path when it is missing
    QString Path(qsizetype index) const { return File(index).Path; }
    TFile LastKnown(qsizetype index) const; // also when it is missing: as it was, by its newest name
    // For whoever only reads it, as a copy does: also a file that has been saved under its name since it was chosen,
    // where the volume knows that.
    TFile FileOrNewVersion(qsizetype index) const;
    // The turn of one of them, whose metadata `write` changes unless it is missing; it answers an empty text or why it
    // failed. Also where others have saved the file anew since it was chosen, and again where they do so at that
    // moment.
    QString Write(qsizetype index, const std::function<QString(const TFile& file)>& write) const;
    QList<TFile> Files() const; // all in one step, with gaps where they are missing
    // Without those. The window's thread gets the given ones where a volume doesn't answer.
    QStringList Paths() const;

private:
    QString Name(qsizetype index) const; // as in Names()

    QStringList fGiven;
    QList<TFile> fFiles;
    std::chrono::system_clock::time_point fTime = std::chrono::system_clock::now();
    qint64 fMoves;
};

[[nodiscard]] QString WhyMissing(const QString& given); // a sentence without the name
