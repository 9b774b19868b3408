// A copy of an open file that no other program can write into. Where the file system can, the two share their data, and
// it takes no time; else a large one is made beside the caller's work, while other programs wait before they write.
#pragma once

#include <QDateTime>
#include <QFile>

#include <atomic>
#include <future>

class TIEPrivateCopy
{
public:
    explicit TIEPrivateCopy(const QFile& original);
    ~TIEPrivateCopy() { fClosing = true; }

    // None: not yet, unless you wait for it, or there was no room. It stays open as long as this.
    std::shared_ptr<QFile> File(bool waits = false) const;

private:
    std::shared_ptr<QFile> Make(const QString& folder) const;

    QFile fOriginal;
    std::atomic<bool> fClosing = false;
    std::shared_future<std::shared_ptr<QFile>> fFile; // last, so that it ends first
};

struct TIEFileState
{
    qint64 Size = 0;
    QDateTime Time;

    bool operator==(const TIEFileState&) const = default;
};
TIEFileState IEStateOfOpenFile(const QFile& file); // at this moment

QString IEPathOfOpenFile(const QFile& file); // reaches it, whatever has become of its name
