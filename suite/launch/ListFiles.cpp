#include "suite/launch/ListFiles.h"

#include "platform/TextFile.h"
#include "suite/launch/PathList.h"

#include <QFileDialog>

namespace {

// Qt's own dialog matches either case, and asks before it replaces the file of the final name.
QString ChooseListFile(QWidget& window, const QString& title, const QString& filter, QFileDialog::AcceptMode mode)
{
    QFileDialog dialog(&window, title, {}, filter);
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    dialog.setAcceptMode(mode);
    dialog.setFileMode(mode == QFileDialog::AcceptOpen ? QFileDialog::ExistingFile : QFileDialog::AnyFile);
    dialog.setDefaultSuffix("VFL");
    return dialog.exec() ? dialog.selectedFiles().value(0) : QString();
}

} // namespace

QString ListEntryPath(const QString& entry)
{
    return entry.left(entry.indexOf(u'|'));
}

QStringList ReadListFile(const QString& path)
{
    QStringList entries;
    if (!IEReadTextFile(path, entries))
        throw std::runtime_error(QObject::tr("Can't read %1").arg(path).toStdString());
    entries.removeAll(QString());
    return entries;
}

QStringList LoadListFile(QWidget& window, const QString& title, const QString& filter)
{
    const QString path = ChooseListFile(window, title, filter, QFileDialog::AcceptOpen);
    return path.isEmpty() ? QStringList() : ReadListFile(path);
}

void SaveListFile(QWidget& window, const QString& title, const QStringList& entries, const QString& filter)
{
    if (const QString path = ChooseListFile(window, title, filter, QFileDialog::AcceptSave); !path.isEmpty())
        WriteUnicodePathList(path, entries);
}
