// The commands of a window. A command is one row; menus and bars are lists of names, in which "" is a separator.
//
//     commands.Add({
//         { "Copy1", tr("Copy"), "edit-copy", { Qt::CTRL | Qt::Key_C }, [this] { Copy(); }, selected },
//         { "Grid1", tr("Grid"), "view-grid", {}, [this] { ToggleGrid(); }, Always, [this] { return fGrid; } },
//     });
//     commands.AddMenu({ "Edit1", tr("&Edit"), "", { "Copy1", "", "Grid1" } });
//     commands.Fill(*menuBar(), { "Edit1" });
//
// Nobody enables or ticks an action by hand: whoever changes what the conditions look at calls Update.
#pragma once

#include <QKeySequence>
#include <QObject>

#include <functional>
#include <map>

class QAction;
class QActionGroup;
class QKeyEvent;
class QMenu;
class QToolBar;
class QToolButton;

using TCondition = std::function<bool()>; // asked often, so it reads no file
inline const TCondition Always;

using TCommandNames = QList<QByteArray>;

struct TCommand
{
    QByteArray Name;
    QString Text;
    const char* Icon = ""; // its name in the theme
    QList<QKeySequence> Keys = {};
    std::function<void()> Run = {}; // an exception ends it with a message
    TCondition Enabled = {};
    TCondition Checked = {}; // absent: it has no tick
    TCondition Visible = {}; // hidden, it has no keys either
    QString Hint = {}; // absent: the text; the first key is added
    const char* Group = ""; // commands of one group are ticked as a choice among them
};

struct TCommandMenu
{
    QByteArray Name;
    QString Text;
    const char* Icon = "";
    TCommandNames Items = {}; // added before
    TCondition Enabled = {};
    TCondition Visible = {};
    QString Hint = {};
};

class TCommands : public QObject
{
    Q_OBJECT
public:
    explicit TCommands(QWidget& window); // in which the keys work, whether a menu or bar shows the command or not
    ~TCommands() override;

    QWidget& Window() const { return fWindow; }

    // A name that is taken, or asked for and unknown, throws std::logic_error.
    QAction& Add(TCommand command);
    void Add(std::initializer_list<TCommand> commands);
    QMenu& AddMenu(
        const TCommandMenu& menu); // stands in lists like a command; in a tool bar as a button that drops down
    void AddWidget(const QByteArray& name, QWidget& widget, TCondition enabled = {}); // for one tool bar

    bool Has(const QByteArray& name) const { return fRows.contains(name); }
    QAction& operator[](const QByteArray& name) const;
    QMenu& Menu(const QByteArray& name) const;
    void Run(const QByteArray& name); // if it is enabled now

    void Fill(QWidget& menuOrBar, const TCommandNames& names) const;
    QToolButton& Button(QToolBar& bar, const QByteArray& name) const;
    void SetPopupMenu(QWidget& widget, const QByteArray& menu); // its context menu
    // The command's keys work only while this widget has the focus.
    void LimitKeysTo(QWidget& widget, const TCommandNames& names);
    // For steps. Every other command runs once, however long its key is held. Without a key, its button in a bar is
    // held.
    void RepeatWhileHeld(const TCommandNames& names);

    // Asks all conditions. Happens by itself after a command, before a menu opens, and when the focus moves.
    void Update();
    void UpdateSoon(); // once, however often it is called meanwhile

private:
    void MakeReachable();

    struct TRow
    {
        QAction* Action;
        TCondition Enabled, Checked, Visible;
    };

    void Register(const QByteArray& name, const char* icon, const QString& hint, TRow row);

    QWidget& fWindow;
    std::map<QByteArray, TRow> fRows;
    std::map<QByteArray, QActionGroup*> fGroups;
    bool fUpdatePlanned = false;
};

// Bare keys and those with Ctrl alone are for text and lists, wherever these have the focus: Delete there must hit no
// file. The others, as those for stars, are always the window's.
[[nodiscard]] bool IsForText(const QKeyEvent& key);

// A fixed bar with the suite's icon size. A click on its buttons leaves the focus where it is. Screen readers say the
// title.
QToolBar* MakeToolBar(const char* name, const QString& title);
