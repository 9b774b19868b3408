#include "suite/application/Extensions.h"

#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/Formats.h"

#include <map>

namespace {

// "JPEG (*.jpg;*.jpeg)|*.jpg;*.jpeg"
QStringList EntriesByPlace(int TIEFormat::*place, bool forSaving, int lastType = ioUnknown)
{
    struct TEntry
    {
        QString Name;
        QStringList Extensions;
    };
    std::map<int, TEntry> entries;
    for (const TIEFormat& format : IEFormats()) {
        const bool isLast = format.*place == 0 && format.FileType == lastType && lastType != ioUnknown;
        TEntry& entry = entries[isLast ? INT_MAX : format.*place];
        if (entry.Name.isEmpty())
            entry.Name = format.DialogName;
        entry.Extensions += ExtensionsOf({ format.FileType }, forSaving);
    }
    entries.erase(0); // not offered
    constexpr int MostShown = 8;
    QStringList filter;
    for (const auto& [number, entry] : entries)
        filter +=
            QStringLiteral("%1 (%2%3)|%4")
                .arg(entry.Name, PatternsOf(entry.Extensions.mid(0, MostShown), u';').toLower(),
                    entry.Extensions.size() > MostShown ? ".." : "", PatternsOf(entry.Extensions, u';').toLower());
    return filter;
}

} // namespace

QStringList ExtensionsOf(std::initializer_list<int> fileTypes, bool forSaving)
{
    const int least = forSaving ? TIEExtension::Saved : TIEExtension::Shown;
    return IEExtensionsWhere([&](const TIEExtension& each, const TIEFormat& format) {
        return each.Use >= least && std::ranges::find(fileTypes, format.FileType) != fileTypes.end();
    });
}

const QStringList& ImageExtensions()
{
    static const QStringList extensions = IEExtensionsWhere([](const TIEExtension& each, const TIEFormat&) {
        return each.Use >= TIEExtension::Shown;
    }) + IEWICExtensions().split(';', Qt::SkipEmptyParts);
    return extensions;
}

bool HasJpegExtension(const QString& path)
{
    const QString extension = IEExtractFileExt(path);
    return extension == ".jpg" || extension == ".jpeg" || extension == ".jpe";
}

QString PatternsOf(const QStringList& extensions, QChar separator)
{
    return extensions.isEmpty() ? QString() : "*." + extensions.join(separator + QStringLiteral("*."));
}

QString ImageDialogFilter()
{
    return "All Known Image Formats|" + PatternsOf(ImageExtensions(), u';') + u'|'
        + EntriesByPlace(&TIEFormat::PlaceToOpen, false).join(u'|') + u'|';
}

QString SaveDialogFilter(int ownType)
{
    return EntriesByPlace(&TIEFormat::PlaceToSave, true, ownType).join(u'|');
}
