// What a file says of itself, read without its pixels. Works on any thread; each record belongs to one at a time.
#pragma once

#include <QString>

#include <functional>
#include <memory>

class QIODevice;
class TIOParams;
class TZidarUdIO;

class TImageRecord
{
public:
    // The format is found by the content. Never raises: a file that can't be read gives the values of a new record.
    explicit TImageRecord(const QString& path);
    explicit TImageRecord(QIODevice& file); // open at its start
    ~TImageRecord();

    const QString& Path() const { return fPath; }
    bool IsRead() const { return fIsRead; }
    const QString& Error() const { return fError; } // why it isn't read
    TIOParams& Params() const;
    TZidarUdIO& IO() const { return *fIO; }

private:
    void Read(const std::function<bool()>& read);

    QString fPath;
    QString fError;
    std::unique_ptr<TZidarUdIO> fIO;
    bool fIsRead = false;
};
