// Text files: their encoding, their lines, and the rule for 8-bit texts.
#pragma once

#include <QByteArrayView>
#include <QString>
#include <QStringList>

enum TIETextEncoding : uint8_t {
    te8Bit, // no mark: written as UTF-8, read as UTF-8 where valid, else as Windows-1252
    teUTF8, // with mark
    teUTF16LE, // with mark
    teUTF16BE // with mark
};

QString IEDecode8Bit(QByteArrayView bytes);
QString IEDecodeText(QByteArrayView content, TIETextEncoding* encoding = nullptr); // by the mark
QByteArray IEEncodeText(QStringView text, TIETextEncoding encoding);

// Lines end with CR LF, LF or CR. An end after the last line starts no further one.
QStringList IESplitLines(QStringView text);
QString IEJoinLines(const QStringList& lines); // each ends with CR LF, the last one too

// False if the file can't be read; the results are then empty.
bool IEReadTextFile(const QString& path, QString& text, TIETextEncoding* encoding = nullptr);
bool IEReadTextFile(const QString& path, QStringList& lines, TIETextEncoding* encoding = nullptr);

// Replace the file safely.
bool IEWriteTextFile(const QString& path, QStringView text, TIETextEncoding encoding, QString* error = nullptr);
bool IEWriteTextFile(const QString& path, const QStringList& lines, TIETextEncoding encoding, QString* error = nullptr);

// Paths whose names hold a separator of the list they are meant for (a line break always is one). They are taken out of
// paths; the caller tells the user.
QStringList IETakeUnlistablePaths(QStringList& paths, QStringView separators = {});
