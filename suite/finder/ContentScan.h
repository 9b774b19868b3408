// Looks for a phrase in a file. A byte-order mark tells UTF-16 and UTF-8; a file without one may hold the phrase in
// UTF-8 or in Windows-1252.
#pragma once

#include <QFlags>
#include <QString>

#include <atomic>

enum TContentSearchOption : uint8_t { csoCaseSensitive = 1, csoWholeWord = 2 };
using TContentSearchOptions = QFlags<TContentSearchOption>;

struct TStringVariants
{
    QByteArray Ansi; // empty where Windows-1252 can't write the phrase
    QString Unicode;
    QByteArray Utf8;
};

TStringVariants BuildPhraseVariants(const QString& phrase);

// Throws std::system_error when the file can't be read. Only regular files are opened; the others contain nothing.
bool FileContainsPhrase(const QByteArray& nativePath, const TStringVariants& variants, TContentSearchOptions options,
    const std::atomic<bool>* stop = nullptr);
