#include "controls/files/disk/FileTypes.h"

#include "controls/files/disk/FileOrder.h"
#include "imaging/io/registry/FileFormats.h"

#include <QMimeDatabase>

#include <mutex>
#include <unordered_map>

namespace {

QString Extension(const QString& fileName)
{
    qsizetype dot = fileName.lastIndexOf(QLatin1Char('.'));
    return dot > 0 ? fileName.mid(dot).toLower() : QString();
}

TFileType MakeType(const QString& name, const QString& icon, const QString& genericIcon)
{
    static thread_local QCollator collator = MakeNameCollator();
    return { name, icon, genericIcon, collator.sortKey(name), genericIcon == QLatin1String("package-x-generic") };
}

QMimeType MimeTypeOf(const QString& extension)
{
    return QMimeDatabase().mimeTypeForFile(QLatin1String("file") + extension, QMimeDatabase::MatchExtension);
}

// That of a picture, a film or a backup. The last dot of "Rome 24.12.2026", "St. Anna" or "www.rome.it" begins none.
bool IsExtension(const QString& ending)
{
    return IsKnownImageFormat(ending, true) || MimeTypeOf(ending).inherits("application/x-trash");
}

TFileType MakeFileType(const QString& extension)
{
    if (extension.isEmpty())
        return MakeType(QObject::tr("File"), QStringLiteral("text-x-generic"), QStringLiteral("unknown"));
    const QMimeType mime = MimeTypeOf(extension);
    if (mime.isDefault()) {
        QString name = QObject::tr("%1 file").arg(extension.mid(1).toUpper());
        return MakeType(name, QStringLiteral("unknown"), QStringLiteral("text-x-generic"));
    }
    QString name = mime.comment();
    if (!name.isEmpty())
        name[0] = name[0].toUpper();
    const bool looksLikeError = mime.name() == QLatin1String("image/tiff"); // red in some themes
    return MakeType(name, looksLikeError ? mime.genericIconName() : mime.iconName(), mime.genericIconName());
}

QHash<const TFileType*, QIcon>& Icons()
{
    static QHash<const TFileType*, QIcon> icons;
    return icons;
}

} // namespace

const TFileType& FileTypeOf(const QString& fileName, bool isFolder)
{
    if (isFolder) {
        static const TFileType folder =
            MakeType(QObject::tr("Folder"), QStringLiteral("folder"), QStringLiteral("inode-directory"));
        return folder;
    }
    static std::mutex lock;
    static std::map<QString, TFileType> types;
    QString extension = Extension(fileName);
    std::lock_guard guard(lock);
    auto found = types.find(extension);
    if (found == types.end()) {
        found = types.emplace(extension, MakeFileType(extension)).first;
        found->second.IsPicture = IsKnownImageFormat(extension);
    }
    return found->second;
}

QString WithExtensionOf(const QString& name, QString typed)
{
    if (typed == name || !IsKnownImageFormat(name, true))
        return typed;
    while (typed.endsWith(' ') || typed.endsWith('.'))
        typed.chop(1);
    const QString ending = IEExtractFileExt(typed);
    if (IsExtension(ending))
        return ending.size() < typed.size() ? typed : QString();
    return typed.isEmpty() ? typed : typed + name.mid(name.lastIndexOf('.'));
}

const QIcon& FileTypeIcon(const TFileType& type)
{
    QIcon& icon = Icons()[&type];
    if (icon.isNull()) {
        for (const QString& name : { type.IconName, type.GenericIconName, QStringLiteral("text-x-generic") }) {
            icon = QIcon::fromTheme(name);
            if (!icon.isNull())
                break;
        }
    }
    return icon;
}

void ForgetFileTypeIcons()
{
    Icons().clear();
}
