#include "controls/dialogs/files/ImageFileDialogs.h"

#include "controls/dialogs/files/ChosenName.h"
#include "controls/dialogs/files/PlainIcons.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/Volumes.h"

#include <QComboBox>
#include <QFileDialog>
#include <QFileSystemModel>
#include <QGridLayout>
#include <QHeaderView>
#include <QPointer>
#include <QRegularExpression>
#include <QScreen>
#include <QSplitter>
#include <QStandardPaths>
#include <QTimer>
#include <QTreeView>

namespace {

constexpr QSize DialogSize { 940, 520 };
constexpr int PlacesWidth = 140;
constexpr double UsualLetters = 15; // pixels; larger ones need more room

QList<QUrl> Places()
{
    QList<QUrl> places { QUrl("file:") };
    for (const auto kind : { QStandardPaths::HomeLocation, QStandardPaths::DesktopLocation,
             QStandardPaths::PicturesLocation, QStandardPaths::DocumentsLocation, QStandardPaths::DownloadLocation })
        if (const QString folder = QStandardPaths::writableLocation(kind); IsFolderThere(folder))
            places += QUrl::fromLocalFile(folder);
    for (const TVolume& volume : MountedVolumes())
        if (volume.IsRemovable)
            places += QUrl::fromLocalFile(volume.Path);
    return places;
}

void ShareRoom(QFileDialog& dialog)
{
    dialog.resize(DialogSize * std::max(1.0, QFontInfo(dialog.font()).pixelSize() / UsualLetters));
    if (auto* splitter = dialog.findChild<QSplitter*>("splitter"))
        splitter->widget(0)->setMinimumWidth(PlacesWidth);
    if (auto* details = dialog.findChild<QTreeView*>("treeView")) {
        constexpr int NameColumn = 0, TypeColumn = 2, DateColumn = 3;
        details->header()->setStretchLastSection(false);
        details->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
        details->header()->setResizeContentsPrecision(0); // the rows in view
        details->header()->setSectionResizeMode(NameColumn, QHeaderView::Stretch);
        details->header()->hideSection(TypeColumn);
        const bool hasRoom = dialog.width() <= dialog.screen()->availableSize().width();
        details->header()->setSectionHidden(DateColumn, !hasRoom); // names come first
    }
}

// The list is filled and sorted while the dialog is open already. Afterwards it is the user's.
void KeepInSight(QFileDialog& dialog, const QString& path)
{
    constexpr int Settling = 500; // milliseconds
    const QPointer<QFileSystemModel> files = dialog.findChild<QFileSystemModel*>(); // may go before the dialog
    auto* filling = new QObject(&dialog);
    QObject::connect(files, &QFileSystemModel::directoryLoaded, filling, [filling, path](const QString& folder) {
        if (path.startsWith(folder + '/'))
            QTimer::singleShot(Settling, filling, &QObject::deleteLater);
    });
    for (const char* name : { "listView", "treeView" }) {
        auto* list = dialog.findChild<QAbstractItemView*>(name);
        const auto show = [list, files, path] {
            const QModelIndex row = files ? files->index(path) : QModelIndex();
            if (!row.isValid() || row.parent() != list->rootIndex())
                return;
            list->selectionModel()->setCurrentIndex(row, QItemSelectionModel::NoUpdate);
            list->scrollTo(row, QAbstractItemView::PositionAtCenter);
        };
        QObject::connect(files, &QAbstractItemModel::rowsInserted, filling, show, Qt::QueuedConnection);
        QObject::connect(files, &QAbstractItemModel::layoutChanged, filling, show, Qt::QueuedConnection);
    }
}

} // namespace

bool TImageFileDialog::IsNamelessOf(const QString& path, const QString& patterns)
{
    const int fileType = IEExtensionToFileType(path) ? int(ioUnknown) : IEFileTypeOfFile(path, ieftContent);
    const QString extension = IEFormatPatterns(fileType).section(';', 0, 0).mid(1);
    return !extension.isEmpty() && IEMatchesPatterns(extension, patterns);
}

QComboBox& TImageFileDialog::FilterList(const QFileDialog& dialog)
{
    return *dialog.findChild<QComboBox*>("fileTypeCombo");
}

QString TImageFileDialog::FilterText(bool forSaving) const
{
    return Filter.isEmpty() ? IEBuildDialogFilter(forSaving, ShowFormats, FilterDefault, ExtendedFilters) : Filter;
}

QString TImageFileDialog::FirstFolder() const
{
    return FolderToBegin(
        InitialDir.isEmpty() ? QStandardPaths::writableLocation(QStandardPaths::PicturesLocation) : InitialDir);
}

// The desktop's own dialog has no room for a preview.
void TImageFileDialog::Prepare(QFileDialog& dialog, QWidget* sidePane) const
{
    dialog.setOptions(QFileDialog::DontUseNativeDialog);
    static TPlainIcons icons("image-x-generic"); // outlasts folders that hang
    dialog.setIconProvider(&icons);
    if (!Title.isEmpty())
        dialog.setWindowTitle(Title);
    QList<QUrl> places = Places();
    for (const QUrl& own : dialog.sidebarUrls())
        if (!places.contains(own))
            places += own;
    dialog.setSidebarUrls(places);

    // An entry reads as its description, however many patterns stand behind it.
    const QString filter = FilterText(dialog.acceptMode() == QFileDialog::AcceptSave);
    QStringList nameFilters = IENameFilters(filter);
    if (IsNamelessOf(FileInSight, filter.section('|', 2 * FilterIndex - 1, 2 * FilterIndex - 1))) {
        static const QRegularExpression special("[^A-Za-z0-9_.-]");
        nameFilters[FilterIndex - 1].chop(1);
        nameFilters[FilterIndex - 1] += ' ' + QFileInfo(FileInSight).fileName().replace(special, "?") + ')';
    }
    dialog.setNameFilters(nameFilters);
    dialog.selectNameFilter(nameFilters.value(FilterIndex - 1));
    QComboBox& list = FilterList(dialog);
    for (int i = 0; i < list.count(); ++i)
        list.setItemText(i, filter.section('|', 2 * i, 2 * i));
    list.setMaxVisibleItems(24);
    if (!FileName.isEmpty())
        dialog.selectFile(FileName);

    if (!FileInSight.isEmpty())
        KeepInSight(dialog, FileInSight);

    auto* layout = static_cast<QGridLayout*>(dialog.layout());
    layout->addWidget(sidePane, 0, layout->columnCount(), layout->rowCount(), 1);
    layout->setColumnStretch(1, 1);
    ShareRoom(dialog);
}

QStringList TImageFileDialog::Run(QFileDialog& dialog)
{
    const QStringList chosen = WaitForFiles(dialog);
    if (!chosen.isEmpty()) {
        FileName = chosen.first();
        InitialDir = QFileInfo(FileName).absolutePath();
        FilterIndex = FilterList(dialog).currentIndex() + 1;
    }
    return chosen;
}
