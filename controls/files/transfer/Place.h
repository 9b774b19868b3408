// A name in an open folder, as that of a file that is copied, moved or removed, or the one that it gets.
#pragma once

#include "platform/MovingFiles.h"

#include <utility>

#include <sys/stat.h>

class TOpenFolder;

struct TPlace
{
    const TOpenFolder& Folder;
    QByteArray Path; // that errors tell; the name is its end
    TFileId Id = {}; // of the file that is meant; none: whatever has the name
    QByteArray NameElsewhere = {}; // that it has instead of the path's, once it was thrown out or moved

    const char* Name() const
    {
        return NameElsewhere.isEmpty() ? Path.constData() + Path.lastIndexOf('/') + 1 : NameElsewhere.constData();
    }
    QString NameNow(const QString& known) const; // the known path, unless its folder was renamed or moved since
    bool Read(struct stat& facts) const; // false: see errno
    bool IsGone() const; // nothing has the name any more
    // Whether it is still the file that is meant; asked right before something is done by its name, or of what is open.
    bool IsMeant(int handle = -1) const;
    TIsMeant ByAnyName() const; // the same of whatever has some name in the folder by then

    void TakeFreeName();
    // These answer 0 or the system's error. The first has `put` fill the place of the file that the user agreed to
    // replace, if that is still as it was then, or a free one.
    int Fill(const struct stat* replaced, const std::function<int(bool replace)>& put);
    int RemoveFile(const struct stat* copied = nullptr) const; // ESTALE where it holds something else by now
    int MakeLink(const QByteArray& text, bool replace) const; // what is replaced stays until the link is made
};

QByteArray ReadLink(int folder, const char* name); // what it says; empty: it is no link

using TFileNumber = std::pair<quint64, quint64>; // of a volume, and of a file on it

TFileNumber NumberOf(const struct stat& file);
// Without their numbers, which don't last on memory cards.
bool HasSameContent(const struct stat& before, const struct stat& now);
bool IsUnchanged(const struct stat& before, const struct stat& now);
