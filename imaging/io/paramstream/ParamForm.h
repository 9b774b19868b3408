// The stream form of the parameter record. One description of its fields serves both directions: each call below
// writes what it is given, or reads into it.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/io/streams/StoredForm.h"

#include <QStringList>

#include <optional>

class TIOParams;

class TParamForm
{
public:
    static constexpr int CurrentVersion = 13200;

    TParamForm(QIODevice& stream, bool isReading)
        : Stream(stream)
        , IsReading(isReading)
    { }
    QIODevice& Stream;
    const bool IsReading;
    int Version = CurrentVersion;

    // By their type. A QString is UTF-16, a QByteArray a text of 8 bits or a block.
    template <typename... Values> void operator()(Values&... values) { (Field(values), ...); }
    template <typename... Values> void Since(int version, Values&... values)
    {
        if (Version >= version)
            (*this)(values...);
    }
    template <typename Enum> void Ordinal(Enum& value, Enum last, int since = 0)
    {
        if (Version >= since && IsReading)
            value = Enum(TIEFormReader(Stream).Ordinal(last));
        else if (Version >= since)
            TIEFormWriter(Stream).Number(uint8_t(value));
    }
    // For what has no place of its type in the record.
    template <typename Stored> Stored Read()
    {
        Stored value = {};
        Field(value);
        return value;
    }
    void Count(int& count, int leastSizeOfEach);
    void Check(bool isDone) const; // of a nested form

private:
    template <TIENumber T> void Field(T& value)
    {
        if (IsReading)
            value = TIEFormReader(Stream).Number<T>();
        else
            TIEFormWriter(Stream).Number(value);
    }
    void Field(bool& value);
    void Field(TRGB& color) { (*this)(color.b, color.g, color.r); }
    void Field(QByteArray& bytes);
    void Field(QString& text);
    void Field(QStringList& lines);
};

// All that follows the dictionary and the EXIF data.
void IETransferParamFields(TParamForm& form, TIOParams& params);
