// The IPTC texts of an image by record and data set. A data set that stands there several times has several texts, as
// the keywords (2, 25) have; as one text they are joined by commas.
#pragma once

#include <QString>
#include <QStringList>

class TIEIPTCInfoList;

QString ReadIPTCField(const TIEIPTCInfoList& iptc, int record, int dataSet);
QStringList ReadIPTCFields(const TIEIPTCInfoList& iptc, int record, int dataSet);

void WriteIPTCField(TIEIPTCInfoList& iptc, int record, int dataSet, const QString& value); // empty: deletes it
void WriteIPTCFields(TIEIPTCInfoList& iptc, int record, int dataSet, const QStringList& values);
void ClearIPTCField(TIEIPTCInfoList& iptc, int record, int dataSet);
