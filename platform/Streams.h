// Streams that don't belong to a file of the user. All are open from the start.
#pragma once

#include "platform/TemporaryFolder.h"

#include <QBuffer>
#include <QByteArrayView>
#include <QTemporaryFile>

#include <cerrno>

void IENoteWriteError(int systemError); // for IEDiskWasFull

// Nothing succeeds after a failed write, and errorString() is the true reason: of a write that was done in part, Qt
// knows none.
template <typename TFile> class TIERememberingFile : public TFile
{
public:
    using TFile::TFile;

    int WriteError = 0; // the system's

    bool seek(qint64 position) override { return Flush() && TFile::seek(position); }
    bool Flush() { return Check(TFile::flush()); }

protected:
    qint64 readData(char* data, qint64 size) override { return Flush() ? TFile::readData(data, size) : -1; }
    qint64 writeData(const char* data, qint64 size) override
    {
        qint64 written = TFile::writeData(data, size);
        if (written >= 0 && written < size) // the system says why at the next one
            written += std::max<qint64>(TFile::writeData(data + written, size - written), 0);
        return Check(written == size) ? size : -1;
    }

private:
    bool Check(bool succeeded)
    {
        if (!succeeded && !WriteError)
            WriteError = errno ? errno : EIO;
        if (!WriteError)
            return true;
        IENoteWriteError(WriteError);
        const QString folder = this->fileName().section('/', 0, -2);
        this->setErrorString(qt_error_string(WriteError) + (folder.isEmpty() ? QString() : " (" + folder + ')'));
        return false;
    }
};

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
class TIETemporaryFileStream : public TIERememberingFile<QTemporaryFile>
{
public:
    explicit TIETemporaryFileStream(const QString& folder = TemporaryFolder())
        : TIERememberingFile(folder + QStringLiteral("/XXXXXX"))
    {
        (void)open();
    }
};
