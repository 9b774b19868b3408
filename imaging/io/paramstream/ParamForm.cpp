#include "imaging/io/paramstream/ParamForm.h"

#include "platform/TextFile.h"

void TParamForm::Count(int& count, int leastSizeOfEach)
{
    if (IsReading)
        count = TIEFormReader(Stream).Count(leastSizeOfEach);
    else
        Field(count);
}

void TParamForm::Check(bool isDone) const
{
    if (!isDone)
        IsReading ? TIEFormReader::Fail() : TIEFormWriter::Fail();
}

void TParamForm::Field(bool& value)
{
    uint8_t byte = value;
    Field(byte);
    value = byte != 0;
}

void TParamForm::Field(QByteArray& bytes)
{
    if (IsReading)
        bytes = TIEFormReader(Stream).Block();
    else
        TIEFormWriter(Stream).Block(bytes);
}

void TParamForm::Field(QString& text)
{
    static_assert(std::endian::native == std::endian::little);
    int count = int(text.size());
    Count(count, 2);
    if (IsReading)
        text = QString(reinterpret_cast<const QChar*>(TIEFormReader(Stream).Bytes(2LL * count).constData()), count);
    else
        TIEFormWriter(Stream).Bytes({ reinterpret_cast<const char*>(text.constData()), 2LL * count });
}

void TParamForm::Field(QStringList& lines)
{
    int count = int(lines.size());
    Count(count, 4);
    lines.resize(count);
    for (QString& line : lines) {
        QByteArray bytes = line.toUtf8();
        Field(bytes);
        if (IsReading)
            line = IEDecode8Bit(bytes);
    }
}
