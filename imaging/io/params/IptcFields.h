// The IPTC texts of an image by record and data set. A data set that stands there several times has several texts, as
// the keywords (2, 25) have; as one text they are joined by commas.
#pragma once

#include <QString>
#include <QStringList>

class TIEIPTCInfoList;
class TIOParams;

QString ReadIPTCField(const TIEIPTCInfoList& iptc, int record, int dataSet);
QStringList ReadIPTCFields(const TIEIPTCInfoList& iptc, int record, int dataSet);

void WriteIPTCField(TIEIPTCInfoList& iptc, int record, int dataSet, const QString& value); // empty: deletes it
void WriteIPTCFields(TIEIPTCInfoList& iptc, int record, int dataSet, const QStringList& values);
void ClearIPTCField(TIEIPTCInfoList& iptc, int record, int dataSet);

// As an item of a list may stand there: whole, or cut by a program that kept to the bytes which IPTC allows.
inline constexpr int IPTCKeywords = 25; // others are shorter
QStringList FormsInIPTC(const QString& text, int dataSet = IPTCKeywords);

// The data sets of record 2, which has the caption, the keywords and the credits.
QString IPTC_Photoshop(const TIOParams& params, int fieldID);
void SetIPTC_Photoshop(TIOParams& params, int fieldID, const QString& value);
