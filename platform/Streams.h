// Streams that don't belong to a file of the user. All are open from the start.
#pragma once

#include <QBuffer>
#include <QByteArrayView>
#include <QDir>
#include <QTemporaryFile>

// Grows in memory. data() is the content.
class TIEMemoryStream : public QBuffer
{
public:
    TIEMemoryStream() { open(QIODevice::ReadWrite); }
};

// Reads the caller's block without copying it: the block must outlive the stream.
class TIEBlockStream : public QBuffer
{
public:
    explicit TIEBlockStream(QByteArrayView block)
    {
        setData(QByteArray::fromRawData(block.data(), block.size()));
        open(QIODevice::ReadOnly);
    }
};

// A private file that is gone with the stream. isOpen() is false when the folder can't take it.
class TIETemporaryFileStream : public QTemporaryFile
{
public:
    explicit TIETemporaryFileStream(const QString& folder = {})
        : QTemporaryFile((folder.isEmpty() ? QDir::tempPath() : folder) + QStringLiteral("/XXXXXX"))
    {
        open();
    }
};
