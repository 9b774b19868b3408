#include "imaging/io/params/IptcFields.h"

#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/params/IOParams.h"

namespace {

bool IsKeywords(int record, int dataSet)
{
    return record == 2 && dataSet == 25;
}

QString TextOf(const TIEIPTCInfoList& iptc, int index)
{
    QString text = iptc.StringItem(index);
    while (text.endsWith(QChar(0)))
        text.chop(1);
    return text.replace('\r', ' ');
}

} // namespace

QStringList ReadIPTCFields(const TIEIPTCInfoList& iptc, int record, int dataSet)
{
    QStringList texts;
    for (int i = 0; i < iptc.Count(); i++)
        if (iptc.RecordNumber(i) == record && iptc.DataSet(i) == dataSet)
            texts += TextOf(iptc, i);
    return texts;
}

QString ReadIPTCField(const TIEIPTCInfoList& iptc, int record, int dataSet)
{
    if (IsKeywords(record, dataSet))
        return ReadIPTCFields(iptc, record, dataSet).join(", ");
    const int index = iptc.IndexOf(record, dataSet);
    return index < 0 ? QString() : TextOf(iptc, index);
}

void WriteIPTCField(TIEIPTCInfoList& iptc, int record, int dataSet, const QString& value)
{
    if (value == ReadIPTCField(iptc, record, dataSet)) // a keyword may hold a comma of its own
        return;
    if (IsKeywords(record, dataSet))
        return WriteIPTCFields(iptc, record, dataSet, value.split(','));
    const int index = iptc.IndexOf(record, dataSet);
    if (index < 0) {
        if (!value.isEmpty())
            iptc.AddStringItem(record, dataSet, value);
    } else if (value.isEmpty()) {
        iptc.DeleteItem(index);
    } else if (value != TextOf(iptc, index)) {
        iptc.SetStringItem(index, value);
    }
}

void WriteIPTCFields(TIEIPTCInfoList& iptc, int record, int dataSet, const QStringList& values)
{
    // The texts that stay keep their bytes and their places.
    QStringList texts;
    for (const QString& value : values)
        if (const QString text = value.trimmed(); !text.isEmpty())
            texts += text;
    int left = 0, place = -1;
    iptc.DeleteItems([&](int i) {
        const bool isMeant = iptc.RecordNumber(i) == record && iptc.DataSet(i) == dataSet;
        const bool stays = !isMeant || (!texts.isEmpty() && texts.first() == TextOf(iptc, i).trimmed());
        if (isMeant && stays)
            texts.removeFirst();
        left += stays;
        if (isMeant)
            place = left;
        return !stays;
    });
    for (const QString& text : texts)
        iptc.InsertStringItem(place < 0 ? iptc.Count() : place++, record, dataSet, text);
}

void ClearIPTCField(TIEIPTCInfoList& iptc, int record, int dataSet)
{
    iptc.DeleteItems([&](int i) { return iptc.RecordNumber(i) == record && iptc.DataSet(i) == dataSet; });
}

QStringList FormsInIPTC(const QString& text, int dataSet)
{
    constexpr qsizetype LargestLetter = 4;
    const qsizetype mostBytes = dataSet == IPTCKeywords ? 64 : 32;
    QStringList forms(text);
    if (text.size() * LargestLetter <= mostBytes)
        return forms;
    const QByteArray bytes = text.toUtf8();
    for (qsizetype size = mostBytes; size > mostBytes - LargestLetter && bytes.size() > size; --size)
        forms += QString::fromUtf8(bytes.first(size));
    return forms;
}

QString IPTC_Photoshop(const TIOParams& params, int fieldID)
{
    return ReadIPTCField(*params.IPTC_Info, 2, fieldID);
}

void SetIPTC_Photoshop(TIOParams& params, int fieldID, const QString& value)
{
    WriteIPTCField(*params.IPTC_Info, 2, fieldID, value);
}
