#include "imaging/documents/layers/RecordStream.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Rounding.h"

#include <QtEndian>

#include <cmath>

TIENStream::TIENStream(QIODevice& device, TDirection direction, const TProgressRec& progress)
    : End(direction == Reading ? device.size() : 0)
    , fDevice(device)
    , fDirection(direction)
    , fProgress(progress)
{ }

void TIENStream::Raise(const QString& text, TIEFailureKind kind) const
{
    if (!fProgress.Aborted())
        fProgress.Abort(text, kind);
    throw EIEException(text.toStdString());
}

void TIENStream::RaiseUnless(bool succeeded) const
{
    if (succeeded)
        return;
    if (!Reads() && !fProgress.Aborted())
        IEAbortWriting(fDevice, fProgress);
    if (fProgress.Failure && fProgress.Failure->Kind != iefkNone)
        Raise(fProgress.Failure->Reason);
    if (Reads())
        RaiseCorrupt();
    Raise(QStringLiteral("The layers could not be written completely."));
}

void TIENStream::Seek(qint64 position)
{
    RaiseUnless(position >= 0 && (!Reads() || position <= End) && fDevice.seek(position));
}

void TIENStream::Bytes(void* data, qint64 size)
{
    auto* const bytes = static_cast<char*>(data);
    RaiseUnless(size == 0
        || (Reads() ? size <= Left() && fDevice.read(bytes, size) == size : fDevice.write(bytes, size) == size));
}

void TIENStream::Padding(int size)
{
    QByteArray zeros(size, 0);
    Bytes(zeros.data(), size);
}

void TIENStream::Bool(bool& value)
{
    uint8_t byte = value;
    Byte(byte);
    value = byte != 0;
}

void TIENStream::Int(int& value, int least, int most)
{
    Int(value);
    value = std::clamp(value, least, most);
}

void TIENStream::Rounded(double& value)
{
    int whole = IERound(value);
    Int(whole, -1'000'000'000, 1'000'000'000);
    if (Reads())
        value = whole;
}

void TIENStream::Truncated(double& value)
{
    double whole = std::trunc(value);
    Rounded(Reads() ? value : whole);
}

void TIENStream::Real(double& value, double least, double most)
{
    Number(value);
    value = std::clamp(std::isnan(value) ? 0 : value, least, most);
}

int TIENStream::Count(size_t count, int itemSize)
{
    if (count > INT32_MAX)
        Raise(QStringLiteral("Integer out of range"), iefkOther);
    int stored = int(count);
    Int(stored);
    RaiseUnless(!Reads() || (stored >= 0 && qint64(stored) * itemSize <= Left()));
    return stored;
}

void TIENStream::Text(QString& text)
{
    text.resize(Count(size_t(text.size()), 2));
    qToLittleEndian<char16_t>(text.constData(), text.size(), text.data());
    Bytes(text.data(), 2 * text.size());
    qFromLittleEndian<char16_t>(text.constData(), text.size(), text.data());
}

void TIENStream::Block(QByteArray& data)
{
    data.resize(Count(size_t(data.size()), 1));
    Bytes(data.data(), data.size());
}

void TIENStream::PatchSize(qint64 field, qint64 from)
{
    const qint64 end = Position();
    Seek(field);
    Count(size_t(end - from), 1);
    Seek(end);
}
