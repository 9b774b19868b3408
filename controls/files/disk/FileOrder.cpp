#include "controls/files/disk/FileOrder.h"

#include "controls/files/disk/FileTypes.h"

namespace {

template <class T> int Compare(const T& a, const T& b)
{
    return a < b ? -1 : b < a ? 1 : 0;
}

qint64 Area(const TPictureFacts& facts)
{
    return qint64(facts.Size.width()) * facts.Size.height();
}

// Files whose facts are unknown stand together before the others.
int CompareFacts(const TFileEntry& a, const TFileEntry& b, TFileColumn column)
{
    static const TPictureFacts none;
    const TPictureFacts& x = a.Facts ? *a.Facts : none;
    const TPictureFacts& y = b.Facts ? *b.Facts : none;
    switch (column) {
    case fcDimensions:
        return Compare(Area(x), Area(y));
    case fcDateTaken:
        return Compare(x.Taken, y.Taken);
    default:
        return x.Camera.compare(y.Camera, Qt::CaseInsensitive);
    }
}

int CompareColumn(const TFileEntry& a, const TFileEntry& b, TFileColumn column)
{
    switch (column) {
    case fcName:
    case fcCount:
        return 0;
    case fcSize:
        return Compare(a.Size, b.Size);
    case fcType:
        return a.Type == b.Type ? 0 : a.Type->Key.compare(b.Type->Key);
    case fcDateModified:
        return Compare(a.Modified, b.Modified);
    case fcDateCreated:
        return Compare(a.Created, b.Created);
    default:
        return CompareFacts(a, b, column);
    }
}

int CompareNames(const TFileEntry& a, const TFileEntry& b)
{
    int result = a.Key->compare(*b.Key);
    if (result == 0)
        result = a.Name.compare(b.Name);
    return result ? result : a.Folder.compare(b.Folder);
}

} // namespace

bool TFileOrder::operator()(const TFileEntry& a, const TFileEntry& b) const
{
    if ((a.Parent || b.Parent) && a.Folder != b.Folder) {
        if (a.Depth() >= b.Depth())
            return a.Folder != b.Path() && (*this)(*a.Parent, b);
        return b.Folder == a.Path() || (*this)(a, *b.Parent);
    }
    if (a.IsFolder != b.IsFolder)
        return a.IsFolder;
    int result = CompareColumn(a, b, Column);
    if (result == 0)
        result = CompareNames(a, b);
    return Direction == Qt::AscendingOrder ? result < 0 : result > 0;
}

QCollator MakeNameCollator()
{
    // The "C" locale compares bytes and knows no numbers.
    QLocale locale;
    QCollator collator(locale.language() == QLocale::C ? QLocale(QLocale::English) : locale);
    collator.setNumericMode(true);
    collator.setCaseSensitivity(Qt::CaseInsensitive);
    return collator;
}
