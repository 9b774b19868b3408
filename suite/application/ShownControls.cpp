#include "suite/application/ShownControls.h"

#include "controls/files/disk/Volumes.h"
#include "platform/BriefWork.h"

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
#include <QMenuBar>
#include <QPushButton>
#include <QScreen>
#include <QToolButton>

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

// Qt ends a dialog when the thread has ended that reads its folders. While a volume doesn't answer, that is left to
// itself: it may hang on the volume's place in another folder too.
void LeaveHangingFolders(const QFileDialog& dialog)
{
    auto* const folders = dialog.findChild<QFileSystemModel*>();
    if (!folders)
        return;
    QObject::connect(&dialog, &QDialog::finished, folders, [folders] {
        const auto ask = [] {
            return std::ranges::count_if(MountedVolumes(), [](const TVolume& volume) {
                struct statvfs facts; // which no cache answers
                return statvfs(QFile::encodeName(volume.Path).constData(), &facts) == 0;
            });
        };
        if (!RunBriefly(*qApp, ask, [folders](auto) { delete folders; }))
            folders->setParent(nullptr);
    });
}

// Each is laid out for a usual screen. Qt alone gives none that wasn't resized more than two thirds of it.
void KeepOnScreen(QDialog& dialog)
{
    constexpr QSize FrameAndTitle(8, 32); // logical pixels
    const bool isForWholeScreen = dialog.windowFlags() & Qt::FramelessWindowHint || dialog.windowState();
    const QSize screen = dialog.screen()->availableSize();
    const QSize wanted = dialog.testAttribute(Qt::WA_Resized) ? dialog.size() : dialog.sizeHint();
    if (!isForWholeScreen && wanted.boundedTo(screen * 2 / 3) != wanted)
        dialog.resize(wanted.boundedTo(screen - FrameAndTitle));
}

} // namespace

void PrepareControl(QObject& control)
{
    if (auto* dialog = qobject_cast<QDialog*>(&control); dialog && dialog->isWindow())
        KeepOnScreen(*dialog);
    if (const auto* dialog = qobject_cast<QFileDialog*>(&control)) {
        FollowTypedPath(*dialog);
        LeaveHangingFolders(*dialog);
    }
    if (const auto* box = qobject_cast<QDialogButtonBox*>(&control))
        OrderButtons(*box);
    if (auto* button = qobject_cast<QPushButton*>(&control))
        GiveLetter(*button);
    else if (auto* tick = qobject_cast<QAbstractButton*>(&control); tick && !qobject_cast<QToolButton*>(tick))
        QMetaObject::invokeMethod( // there may be many: the other buttons come first
            tick, [tick] { GiveLetter(*tick); }, Qt::QueuedConnection);
}
