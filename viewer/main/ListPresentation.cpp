#include "viewer/main/ListPresentation.h"

namespace {

struct TNamedItem
{
    const char* Name;
    const char* Caption;
    int Value;
};

constexpr TNamedItem ViewStyles[] = { { "ViewStyleIcon1", "Icon", elsIcon },
    { "ViewStyleSmallIcon1", "Small Icon", elsSmallIcon }, { "ViewStyleList1", "List", elsList },
    { "ViewStyleReport1", "Report", elsReport }, { "ViewStyleThumbnails1", "Thumbnails", elsThumbnail },
    { "ViewStyleTile1", "Tile", elsTile }, { "ViewStyleReportThumb1", "Report Thumb", elsReportThumb },
    { "ViewStyleFilmStrip1", "FilmStrip", elsFilmStrip } };

constexpr TNamedItem SortColumns[] = { { "Name", "Name", fcName }, { "Size", "Size", fcSize },
    { "DateModified", "Date Modified", fcDateModified } };

constexpr QSize Sizes[] = { { 60, 70 }, { 90, 90 }, { 100, 80 }, { 110, 70 }, { 120, 100 }, { 120, 120 }, { 150, 150 },
    { 200, 200 }, { 250, 250 }, { 300, 300 }, { 350, 350 }, { 400, 400 }, { 450, 450 }, { 500, 500 }, { 550, 550 },
    { 600, 600 } };
constexpr std::pair<int, int> SizeGroups[] = { { 60, 100 }, { 110, 200 }, { 210, 300 }, { 310, 400 }, { 410, 500 },
    { 510, 600 } };

} // namespace

TListPresentation::TListPresentation(TFileList& list, QWidget* parent)
    : QObject(parent)
    , fList(list)
    , fStyles(this)
    , fOrders(this)
{
    MakeViewMenu();
    MakeSortMenus();
    MakeSizeMenu();
}

void TListPresentation::MakeViewMenu()
{
    fViewMenu.setTitle(tr("Change View"));
    fViewMenu.setIcon(QIcon::fromTheme("view-list-icons"));
    for (const TNamedItem& style : ViewStyles) {
        QAction* item = fViewMenu.addAction(
            tr(style.Caption), this, [this, style] { fList.SetViewStyle(TViewStyle(style.Value)); });
        item->setObjectName(style.Name);
        item->setCheckable(true);
        item->setChecked(style.Value == fList.ViewStyle());
        fStyles.addAction(item);
    }
}

void TListPresentation::MakeSortMenus()
{
    fSortMenus[Qt::AscendingOrder].setTitle(tr("Sort Ascending"));
    fSortMenus[Qt::AscendingOrder].setIcon(QIcon::fromTheme("view-sort-ascending"));
    fSortMenus[Qt::DescendingOrder].setTitle(tr("Sort Descending"));
    fSortMenus[Qt::DescendingOrder].setIcon(QIcon::fromTheme("view-sort-descending"));
    for (const Qt::SortOrder direction : { Qt::AscendingOrder, Qt::DescendingOrder })
        for (const TNamedItem& column : SortColumns) {
            const TFileOrder order { TFileColumn(column.Value), direction };
            QAction* item = fSortMenus[direction].addAction(
                tr(column.Caption), this, [this, order] { fList.Files()->SetOrder(order); });
            item->setObjectName(
                QString(column.Name) + (direction == Qt::AscendingOrder ? "Ascending1" : "Descending1"));
            item->setCheckable(true);
            item->setData(column.Value * 2 + direction);
            fOrders.addAction(item);
        }
    fOrders.setExclusionPolicy(QActionGroup::ExclusionPolicy::ExclusiveOptional);
    connect(fList.Files(), &TFileListModel::OrderChanged, this, &TListPresentation::ShowOrder);
    ShowOrder();
}

void TListPresentation::ShowOrder()
{
    const TFileOrder order = fList.Files()->Order();
    for (QAction* item : fOrders.actions())
        item->setChecked(item->data().toInt() == order.Column * 2 + order.Direction);
}

void TListPresentation::MakeSizeMenu()
{
    fSizeMenu.setTitle(tr("Thumbnail Size"));
    QMenu* predefined = fSizeMenu.addMenu(tr("Predefined Size"));
    for (const QSize size : Sizes)
        predefined->addAction(QStringLiteral("%1 X %2").arg(size.width()).arg(size.height()), this,
            [this, size] { Q_EMIT ThumbSizeChosen(size.width() / 10, size.height() / 10); });
    for (const bool width : { true, false }) {
        QMenu* menu = fSizeMenu.addMenu(width ? tr("Width") : tr("Height"));
        for (const auto& [first, last] : SizeGroups) {
            QMenu* group = menu->addMenu(QStringLiteral("%1-%2").arg(first).arg(last));
            for (int pixels = first; pixels <= last; pixels += 10)
                group->addAction(QString::number(pixels), this, [this, width, pixels] {
                    Q_EMIT ThumbSizeChosen(width ? pixels / 10 : 0, width ? 0 : pixels / 10);
                });
        }
    }
}
