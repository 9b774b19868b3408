#include "suite/finder/ContentScan.h"

#include "suite/finder/CaseTables.h"

#include <QScopeGuard>
#include <QtEndian>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstring>
#include <string_view>
#include <system_error>

namespace {

constexpr size_t BlockSize = 61'440;
constexpr size_t Context = 4; // bytes: the longest character beside a match

enum TEncoding : uint8_t { Unmarked, Utf8, Utf16LE, Utf16BE };

[[noreturn]] void ThrowSystemError()
{
    throw std::system_error(errno, std::generic_category());
}

size_t ReadFully(int file, char* to, size_t size)
{
    size_t done = 0;
    while (done < size) {
        ssize_t count = read(file, to + done, size - done);
        if (count == 0)
            break;
        if (count > 0)
            done += size_t(count);
        else if (errno != EINTR)
            ThrowSystemError();
    }
    return done;
}

std::pair<TEncoding, size_t> EncodingAndMarkSize(std::string_view start)
{
    if (start.starts_with("\xFF\xFE"))
        return { Utf16LE, 2 };
    if (start.starts_with("\xFE\xFF"))
        return { Utf16BE, 2 };
    if (start.starts_with("\xEF\xBB\xBF"))
        return { Utf8, 3 };
    return { Unmarked, 0 };
}

bool IsContinuation(char byte)
{
    return (byte & 0xC0) == 0x80;
}

// The comparing, for one encoding and one set of options. All texts are bytes, UTF-16 too.
class TPhraseMatcher
{
public:
    TPhraseMatcher(TEncoding encoding, const TStringVariants& variants, TContentSearchOptions options)
        : fEncoding(encoding)
        , fOptions(options)
    {
        if (IsWide()) {
            std::string units;
            for (QChar unit : variants.Unicode)
                Put(unit.unicode(), &*units.insert(units.end(), 2, '\0'));
            fPhrases.emplace_back(Folded(units));
            return;
        }
        fPhrases.emplace_back(Folded(variants.Utf8.toStdString()));
        if (encoding == Unmarked && !variants.Ansi.isEmpty() && variants.Ansi != variants.Utf8)
            fPhrases.emplace_back(Folded(variants.Ansi.toStdString()));
    }

    // A match too near an inner edge of the window to see its neighbours is judged in the window that overlaps there.
    bool FindIn(std::string_view window, bool atStart, bool atEnd)
    {
        std::string_view text = Folded(window);
        for (const std::string& phrase : fPhrases)
            for (size_t at = 0; (at = Find(text, phrase, at)) != text.npos; at++) {
                size_t end = at + phrase.size();
                if (IsWide() && at % 2)
                    continue;
                if (!fOptions.testFlag(csoWholeWord))
                    return true;
                bool seen = (atStart || at >= Context) && (atEnd || end + Context <= text.size());
                if (seen && EndsInDelimiter(window.substr(0, at)) && StartsWithDelimiter(window.substr(end)))
                    return true;
            }
        return false;
    }

private:
    bool IsWide() const { return fEncoding == Utf16LE || fEncoding == Utf16BE; }
    char16_t UnitAt(const char* at) const
    {
        return fEncoding == Utf16LE ? qFromLittleEndian<quint16>(at) : qFromBigEndian<quint16>(at);
    }
    void Put(quint16 unit, char* at) const
    {
        fEncoding == Utf16LE ? qToLittleEndian(unit, at) : qToBigEndian(unit, at);
    }

    static size_t Find(std::string_view text, const std::string& phrase, size_t from)
    {
        const void* found = memmem(text.data() + from, text.size() - from, phrase.data(), phrase.size());
        return found ? size_t(static_cast<const char*>(found) - text.data()) : text.npos;
    }

