// The shows that Carrowby shows in place of a folder. What people have put together outlasts whatever is shown instead:
// it is kept beside, and Carrowby has it again when no other list is to be shown. All throw std::runtime_error with the
// reason.
#pragma once

#include <QStringList>

// In the settings folder.
inline const QString CustomShowList = QStringLiteral("CustomShow.txt"); // shown at the next start
inline const QString FoundCustomShowList = QStringLiteral("CustomShowFound.txt"); // what HandOverFoundImages left last
inline const QString KeptCustomShowList =
    QStringLiteral("CustomShowKept.txt"); // the newest first, an empty line between

void HandOverCustomShow(const QStringList& entries);
void HandOverFoundImages(const QStringList& paths); // nobody's work: the next list replaces them

void PutCustomShowAside(); // so that Carrowby shows something else
void KeepCustomShow(); // the same, but it also stays where it is
void ForgetCustomShow(const QStringList& entries); // a kept one, or all of them together

bool HoldsEntries(const QString& list, const QStringList& entries); // and no others
