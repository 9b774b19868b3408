#include "controls/files/disk/FileFilter.h"

#include "platform/ComposedText.h"

TFileFilter::TFileFilter(const QString& patterns)
    : fActive(true)
{
    static const QRegularExpression afterExtension("(\\*\\.\\S+)\\s"); // names may hold spaces
    static const QRegularExpression between("[|;,]|\\s+(?=\\*\\.)"), space("\\s+"), plain("^(\\*?\\.)?([^*?.]+)$");
    const auto addName = [this](QString mask) {
        if (!mask.contains('*') && !mask.contains('?'))
            mask = '*' + mask + '*';
        mask.replace('[', "[[]"); // which would begin a choice of letters
        fNames += QRegularExpression(
            QRegularExpression::wildcardToRegularExpression(mask), QRegularExpression::CaseInsensitiveOption);
    };
    for (const QString& one : Composed(patterns).replace(afterExtension, "\\1;").split(between, Qt::SkipEmptyParts)) {
        const QString pattern = one.trimmed();
        const QStringList words = pattern.split(space, Qt::SkipEmptyParts);
        if (pattern == "*" || pattern == "*.*")
            fActive = false;
        else if (!std::ranges::all_of(words, [](const QString& word) { return plain.match(word).hasMatch(); }))
            addName(pattern);
        else
            for (const QString& word : words)
                if (const auto match = plain.match(word); !match.captured(1).isEmpty())
                    fExtensions += '.' + match.captured(2).toUpper();
                else
                    addName(word);
    }
}

bool TFileFilter::Allows(const QString& fileName) const
{
    const qsizetype dot = fileName.lastIndexOf(u'.');
    return !fActive || (dot >= 0 && fExtensions.contains(fileName.sliced(dot).toUpper()))
        || std::ranges::any_of(fNames,
            [name = Composed(fileName)](const QRegularExpression& mask) { return mask.match(name).hasMatch(); });
}
