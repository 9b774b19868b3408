#include "suite/application/ShownControls.h"

#include "controls/dialogs/files/ChosenName.h"
#include "controls/dialogs/files/DeleteInDialog.h"
#include "controls/dialogs/files/PlainIcons.h"
#include "platform/BriefWork.h"
#include "platform/Volumes.h"
#include "suite/application/Composing.h"

#include <QAbstractButton>
#include <QAction>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFileSystemModel>
#include <QGroupBox>
#include <QLabel>
#include <QLayout>
#include <QLineEdit>
#include <QListView>
#include <QMainWindow>
#include <QMenuBar>
#include <QMessageBox>
#include <QPointer>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QStyle>
#include <QToolButton>
#include <QVBoxLayout>

#include <sys/statvfs.h>

namespace {

QKeySequence KeyOf(QChar letter)
{
    return Qt::ALT | Qt::Key(letter.toUpper().unicode());
}

QSet<QKeySequence> LettersInUse(const QWidget& window)
{
    QSet<QKeySequence> letters;
    for (const QAction* action : window.actions())
        for (const QKeySequence& key : action->shortcuts())
            letters += key;
    for (const QWidget* widget : window.findChildren<QWidget*>()) {
        if (!widget->isVisibleTo(&window))
            continue;
        if (const auto* button = qobject_cast<const QAbstractButton*>(widget))
            letters += button->shortcut();
        else if (const auto* label = qobject_cast<const QLabel*>(widget); label && label->buddy())
            letters += QKeySequence::mnemonic(label->text());
        else if (const auto* group = qobject_cast<const QGroupBox*>(widget))
            letters += QKeySequence::mnemonic(group->title());
        else if (const auto* tabs = qobject_cast<const QTabBar*>(widget))
            for (int i = 0; i < tabs->count(); ++i)
                letters += QKeySequence::mnemonic(tabs->tabText(i));
        else if (const auto* menus = qobject_cast<const QMenuBar*>(widget))
            for (const QAction* menu : menus->actions())
                letters += QKeySequence::mnemonic(menu->text());
    }
    return letters;
}

// The first of a word, if one is free.
void GiveLetter(QAbstractButton& button)
{
    static const QStringList HaveKeys = { "OK", "Cancel", "Close" }; // Enter and Esc
    const QString text = button.text();
    if (!button.shortcut().isEmpty() || HaveKeys.contains(text) || text.startsWith('*')) // the patterns are many
        return;
    const QSet<QKeySequence> taken = LettersInUse(*button.window());
    for (const bool beginsWord : { true, false })
        for (qsizetype i = 0; i < text.size(); ++i)
            if (text[i].isLetterOrNumber() && (!beginsWord || i == 0 || text[i - 1].isSpace())
                && !taken.contains(KeyOf(text[i])))
                return button.setText(QString(text).insert(i, '&'));
}

// Qt skips those that were made before the first.
void OrderButtons(const QDialogButtonBox& box)
{
    QList<QAbstractButton*> buttons = box.buttons();
    std::ranges::sort(buttons, {}, [&box](QAbstractButton* button) { return box.layout()->indexOf(button); });
    for (qsizetype i = 1; i < buttons.size(); ++i)
        QWidget::setTabOrder(buttons[i - 1], buttons[i]);
}

// Qt keeps the folders selected that a typed path has led through, and Enter would open the first of them; for a path
// to another folder it disables "Open".
void FollowTypedPath(const QFileDialog& dialog)
{
    const auto* name = dialog.findChild<QLineEdit*>("fileNameEdit");
    auto* files = dialog.findChild<QListView*>("listView");
    const auto* buttons = dialog.findChild<QDialogButtonBox*>("buttonBox");
    if (!name || !files || !buttons)
        return;
    QObject::connect(name, &QLineEdit::textChanged, files, [files, buttons](const QString& path) {
        if (!path.contains('/'))
            return;
        files->clearSelection();
        if (QPushButton* open = buttons->button(QDialogButtonBox::Open); open && QFileInfo(path).isFile())
            open->setEnabled(true);
    });
}

void LookIntoNoFile(QFileDialog& dialog)
{
    static auto* const icons = new TPlainIcons("text-x-generic"); // folders that hang go on using them
    if (!dynamic_cast<TPlainIcons*>(dialog.iconProvider()))
        dialog.setIconProvider(icons);
}

// Qt ends a dialog when the thread has ended that reads its folders. While a volume doesn't answer, that is left to
// itself: it may hang on the volume's place in another folder too.
void LeaveHangingFolders(const QFileDialog& dialog)
{
    auto* const folders = dialog.findChild<QFileSystemModel*>();
    if (!folders)
        return;
    QObject::connect(&dialog, &QDialog::finished, folders, [folders] {
        const auto ask = [volumes = MountedVolumes()] {
            return std::ranges::count_if(volumes, [](const TVolume& volume) {
                struct statvfs facts; // which no cache answers
                return statvfs(QFile::encodeName(volume.Path).constData(), &facts) == 0;
            });
        };
        if (!RunBriefly(*qApp, ask, [folders](auto) { delete folders; }))
            folders->setParent(nullptr);
    });
}

// Has all of the window scroll that can't be made smaller.
void MakeScrollable(QWidget& window)
{
    const QPointer<QWidget> focused = window.focusWidget();
    auto* const area = new QScrollArea;
    area->setFrameShape(QFrame::NoFrame);
    area->setWidgetResizable(true);
    if (auto* form = qobject_cast<QMainWindow*>(&window)) {
        area->setWidget(form->takeCentralWidget());
        form->setCentralWidget(area);
    } else {
        auto* const content = new QWidget;
        content->setLayout(window.layout());
        area->setWidget(content);
        auto* const layout = new QVBoxLayout(&window);
        layout->setContentsMargins({});
        layout->addWidget(area);
    }
    area->show();
    window.setMinimumSize(0, 0);
    window.setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    window.layout()->activate();
    if (focused)
        focused->setFocus();
}

// Each is laid out for a usual screen. Qt alone gives none that wasn't resized more than two thirds of it. A message
// wraps its text to the screen only now, and has that size then.
void KeepOnScreen(QWidget& window)
{
    constexpr QSize FrameAndTitle(8, 32); // logical pixels
    if (window.windowFlags() & Qt::FramelessWindowHint || window.isFullScreen() || !window.layout()
        || qobject_cast<QMessageBox*>(&window))
        return;
    const QSize screen = window.screen()->availableSize(), room = screen - FrameAndTitle;
    const QSize least = window.minimumSizeHint().expandedTo(window.minimumSize());
    QSize wanted = (window.testAttribute(Qt::WA_Resized) ? window.size() : window.sizeHint()).expandedTo(least);
    if (least.boundedTo(room) != least) {
        MakeScrollable(window);
        const int bar = window.style()->pixelMetric(QStyle::PM_ScrollBarExtent);
        wanted += QSize(bar, bar);
    } else if (!qobject_cast<QDialog*>(&window)) {
        return; // it has the size that somebody gave it
    }
    if (!window.isMaximized() && wanted.boundedTo(screen * 2 / 3) != wanted)
        window.resize(wanted.boundedTo(room));
}

// On some desktops Qt's groups take the Enter and the Space that a field in them leaves to the dialog.
class TKeysThroughGroups : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject* group, QEvent* event) override
    {
        const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
        const bool isForField = isKey && !static_cast<QWidget*>(group)->hasFocus();
        if (isForField)
            event->ignore();
        return isForField;
    }
};

