// A file that grows in the folder of its target and is given the target's name when it is complete. Where the file
// system can, it has no name until then: it needs no clearing up, whatever happens to the process, and a watched folder
// sees only the finished file.
#pragma once

#include <QByteArray>

#include <sys/types.h>

class TTemporaryFile
{
public:
    TTemporaryFile() = default;
    ~TTemporaryFile(); // unless it was released, its name is gone
    TTemporaryFile(const TTemporaryFile&) = delete;
    TTemporaryFile& operator=(const TTemporaryFile&) = delete;

    int Create(const QByteArray& folder, mode_t mode); // with a "/" at its end. A handle for the caller; -1: see errno
    [[nodiscard]] bool GiveName(int handle); // a temporary one, if it has none; false: see errno
    const QByteArray& Name() const { return fName; }
    void Release() { fName.clear(); } // after it was renamed

    static void RemoveLeftovers(const QByteArray& folder); // that killed programs left where files need a name

private:
    QByteArray NewName() const;

    QByteArray fFolder;
    QByteArray fName;
};
