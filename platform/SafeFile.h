// Replaces a file of the user: the new content grows in a temporary file beside the target and takes its place only
// when it is complete. Until then, and after any failure, the old file is as it was. Where there was none at Open, none
// is replaced, and none that another program has changed since.
#pragma once

#include "platform/FileId.h"

#include <QByteArrayView>
#include <QString>

#include <memory>
#include <optional>

class QFile;
class QIODevice;

class TSafeFile
{
public:
    // Known: Open waits for who is still writing there (FileWriters.h). NoPicture: it doesn't. New: Open and Commit
    // fail where the name is taken. AnyVersion: for content that owes nothing to the old one.
    enum TTarget : uint8_t { Known, NoPicture, New, AnyVersion };

    explicit TSafeFile(const QString& path, TTarget target = Known);
    explicit TSafeFile(
        const TFile& file); // Open fails where something else has its name, as a link that leads elsewhere
    // Open fails where it has another version by now.
    TSafeFile(const QString& path, const std::optional<TFileStamp>& version, TTarget target = Known);
    ~TSafeFile(); // without a successful Commit the new content is gone without trace

    TSafeFile(const TSafeFile&) = delete;
    TSafeFile& operator=(const TSafeFile&) = delete;

    [[nodiscard]] bool Open();
    QIODevice& Device(); // empty at first; readable, writable and seekable. Only between Open and Commit
    // For new content that is made from the old: opens the very file that is replaced, whatever its path leads to
    // meanwhile. Commit closes it.
    [[nodiscard]] bool ReadOld(QFile& file);
    [[nodiscard]] bool Commit(); // closes the device; false if any write since Open failed
    // What Commit has written: on a slow disk others may have changed it before that returns.
    const TFileStamp& Written() const { return fWritten; }
    QString Error() const; // a sentence for the user, with the path; there as soon as a write has failed

private:
    class TWork;

    QString Sentence(int systemError, bool isName = false) const;
    bool Fail(int systemError, bool isName = false); // which it couldn't get

    QString fPath;
    TFileId fId; // none: whatever has the name
    QString fError;
    TTarget fTarget = Known;
    std::optional<TFileStamp> fVersion; // none: any
    TFileStamp fWritten;
    std::unique_ptr<TWork> fWork;
};

// Whether the disk was full for a file that this thread has tried to write since it asked last.
[[nodiscard]] bool IEDiskWasFull();

// The whole content in one call, which owes nothing to the old one: what others have written there meanwhile goes.
[[nodiscard]] bool IEReplaceFile(const QString& path, QByteArrayView content, QString* error = nullptr);
