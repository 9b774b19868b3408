// Which file it is, whatever it is called and holds; and whether it has been written to.
#pragma once

#include <QString>

struct stat;
struct statx;

// Whether two looks at a file, in nanoseconds since 1970, may have found the same time. 0 is none: some network drives
// tell it only while nobody has the file open.
[[nodiscard]] constexpr bool IEMayBeSameTime(qint64 a, qint64 b)
{
    return a == b || a == 0 || b == 0;
}

struct TFileId
{
    quint64 Volume = 0; // 0: there is no such file
    quint64 Number = 0; // on the volume
    // Nanoseconds since 1970. Where the file system doesn't know, no time but 0, or a negative number that tells the
    // file from the next one with its Number.
    qint64 Created = 0;
    bool IsFolder = false, IsLink = false;
    // False on memory cards and on volumes that a program provides, as network drives: the system makes up numbers
    // there, and other ones after a while. So Number is the file's size and time, 32 bits of each; folders are known by
    // their names.
    bool NumberLasts = true;

    bool Exists() const { return Volume != 0; }
};

// The one answer to "is it still that file?", on any volume.
[[nodiscard]] bool IEIsSameFile(const TFileId& a, const TFileId& b);

// The same for every name and version of a file.
[[nodiscard]] size_t IEHashOfFile(const TFileId& file);

// What this program saves anew stays the same file to it, though the system knows it as another one.
void IENoteSavedAnew(const TFileId& before, const TFileId& now);

// On any thread. A link is a file of its own.
[[nodiscard]] TFileId IEIdOfFile(const QString& path);
// In an open folder, or AT_FDCWD. For whoever is about to replace, move or remove what has the name: network drives are
// asked anew, whatever was known of them.
[[nodiscard]] TFileId IEIdOfFile(int folder, const QByteArray& name);
[[nodiscard]] TFileId IEIdOfFile(int descriptor); // of what is open

// Also by KDE's places, which answer from memory until something is read.
[[nodiscard]] bool IEIsGone(int openedFile);

// For whoever asks the system about a file anyway, which has this name in an open folder: with these facts among
// others.
extern const unsigned IEFactsOfId;
[[nodiscard]] TFileId IEIdFromFacts(const struct statx& facts, int folder, const char* name);

// What a selection hands out and a command works on: the file that had this name when it was chosen.
struct TFile
{
    QString Path;
    TFileId Id; // none: whatever has the name
    qint64 Time = 0; // when it was last written to, as it was shown, in milliseconds since 1970; 0: not known

    [[nodiscard]] bool IsThere() const; // false also when another one has its name now
};

[[nodiscard]] TFile IEFileAt(const QString& path);

// What somebody has read: it is the same as long as the file is, behind links, and nobody has written to it. Another
// one that has got its name may be as large and as old.
struct TFileStamp
{
    quint64 Device = 0, File = 0;
    qint64 Size = -1; // -1: there is no such file
    qint64 Time = 0; // nanoseconds since 1970, when it was last written to

    bool IsOfSameFile(const TFileStamp& other) const { return Device == other.Device && File == other.File; }
    bool operator==(const TFileStamp& other) const
    {
        return IsOfSameFile(other) && Size == other.Size && IEMayBeSameTime(Time, other.Time);
    }
};

[[nodiscard]] TFileStamp IEStampFrom(const struct stat& facts);
// Of what is open, whoever has its name by now, and at once which file that is.
[[nodiscard]] TFileStamp IEStampOfFile(int descriptor, TFileId* id = nullptr);
[[nodiscard]] TFileStamp IEStampOfFile(const QString& path);
[[nodiscard]] TFileStamp IEStampOfFile(const QByteArray& path);
