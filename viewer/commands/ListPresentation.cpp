#include "viewer/commands/ListPresentation.h"

#include "controls/commands/Commands.h"
#include "controls/commands/Translate.h"
#include "viewer/browsing/BrowsingPanes.h"
#include "viewer/options/Options.h"

#include <QMenu>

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

constexpr const char* PredefinedSizes[] = { "60 X 70", "90 X 90", "100 X 80", "110 X 70", "120 X 100", "120 X 120",
    "150 x 150", "200 x 200", "250 x 250", "300 x 300", "350 x 350", "400 x 400", "450 x 450", "500 x 500", "550 x 550",
    "600 x 600" };
constexpr std::pair<int, int> SizeGroups[] = { { 60, 100 }, { 110, 200 }, { 210, 300 }, { 310, 400 }, { 410, 500 },
    { 510, 600 } };

void AddViewStyles(TCommands& commands, TFileList& list, const TCondition& onThumbview)
{
    TCommandNames names;
    for (const TNamedItem& item : ViewStyles) {
        const auto style = TViewStyle(item.Value);
        commands.Add({ .Name = item.Name,
            .Text = tr(item.Caption),
            .Run = [&list, style] { list.SetViewStyle(style); },
            .Checked = [&list, style] { return list.ViewStyle() == style; },
            .Group = "ViewStyle" });
        names += item.Name;
    }
    commands.AddMenu({ "ChangeView1", tr("Change View"), "view-list-icons", names, Always, onThumbview });
}

// The button's items name the direction; those of the menu stand under it.
void AddOrders(TCommands& commands, TFileListModel& files, Qt::SortOrder direction, const TCondition& onThumbview)
{
    const bool ascending = direction == Qt::AscendingOrder;
    const QByteArray word = ascending ? "Ascending" : "Descending";
    TCommandNames ofButton, ofMenu;
    for (const TNamedItem& column : SortColumns) {
        const TFileOrder order { TFileColumn(column.Value), direction };
        const auto add = [&](const QByteArray& name, const QByteArray& text, const char* group) {
            commands.Add({ .Name = name,
                .Text = tr(text),
                .Run = [&files, order] { files.SetOrder(order); },
                .Checked = [&files, order] { return files.Order() == order; },
                .Group = group });
            return name;
        };
        ofButton += add(column.Name + word + '1', column.Caption + (' ' + word), "OrderOfButtons");
        ofMenu += add(column.Name + word + '2', column.Caption, "OrderOfMenus");
    }
    const char* icon = ascending ? "view-sort-ascending" : "view-sort-descending";
    const QByteArray title = "Sort " + word;
    commands.AddMenu({ "Sort" + word + '1', tr(title), icon, ofMenu, Always, onThumbview });
    commands.AddMenu({ "Sort" + word, tr(title), icon, ofButton, Always, Always, tr(title + " by Name,Size or Date") });
}

void SetThumbSize(TSliderOption& option, int pixels)
{
    option = pixels / option.Unit;
    Options().WriteToAppStorage();
}

void FillThumbSizeMenu(QMenu& menu)
{
    TThumbviewOptions& options = Options().Thumbview;
    QMenu* predefined = menu.addMenu(tr("Predefined Size"));
    for (const QString size : PredefinedSizes)
        predefined->addAction(size, [&options, size] {
            SetThumbSize(options.ThumbWidth, size.section(' ', 0, 0).toInt());
            SetThumbSize(options.ThumbHeight, size.section(' ', -1).toInt());
        });
    for (TSliderOption* option : { &options.ThumbWidth, &options.ThumbHeight }) {
        QMenu* groups = menu.addMenu(option->Caption);
        for (const auto& [first, last] : SizeGroups) {
            QMenu* group = groups->addMenu(QStringLiteral("%1-%2").arg(first).arg(last));
            for (int pixels = first; pixels <= last; pixels += option->Unit)
                group->addAction(QString::number(pixels), [option, pixels] { SetThumbSize(*option, pixels); });
            if (last == 300)
                groups->addSeparator();
        }
    }
}

void AddThumbSizes(TCommands& commands)
{
    QMenu& menu = commands.AddMenu({ .Name = "ThumbSizeButton",
        .Text = tr("Thumbnail Size"),
        .Hint = tr("Set Thumbnail Width,Height or Predefined Size") });
    QObject::connect(
        &menu, &QMenu::aboutToShow, &menu, [&menu] { FillThumbSizeMenu(menu); }, Qt::SingleShotConnection);
    Options().Thumbview.Watch(&menu, [&menu] {
        const QSize size = Options().Thumbview.CellSize();
        menu.setTitle(QStringLiteral("%1 X %2").arg(size.width()).arg(size.height()));
    });
}

} // namespace

void AddListPresentationCommands(TCommands& commands, TBrowsingPanes& panes)
{
    TFileList& list = panes.Thumbnails();
    const TCondition onThumbview = [&panes] { return panes.OnThumbview(); };
    AddViewStyles(commands, list, onThumbview);
    AddOrders(commands, *list.Files(), Qt::AscendingOrder, onThumbview);
    AddOrders(commands, *list.Files(), Qt::DescendingOrder, onThumbview);
    AddThumbSizes(commands);
    commands.Add({ "ReloadThumbnail1", tr("Reload"), "", {}, [&list] { list.Rebuild(); }, Always, {}, onThumbview });
}
