// Replaces a file of the user: the new content grows in a temporary file beside the target and takes its place only
// when it is complete. Until then, and after any failure, the old file is as it was.
#pragma once

#include <QByteArrayView>
#include <QString>

#include <memory>

class QIODevice;

class TSafeFile
{
public:
    explicit TSafeFile(const QString& path);
    ~TSafeFile(); // without a successful Commit the new content is gone without trace

    TSafeFile(const TSafeFile&) = delete;
    TSafeFile& operator=(const TSafeFile&) = delete;

    [[nodiscard]] bool Open();
    QIODevice& Device(); // empty at first; readable, writable and seekable. Only between Open and Commit
    [[nodiscard]] bool Commit(); // closes the device; false if any write since Open failed
    QString Error() const; // a sentence for the user, with the path; there as soon as a write has failed

private:
    class TTarget;

    QString Sentence(int systemError) const;
    bool Fail(int systemError);

    QString fPath;
    QString fError;
    std::unique_ptr<TTarget> fTarget;
};

// The whole content in one call.
[[nodiscard]] bool IEReplaceFile(const QString& path, QByteArrayView content, QString* error = nullptr);
