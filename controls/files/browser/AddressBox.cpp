#include "controls/files/browser/AddressBox.h"

#include "controls/commands/Messages.h"
#include "platform/Volumes.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QKeyEvent>
#include <QLineEdit>
#include <QStringListModel>
#include <QStyledItemDelegate>

namespace {

constexpr int Indent = 16;
constexpr int RecentShown = 12;
constexpr int DepthRole = Qt::UserRole + 1;

// Folders below others stand further right.
class TPlaceDelegate : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    int Height = 0;

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        QStyleOptionViewItem shifted = option;
        shifted.rect.setLeft(option.rect.left() + Indent * index.data(DepthRole).toInt());
        QStyledItemDelegate::paint(painter, shifted, index);
    }

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        QSize size = QStyledItemDelegate::sizeHint(option, index);
        return { size.width() + Indent * index.data(DepthRole).toInt(), Height ? Height : size.height() + 4 };
    }
};

} // namespace

TAddressBox::TAddressBox(QWidget* parent)
    : QComboBox(parent)
    , fCompletions(new QStringListModel(this))
{
    setAccessibleName(tr("Address"));
    setEditable(true);
    setInsertPolicy(NoInsert);
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(20);
    setMaxVisibleItems(30);
    setItemDelegate(new TPlaceDelegate(this));

    auto* completer = new QCompleter(fCompletions, this);
    completer->setCaseSensitivity(Qt::CaseInsensitive);
    completer->setCompletionMode(QCompleter::PopupCompletion);
    lineEdit()->setCompleter(completer); // as the box's own, it would look for what it completes among the places
    fReader.OnBatch = [this](TFolderBatch&& batch) {
        QStringList folders;
        for (const auto& entry : batch.Entries)
            folders.push_back(entry->Path());
        fCompletions->setStringList(folders);
        if (lineEdit()->hasFocus())
            this->completer()->complete();
    };

    // Qt would take a recent folder for chosen when its path stands in the field that loses the keys.
    disconnect(lineEdit(), &QLineEdit::editingFinished, this, nullptr);
    connect(lineEdit(), &QLineEdit::textEdited, this, &TAddressBox::Complete);
    connect(lineEdit(), &QLineEdit::returnPressed, this, &TAddressBox::Enter);
    connect(this, &QComboBox::activated, this, [this](int index) {
        const QString path = itemData(index).toString();
        const bool found = fBrowser && !path.isEmpty() && fBrowser->BrowseTo(path);
        ShowFolder();
        if (found)
            Q_EMIT PathEntered(path);
    });
}

TAddressBox::~TAddressBox() = default;

void TAddressBox::SetBrowser(TFolderBrowser* browser)
{
    if (fBrowser)
        disconnect(fBrowser, nullptr, this, nullptr);
    fBrowser = browser;
    connect(browser, &TFolderBrowser::RootChanged, this, &TAddressBox::ShowFolder);
    ShowFolder();
}

QString TAddressBox::Path() const
{
    return fBrowser ? fBrowser->Folder() : QString();
}

void TAddressBox::SetDefaultNodeHeight(int pixels)
{
    static_cast<TPlaceDelegate*>(itemDelegate())->Height = pixels;
}

void TAddressBox::ShowFolder()
{
    setEditText(Path());
    lineEdit()->setCursorPosition(0); // the beginning tells more than the end where both don't fit
    setToolTip(PlainToolTip(Path()));
}

void TAddressBox::Enter()
{
    QString typed = lineEdit()->text();
    if (!fBrowser || typed.trimmed().isEmpty()) {
        ShowFolder();
        return;
    }
    // Names may begin or end with a blank, but a copied path more often brings one along.
    QString path = VolumeAnswers(typed) && QFileInfo::exists(typed) ? typed : typed.trimmed();
    if (path.startsWith(QLatin1String("file://")))
        path = QUrl(path).toLocalFile();
    if (fBrowser->BrowseTo(path)) {
        ShowFolder();
        Q_EMIT PathEntered(path);
        return;
    }
    lineEdit()->selectAll();
}

// Nobody means to go to another folder unseen.
void TAddressBox::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key();
    if (key == Qt::Key_Up || key == Qt::Key_Down || key == Qt::Key_PageUp || key == Qt::Key_PageDown)
        return showPopup();
    if (key == Qt::Key_Escape)
        ShowFolder();
    QComboBox::keyPressEvent(event);
}

void TAddressBox::wheelEvent(QWheelEvent* event)
{
    event->ignore();
}

void TAddressBox::Complete(const QString& typed)
{
    QString folder = typed.left(typed.lastIndexOf(QLatin1Char('/')) + 1);
    if (folder == fCompleted)
        return;
    fCompleted = folder;
    if (!folder.startsWith(QLatin1Char('/'))) {
        fCompletions->setStringList({});
        return;
    }
    TFolderRequest request;
    request.Folder = folder.size() > 1 ? folder.chopped(1) : folder;
    request.NonFolders = false;
    request.Hidden = true;
    request.InBatches = false;
    fReader.Start(request);
}

void TAddressBox::AddPlace(const QString& path, const QString& name, const QString& iconName, int depth)
{
    addItem(QIcon::fromTheme(iconName), name, path);
    setItemData(count() - 1, depth, DepthRole);
    setItemData(count() - 1, PlainToolTip(path), Qt::ToolTipRole);
}

void TAddressBox::showPopup()
{
    QString shown = Path();
    clear();
    std::vector<TVolume> places = MountedVolumes();
    if (fBrowser && fBrowser->RootFolder() == rfDesktop) {
        places.insert(places.begin(), { QDir::homePath(), tr("Home"), QStringLiteral("user-home") });
        if (TFolderBrowser::DesktopFolder() != QDir::homePath())
            places.insert(
                places.begin(), { TFolderBrowser::DesktopFolder(), tr("Desktop"), QStringLiteral("user-desktop") });
    }
    // The way down to the folder shown stands below the nearest place.
    QString nearest = VolumeOf(places, shown).Path;
    int current = -1;
    for (const TVolume& place : places) {
        AddPlace(place.Path, place.Name, place.IconName, 0);
        if (place.Path != nearest)
            continue;
        QString path = place.Path == QLatin1String("/") ? QString() : place.Path;
        const QStringList names = shown.mid(place.Path.size()).split(QLatin1Char('/'), Qt::SkipEmptyParts);
        for (int depth = 1; const QString& name : names) {
            path += QLatin1Char('/') + name;
            AddPlace(path, name, QStringLiteral("folder"), depth++);
        }
        current = count() - 1;
    }
    if (fBrowser) {
        const QStringList recent = fBrowser->History().RecentFolders().mid(0, RecentShown);
        if (!recent.isEmpty())
            insertSeparator(count());
        for (const QString& folder : recent)
            AddPlace(folder, folder, QStringLiteral("folder-open-recent"), 0);
    }
    setCurrentIndex(current);
    setEditText(shown);
    QComboBox::showPopup();
}
