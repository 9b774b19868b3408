#include "suite/application/Keys.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDeadlineTimer>
#include <QDialog>
#include <QMenu>
#include <QMessageBox>
#include <QRadioButton>

namespace {

constexpr quint64 FastestFinger = 10; // milliseconds in which none lets a key go and presses it again
constexpr qint64 Late = 50; // milliseconds: the next repetition is there too

struct TRepeatedKey : QKeyEvent
{
    explicit TRepeatedKey(const QKeyEvent& event)
        : QKeyEvent(event)
    {
        m_autoRepeat = true;
    }
};

bool CanBeChosen(const QAction& entry)
{
    return entry.isVisible() && entry.isEnabled() && !entry.isSeparator();
}

// Qt's own search always begins at the top, and knows no underlined letters.
bool GoToNextEntry(QMenu& menu, const QString& letter)
{
    const auto begins = [&letter](const QAction* entry) {
        return entry && CanBeChosen(*entry)
            && QAction(entry->text()).iconText().startsWith(letter, Qt::CaseInsensitive);
    };
    const QList<QAction*> entries = menu.actions();
    const QKeySequence underlined(Qt::ALT | Qt::Key(letter.at(0).toUpper().unicode()));
    const auto isUnderlined = [&underlined](const QAction* entry) {
        return CanBeChosen(*entry) && QKeySequence::mnemonic(entry->text()) == underlined;
    };
    if (std::ranges::any_of(entries, isUnderlined) || std::ranges::none_of(entries, begins))
        return false;
    for (qsizetype steps = entries.size(); steps > 0; --steps) { // as by hand: it scrolls, and opens no submenu
        QKeyEvent down(QEvent::KeyPress, Qt::Key_Down, Qt::NoModifier);
        QApplication::sendEvent(&menu, &down);
        if (begins(menu.activeAction()))
            break;
    }
    return true;
}

// It needn't be a window: what work asks stands in that of somebody else.
template <typename TDialog> bool IsWithin(const QObject* receiver)
{
    while (receiver && !qobject_cast<const TDialog*>(receiver))
        receiver = receiver->parent();
    return receiver;
}

// Qt presses the button whose underlined letter is typed without Alt, though it was meant for what was there before.
bool IsTypedIntoMessage(const QObject& receiver, const QKeyEvent& event)
{
    const QString text = event.text().trimmed();
    return !text.isEmpty() && text[0].isPrint() && IsWithin<QMessageBox>(&receiver);
}

// Enter is for the default button, as in a dialog's text fields. On some desktops Qt would tick, or open the list.
bool PassToDialog(const QWidget& control, const QKeyEvent& event)
{
    QWidget* const parent = control.parentWidget();
    const bool editsCell = parent && qobject_cast<QAbstractItemView*>(parent->parentWidget());
    if (editsCell || !IsWithin<QDialog>(&control))
        return false;
    const std::unique_ptr<QEvent> passed(event.clone());
    QApplication::sendEvent(parent, passed.get());
    return true;
}

// By the place of the key, whatever is written there.
QAction* CommandOfDigit(const QKeyEvent& event)
{
    constexpr quint32 First = 10, Last = 19; // of the upper row, from 1 to 0, on X and Wayland
    const quint32 place = event.nativeScanCode();
    const Qt::KeyboardModifiers with = event.modifiers() & (Qt::ControlModifier | Qt::ShiftModifier | Qt::AltModifier);
    const QWidget* const window = QApplication::activeWindow();
    if (!window || !(with & Qt::ControlModifier) || place < First || place > Last || QApplication::activePopupWidget())
        return nullptr;
    QList<QAction*> commands = window->actions();
    if (const QWidget* owner = window->parentWidget(); owner && window->windowType() == Qt::Tool)
        commands += owner->window()->actions();
    const QKeySequence keys(with | Qt::Key(Qt::Key_0 + (place - First + 1) % 10));
    const auto found = std::ranges::find_if(commands,
        [&keys](const QAction* command) { return command->isEnabled() && command->shortcuts().contains(keys); });
    return found == commands.end() ? nullptr : *found;
}

} // namespace

bool HandleOrdinaryKey(QObject& receiver, const QKeyEvent& event)
{
    if (event.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier))
        return false;
    if (IsTypedIntoMessage(receiver, event))
        return true;
    auto* button = qobject_cast<QAbstractButton*>(&receiver);
    const auto* list = qobject_cast<QComboBox*>(&receiver);
    const bool ticks = qobject_cast<QCheckBox*>(button) || qobject_cast<QRadioButton*>(button)
        || (button && button->isCheckable() && qobject_cast<QDialog*>(button->window()));
    const bool isEnter = event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
    if (isEnter && (ticks || (list && !list->isEditable())))
        return PassToDialog(static_cast<QWidget&>(receiver), event);
    if (isEnter && button) {
        if (!event.isAutoRepeat())
            button->click();
        return true;
    }
    auto* menu = qobject_cast<QMenu*>(&receiver);
    return menu && event.text().size() == 1 && event.text().at(0).isLetterOrNumber()
        && GoToNextEntry(*menu, event.text());
}

bool IsShiftedDigit(const QKeyEvent& event)
{
    constexpr Qt::KeyboardModifiers Both = Qt::ControlModifier | Qt::ShiftModifier;
    return (event.modifiers() & (Both | Qt::KeypadModifier)) == Both && event.key() >= Qt::Key_0
        && event.key() <= Qt::Key_9 && CommandOfDigit(event);
}

bool HandleDigit(const QKeyEvent& event)
{
    QAction* const command = CommandOfDigit(event);
    if (command && (!event.isAutoRepeat() || command->autoRepeat()))
        command->trigger();
    return command;
}

std::unique_ptr<QKeyEvent> THeldKey::Marked(const QEvent& event)
{
    const bool released = event.type() == QEvent::KeyRelease;
    if (!released && event.type() != QEvent::KeyPress && event.type() != QEvent::ShortcutOverride)
        return {};
    const auto& key = static_cast<const QKeyEvent&>(event);
    if (released && !key.isAutoRepeat()) {
        fKey = key.key();
        fReleased = key.timestamp();
    }
    if (released)
        return {};
    const bool isHeld = key.key() == fKey && fReleased > 0 && key.timestamp() - fReleased <= FastestFinger;
    fRepeats = isHeld || key.isAutoRepeat();
    const bool isOnItsWay = std::exchange(fPressed, key.timestamp()) == key.timestamp() && fRepeats;
    if (!isOnItsWay) // through the widgets
        NoteDelay();
    return isHeld && !key.isAutoRepeat() ? std::make_unique<TRepeatedKey>(key) : nullptr;
}

// The desktop's clock isn't ours: what counts is the shortest way of a key to us since this one is held.
void THeldKey::NoteDelay()
{
    const qint64 way = QDeadlineTimer::current().deadline() - qint64(fPressed);
    fShortestWay = fRepeats ? std::min(fShortestWay, way) : way;
    fIsLate = way > fShortestWay + Late;
}

bool THeldKey::IsDone(const QObject& receiver, const QEvent& event) const
{
    if ((event.type() == QEvent::Shortcut || event.type() == QEvent::KeyPress) && fIsLate)
        return true;
    const auto* command = event.type() == QEvent::Shortcut ? qobject_cast<const QAction*>(&receiver) : nullptr;
    return command && fRepeats && !command->autoRepeat();
}
