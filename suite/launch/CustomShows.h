// The shows that Carrowby shows in place of a folder. What people have put together outlasts whatever is shown instead:
// it is kept beside, and Carrowby has it again when no other list is to be shown. All throw std::runtime_error with the
// reason.
#pragma once

#include "controls/commands/KeptNames.h"
#include "controls/commands/MovedFiles.h"
#include "suite/application/SingleInstance.h"

// In the settings folder.
inline const QString CustomShowList = QStringLiteral("CustomShow.txt"); // shown at the next start
inline const QString FoundCustomShowList = QStringLiteral("CustomShowFound.txt"); // what HandOverFoundImages left last
inline const QString KeptCustomShowList =
    QStringLiteral("CustomShowKept.txt"); // the newest first, an empty line between

// While anybody holds it, no other program changes these lists, nor does the next one build on what this one replaces.
[[nodiscard]] std::shared_ptr<const TSingleInstance> LockShows();

void HandOverCustomShow(const QStringList& entries);
void HandOverFoundImages(const QStringList& paths); // nobody's work: the next list replaces them

void PutCustomShowAside(); // so that Carrowby shows something else
void KeepCustomShow(); // the same, but it also stays where it is
void ForgetCustomShow(const QStringList& entries); // a kept one, or all of them together

bool HoldsEntries(const QString& list, const QStringList& entries); // and no others

// A Carrowby that starts while others move the pictures hears also of moves that its lists have followed already. After
// this, an entry whose file is there stays for a moment, unless another one has got that name.
void ExpectFollowedMoves();
QStringList FollowedShow(const QStringList& entries, const TFileMoves& moves); // else as FollowedEntries has it

// Has all of these follow their pictures, whatever is shown. Each move counts once, or names that were exchanged would
// be so again: while a Carrowby runs, it follows whoever renames, else each program what it renames itself.
class TShowKeeper
{
public:
    static void FollowOwn(const TFileMoves& moves); // of a program that keeps none itself

    TShowKeeper();
    void Follow(const TFileMoves& moves); // unless another one does
    void Watch(); // what other programs rename

private:
    TSingleInstance fPlace { "CustomShows" };
    bool fIsFirst;
    TKeptNames fNames;
};