    std::string_view Folded(std::string_view text)
    {
        if (fOptions.testFlag(csoCaseSensitive))
            return text;
        fFolded.resize(text.size());
        if (IsWide())
            for (size_t at = 0; at + 1 < text.size(); at += 2)
                Put(fTables.WideLower[UnitAt(&text[at])], &fFolded[at]);
        else
            std::transform(text.begin(), text.end(), fFolded.begin(),
                [&lower = fTables.ByteLower](char byte) { return lower[uchar(byte)]; });
        return fFolded;
    }

    // `byte` stands for the character where the bytes are no UTF-8.
    bool IsDelimiter(std::string_view bytes, char byte) const
    {
        char32_t character = QString::fromUtf8(bytes.data(), qsizetype(bytes.size())).toUcs4().value(0);
        if (character == QChar::ReplacementCharacter && fEncoding == Unmarked)
            return fTables.ByteDelimiter[uchar(byte)];
        return !QChar::isLetterOrNumber(character);
    }

    bool EndsInDelimiter(std::string_view text) const
    {
        if (text.empty())
            return true;
        if (IsWide())
            return fTables.WideDelimiter[UnitAt(&text[text.size() - 2])];
        size_t start = text.size() - 1;
        while (start > 0 && text.size() - start < Context && IsContinuation(text[start]) && (text[start - 1] & 0x80))
            start--;
        return IsDelimiter(text.substr(start), text.back());
    }

    bool StartsWithDelimiter(std::string_view text) const
    {
        if (text.empty())
            return true;
        return IsWide() ? fTables.WideDelimiter[UnitAt(text.data())] : IsDelimiter(text.substr(0, Context), text[0]);
    }

    const TCaseTables& fTables = FileContentsCaseTables();
    TEncoding fEncoding;
    TContentSearchOptions fOptions;
    std::vector<std::string> fPhrases;
    std::string fFolded;
};

bool Scan(int file, const TStringVariants& variants, TContentSearchOptions options, const std::atomic<bool>* stop)
{
    size_t overlap = size_t(variants.Unicode.size()) * 4 + 2 * Context;
    auto buffer = std::make_unique_for_overwrite<char[]>(overlap + BlockSize);
    size_t count = ReadFully(file, buffer.get(), BlockSize);
    std::string_view window(buffer.get(), count);
    auto [encoding, markSize] = EncodingAndMarkSize(window);
    window.remove_prefix(markSize);
    TPhraseMatcher matcher(encoding, variants, options);
    for (bool atStart = true; !stop || !*stop;) {
        bool atEnd = count < BlockSize;
        if (encoding >= Utf16LE)
            window.remove_suffix(window.size() % 2);
        if (matcher.FindIn(window, atStart, atEnd))
            return true;
        if (atEnd)
            break;
        size_t kept = std::min(overlap, window.size());
        atStart = atStart && kept == window.size();
        memmove(buffer.get(), window.data() + window.size() - kept, kept);
        count = ReadFully(file, buffer.get() + kept, BlockSize);
        window = { buffer.get(), kept + count };
    }
    return false;
}

} // namespace

TStringVariants BuildPhraseVariants(const QString& phrase)
{
    TStringVariants variants { {}, phrase, phrase.toUtf8() };
    for (QChar unit : phrase) {
        int byte = AnsiByteOf(unit.unicode());
        if (byte < 0) {
            variants.Ansi.clear();
            break;
        }
        variants.Ansi.append(char(byte));
    }
    return variants;
}

bool FileContainsPhrase(const QByteArray& nativePath, const TStringVariants& variants, TContentSearchOptions options,
    const std::atomic<bool>* stop)
{
    struct stat facts = {};
    if (stat(nativePath.constData(), &facts) != 0)
        ThrowSystemError();
    if (!S_ISREG(facts.st_mode) || facts.st_size == 0) // the kernel's endless files call themselves empty
        return false;
    int file = open(nativePath.constData(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (file < 0)
        ThrowSystemError();
    auto closing = qScopeGuard([file] { close(file); });
    return variants.Unicode.isEmpty() || Scan(file, variants, options, stop);
}
