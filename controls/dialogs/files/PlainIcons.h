// The same icon for all files of a dialog. The usual icons look into each file whose name tells nothing, for a typed
// path in the window's thread, and take them from the theme in another.
#pragma once

#include <QAbstractFileIconProvider>
#include <QCoreApplication>

class TPlainIcons : public QAbstractFileIconProvider
{
public:
    explicit TPlainIcons(const char* ofFiles)
        : fFile(QIcon::fromTheme(ofFiles))
    { }
    using QAbstractFileIconProvider::icon;
    QIcon icon(const QFileInfo& file) const override { return file.isDir() ? fFolder : fFile; }
    QString type(const QFileInfo& file) const override
    {
        return file.isDir() ? QCoreApplication::translate("QObject", "Folder")
                            : QCoreApplication::translate("QObject", "File");
    }

private:
    const QIcon fFolder = QIcon::fromTheme("folder"), fFile;
};