QWidget* FirstField(const QDialog& dialog)
{
    const auto isOne = [&dialog](const QWidget& widget) {
        return (widget.focusPolicy() & Qt::TabFocus) && widget.isEnabledTo(&dialog) && widget.isVisibleTo(&dialog);
    };
    QWidget* next = dialog.nextInFocusChain();
    while (next != &dialog && !isOne(*next))
        next = next->nextInFocusChain();
    return next;
}

// One that is kept would go on with its last button. Qt selects the text of the field that has the focus.
void BeginAnew(QDialog& dialog)
{
    constexpr char First[] = "firstFocus"; // where the dialog says so itself
    QWidget* const last = dialog.focusWidget();
    if (!dialog.property(First).isValid()) {
        dialog.setProperty(First, QVariant::fromValue(QPointer(last)));
        return;
    }
    if (last)
        last->clearFocus();
    const auto first = dialog.property(First).value<QPointer<QWidget>>();
    (first ? first.get() : FirstField(dialog))->setFocus();
}

} // namespace

void PrepareControl(QObject& control)
{
    if (auto* widget = qobject_cast<QWidget*>(&control);
        widget && widget->isWindow() && (qobject_cast<QDialog*>(widget) || qobject_cast<QMainWindow*>(widget)))
        KeepOnScreen(*widget);
    if (auto* dialog = qobject_cast<QDialog*>(&control); dialog && dialog->isWindow())
        BeginAnew(*dialog);
    if (auto* dialog = qobject_cast<QFileDialog*>(&control)) {
        LookIntoNoFile(*dialog);
        FollowTypedPath(*dialog);
        KeepChosenName(*dialog);
        DeleteToTrash(*dialog);
        LeaveHangingFolders(*dialog);
    }
    if (auto* widget = qobject_cast<QWidget*>(&control))
        PrepareComposing(*widget);
    if (const auto* box = qobject_cast<QDialogButtonBox*>(&control))
        OrderButtons(*box);
    if (qobject_cast<QGroupBox*>(&control)) {
        static auto* const keys = new TKeysThroughGroups(qApp);
        control.installEventFilter(keys); // once, however often it is shown
    }
    if (auto* button = qobject_cast<QPushButton*>(&control))
        GiveLetter(*button);
    else if (auto* tick = qobject_cast<QAbstractButton*>(&control); tick && !qobject_cast<QToolButton*>(tick))
        QMetaObject::invokeMethod( // there may be many: the other buttons come first
            tick, [tick] { GiveLetter(*tick); }, Qt::QueuedConnection);
}
