#include "platform/TextFile.h"

#include "platform/OpenFolder.h"
#include "platform/SafeFile.h"

#include <QFile>
#include <QStringDecoder>
#include <QStringEncoder>

#include <fcntl.h>
#include <unistd.h>

namespace {

struct TMark
{
    TIETextEncoding Encoding;
    QByteArrayView Bytes;
    QStringConverter::Encoding Converter;
};

constexpr char Utf8Mark[] = { '\xEF', '\xBB', '\xBF' };
constexpr char Utf16LEMark[] = { '\xFF', '\xFE' };
constexpr char Utf16BEMark[] = { '\xFE', '\xFF' };
const TMark Marks[] = {
    { teUTF8, Utf8Mark, QStringConverter::Utf8 },
    { teUTF16LE, Utf16LEMark, QStringConverter::Utf16LE },
    { teUTF16BE, Utf16BEMark, QStringConverter::Utf16BE },
};

// Windows-1252 from 0x80 to 0x9F; all else is as in Latin-1. Its five gaps keep their control characters.
constexpr char16_t Windows1252[32] = { 0x20AC, 0x81, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030,
    0x0160, 0x2039, 0x0152, 0x8D, 0x017D, 0x8F, 0x90, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014, 0x02DC,
    0x2122, 0x0161, 0x203A, 0x0153, 0x9D, 0x017E, 0x0178 };

} // namespace

QString IEDecode8Bit(QByteArrayView bytes)
{
    QStringDecoder decoder(QStringConverter::Utf8, QStringConverter::Flag::Stateless);
    QString text = decoder(bytes);
    if (!decoder.hasError())
        return text;
    text = QString::fromLatin1(bytes);
    for (QChar& c : text) {
        if (c.unicode() >= 0x80 && c.unicode() < 0xA0)
            c = Windows1252[c.unicode() - 0x80];
    }
    return text;
}

QString IEDecodeText(QByteArrayView content, TIETextEncoding* encoding)
{
    if (encoding)
        *encoding = te8Bit;
    for (const TMark& mark : Marks) {
        if (!content.startsWith(mark.Bytes))
            continue;
        if (encoding)
            *encoding = mark.Encoding;
        return QStringDecoder(mark.Converter, QStringConverter::Flag::Stateless)(content.sliced(mark.Bytes.size()));
    }
    return IEDecode8Bit(content);
}

QByteArray IEEncodeText(QStringView text, TIETextEncoding encoding)
{
    for (const TMark& mark : Marks) {
        if (mark.Encoding == encoding)
            return mark.Bytes.toByteArray() + QByteArray(QStringEncoder(mark.Converter)(text));
    }
    return text.toUtf8();
}

QStringList IESplitLines(QStringView text)
{
    QStringList lines;
    qsizetype begin = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] != u'\n' && text[i] != u'\r')
            continue;
        lines += text.sliced(begin, i - begin).toString();
        if (text[i] == u'\r' && i + 1 < text.size() && text[i + 1] == u'\n')
            ++i;
        begin = i + 1;
    }
    if (begin < text.size())
        lines += text.sliced(begin).toString();
    return lines;
}

QString IEJoinLines(const QStringList& lines)
{
    QString text;
    for (const QString& line : lines)
        text += line + QStringLiteral("\r\n");
    return text;
}

bool IEReadTextFile(const QString& path, QString& text, TIETextEncoding* encoding)
{
    close(OpenToAsk(AT_FDCWD, QFile::encodeName(path))); // else network drives tell what was there before
    QFile file(path);
    const bool opened = file.open(QIODevice::ReadOnly);
    text = IEDecodeText(opened ? file.readAll() : QByteArray(), encoding);
    return opened && file.error() == QFileDevice::NoError;
}

bool IEReadTextFile(const QString& path, QStringList& lines, TIETextEncoding* encoding)
{
    QString text;
    const bool read = IEReadTextFile(path, text, encoding);
    lines = IESplitLines(text);
    return read;
}

bool IEWriteTextFile(const QString& path, QStringView text, TIETextEncoding encoding, QString* error)
{
    return IEReplaceFile(path, IEEncodeText(text, encoding), error);
}

bool IEWriteTextFile(const QString& path, const QStringList& lines, TIETextEncoding encoding, QString* error)
{
    return IEWriteTextFile(path, QStringView(IEJoinLines(lines)), encoding, error);
}

QStringList IETakeUnlistablePaths(QStringList& paths, QStringView separators)
{
    QStringList taken;
    const auto unlistable = [&](const QString& path) {
        return std::any_of(
            path.begin(), path.end(), [&](QChar c) { return c == u'\n' || c == u'\r' || separators.contains(c); });
    };
    const auto rest = std::stable_partition(paths.begin(), paths.end(), std::not_fn(unlistable));
    taken.append(QStringList(rest, paths.end()));
    paths.erase(rest, paths.end());
    return taken;
}
