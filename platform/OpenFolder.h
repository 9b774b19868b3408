// A folder that is held open. What is done in it concerns this very folder, wherever its path leads meanwhile: who may
// put links there can't turn the work to other files.
#pragma once

#include <QByteArray>

#include <vector>

// A path that leads to what is open, whatever its name is now. Of a folder, "/" and a name may follow.
QByteArray PathOfHandle(int handle);
QByteArray PathOf(int handle); // its name now; empty: it has none. No drive is asked

// What has this name in an open folder or, with AT_FDCWD, this path; a link isn't followed. The handle, for the caller,
// serves questions only; -1: see errno. Network drives are asked anew: this computer remembers for a while who had it.
// Where a program serves the files, only opening one to read it does that (IEIdOfFile).
int OpenToAsk(int folder, const QByteArray& name);

class TOpenFolder
{
public:
    struct TItem
    {
        QByteArray Name;
        bool IsFolder, IsLink;
    };

    TOpenFolder() = default;
    explicit TOpenFolder(const QByteArray& path); // also through links. Not open: see errno
    TOpenFolder(const TOpenFolder& parent, const QByteArray& name); // never through a link
    ~TOpenFolder();
    TOpenFolder(TOpenFolder&& other) noexcept;
    TOpenFolder& operator=(TOpenFolder&& other) noexcept;

    bool IsOpen() const { return fHandle >= 0; }
    int Handle() const { return fHandle; } // for openat and its kin
    int OpenToRead() const; // a handle for the caller; -1: see errno
    [[nodiscard]] bool Read(std::vector<TItem>& items) const; // to the end; false: see errno
    // Its names outlast a power cut then, or a stick that is pulled out. False: see errno
    [[nodiscard]] bool Sync() const;

private:
    int fHandle = -1;
};
