// The fields of a layered file, little-endian. The same calls read them or write them, so that each structure is
// described once. Every read is held against the end of its record; failures raise EIEException.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "platform/ByteReader.h"

#include <QIODevice>

constexpr int IENCurrentVersion = 15000;
constexpr int IENOldestVersionWritten = 9010;
constexpr int IENFirstVersionWithKinds = 6400;

class TIENStream
{
public:
    enum TDirection : bool { Reading, Writing };

    TIENStream(QIODevice& device, TDirection direction, const TProgressRec& progress);

    int Version = IENCurrentVersion; // of the record, or of the file outside of one
    qint64 End; // of what may be read

    bool Reads() const { return fDirection == Reading; }
    QIODevice& Device() { return fDevice; }
    const TProgressRec& Progress() const { return fProgress; }
    qint64 Position() const { return fDevice.pos(); }
    qint64 Left() const { return End - Position(); }
    void Seek(qint64 position);

    void Bytes(void* data, qint64 size);
    void Padding(int size);
    void Byte(uint8_t& value) { Number(value); }
    void Bool(bool& value);
    void Int(int& value) { Number(value); }
    void Int(int& value, int least, int most); // what is read is held within these
    void Rounded(double& value); // stored as a whole number
    void Truncated(double& value);
    void Real(double& value, double least = -1e9, double most = 1e9);
    void Text(QString& text);
    void Block(QByteArray& data); // with its size before it
    int Count(size_t count, int itemSize); // of the items that follow

    // What lies beyond `last` leaves the value as it is.
    template <typename Enum> void Ordinal(Enum& value, Enum last)
    {
        uint8_t ordinal = value;
        Byte(ordinal);
        if (ordinal <= last)
            value = Enum(ordinal);
    }

    // For writing a size that is known later: the field stands at `field` and counts from `from` up to here.
    void PatchSize(qint64 field, qint64 from);

    [[noreturn]] void Raise(const QString& text, TIEFailureKind kind = iefkDamaged) const;
    [[noreturn]] void RaiseCorrupt() const { Raise(QStringLiteral("File stream is corrupt")); }
    void RaiseUnless(bool succeeded) const; // with the reason that the progress record has, if any

private:
    template <TIENumber T> void Number(T& value)
    {
        uint8_t bytes[sizeof(T)];
        IEStore(bytes, value, std::endian::little);
        Bytes(bytes, sizeof bytes);
        value = IELoad<T>(bytes, std::endian::little);
    }

    QIODevice& fDevice;
    TDirection fDirection;
    const TProgressRec& fProgress;
};
