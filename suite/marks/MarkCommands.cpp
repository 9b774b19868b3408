#include "suite/marks/MarkCommands.h"

#include "controls/commands/SelectedFiles.h"
#include "suite/marks/MarkPainting.h"
#include "suite/marks/Marks.h"
#include "suite/options/Options.h"

#include <QMenu>

namespace {

struct TMarkRow
{
    const char* Name;
    const char* Text;
    int Digit; // of its key; 0: it has none, and takes the mark away
};

constexpr TMarkRow Ratings[] = { { "N5Excellent1", "5 - Excellent", 5 }, { "N4Good1", "4 - Good", 4 },
    { "N3Average1", "3 - Average", 3 }, { "N2BelowAverage1", "2 - Below Average", 2 }, { "N1Bad1", "1 - Bad", 1 },
    { "Unrated1", "Unrated", 0 } };
constexpr TMarkRow Labels[] = { { "Important1", "Important", 5 }, { "Work1", "Work", 4 },
    { "Personal1", "Personal", 3 }, { "ToDo1", "ToDo", 2 }, { "Later1", "Later", 1 },
    { "Uncolored1", "Uncolored", 0 } };

void AddMarkMenu(TCommands& commands, TSelectedFiles& files, const QString& noLabel, const TCondition& markable,
    const TCommandNames& further, const TCondition& enabled)
{
    QWidget* const window = &commands.Window();
    const TMarksDone done = [&files](const QStringList& paths) { files.FilesChanged(paths); };
    TCommandNames names;
    const auto add = [&](const TMarkRow& row, Qt::Modifiers modifiers, const std::function<void()>& run) {
        names += row.Name;
        QList<QKeySequence> keys;
        if (row.Digit != 0)
            keys += QKeyCombination(modifiers, Qt::Key(Qt::Key_0 + row.Digit));
        commands.Add({ row.Name, QObject::tr(row.Text), "", keys, run, markable });
    };
    for (const TMarkRow& row : Ratings)
        add(row, Qt::CTRL | Qt::SHIFT, [window, &files, done, value = row.Digit ? row.Digit : Unrated] {
            SetRating(window, files.SelectedFiles(), value, done);
        });
    names += "";
    for (const TMarkRow& row : Labels)
        add(row, Qt::CTRL | Qt::ALT, [window, &files, done, text = row.Digit ? QString(row.Text) : noLabel] {
            SetColorLabel(window, files.SelectedFiles(), text, done);
        });

    const QMenu& menu = commands.AddMenu(
        { "RatingColorLabels1", QObject::tr("Rating && Color Labels"), "tag", names + further, enabled });
    QObject::connect(
        &menu, &QMenu::aboutToShow, &commands,
        [&commands] { // the program starts without painting them
            for (const TMarkRow& row : Ratings)
                commands[row.Name].setIcon(MarkIcon(row.Digit, {}));
            for (const TMarkRow& row : Labels)
                commands[row.Name].setIcon(MarkIcon(Unrated, row.Text));
        },
        Qt::SingleShotConnection);
}

} // namespace

void AddMarkCommands(TCommands& commands, TSelectedFiles& files, TCheckOption& show, const TCondition& enabled)
{
    commands.Add({ "ShowRatingColorLabels1", QObject::tr("Show Rating && Color Labels"), "", {},
        [&show] { show = !show.Value(); }, Always, [&show] { return show.Value(); } });
    const TCondition markable = [&files, enabled] { return files.IsImageSelected() && (!enabled || enabled()); };
    AddMarkMenu(commands, files, {}, markable, { "", "ShowRatingColorLabels1" }, enabled);
}

void AddMarkCommands(TCommands& commands, TSelectedFiles& files, const QString& noLabel, const TCondition& enabled)
{
    AddMarkMenu(commands, files, noLabel, enabled, {}, enabled);
}
