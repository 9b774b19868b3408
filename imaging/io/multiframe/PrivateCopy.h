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

    std::shared_ptr<QFile> File() const; // none: not yet, or there was no room; it stays open as long as this

private:
    std::shared_ptr<QFile> Make(const QString& folder) const;

    QFile fOriginal;
    std::atomic<bool> fClosing = false;
    std::shared_future<std::shared_ptr<QFile>> fFile; // last, so that it ends first
};

QString IEPathOfOpenFile(const QFile& file); // reaches it, whatever has become of its name
