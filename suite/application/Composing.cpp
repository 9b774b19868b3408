#include "suite/application/Composing.h"

#include <QAbstractItemView>
#include <QAbstractNativeEventFilter>
#include <QApplication>
#include <QCompleter>
#include <QInputMethod>
#include <QKeyEvent>
#include <QLineEdit>
#include <QScopedValueRollback>
#include <QWindow>

#include <xcb/xcb.h>

namespace {

// A click ends what is open, also one on a button that takes no keys from the field, and so do windows that close or
// come up. Some input methods then tell it again, perhaps to the next field, and also what was taken back.
class TOpenText : public QObject, public QAbstractNativeEventFilter
{
public:
    using QObject::QObject;

    static void End(const QString& kept)
    {
        QObject* const field = QGuiApplication::focusObject();
        const QString ended = Open;
        if (ended.isEmpty() || !field)
            return;
        QInputMethodEvent end;
        end.setCommitString(kept);
        QCoreApplication::sendEvent(field, &end);
        Ended = ended;
        QGuiApplication::inputMethod()->reset();
    }

    // X tells at once that the keys go to another program, Qt when the input method has already forgotten all.
    bool nativeEventFilter(const QByteArray& kind, void* message, qintptr*) override
    {
        constexpr int WithoutSender = 0x7f;
        if (kind == "xcb_generic_event_t"
            && (static_cast<xcb_generic_event_t*>(message)->response_type & WithoutSender) == XCB_FOCUS_OUT)
            End(Open);
        return false;
    }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        const QEvent::Type type = event->type();
        const auto* const clicked = type == QEvent::MouseButtonPress ? qobject_cast<QWindow*>(receiver) : nullptr;
        const auto* const closed = type == QEvent::Close ? qobject_cast<QWidget*>(receiver) : nullptr;
        const bool leaves = type == QEvent::FocusAboutToChange;
        if ((clicked && clicked->type() != Qt::ToolTip) || leaves
            || (closed && closed->isAncestorOf(QApplication::focusWidget())))
            End(Open);
        if ((clicked || leaves || type == QEvent::KeyPress) && std::exchange(IsTakenBack, false))
            QGuiApplication::inputMethod()->reset();
        if (type != QEvent::InputMethod || receiver != QGuiApplication::focusObject()) // but what that hands on
            return false;
        const auto& typed = *static_cast<QInputMethodEvent*>(event);
        const bool isToldAgain = !Ended.isEmpty() && typed.preeditString().isEmpty() && typed.commitString() == Ended;
        const bool isEmpty = typed.preeditString().isEmpty() && typed.commitString().isEmpty();
        IsTakenBack = isEmpty && (IsTakenBack || !Open.isEmpty()); // unless it is told as a whole now
        Open = typed.preeditString();
        if (!Open.isEmpty())
            Ended.clear();
        return isToldAgain;
    }

private:
    static inline QString Open, Ended;
    static inline bool IsTakenBack = false;
};

// Qt ends it late there, with the next command, and then takes it for the beginning of another file's name. A letter
// with an accent is whole at once: until then only the accent is shown.
class TOnlyWholeLetters : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() != QEvent::InputMethod)
            return false;
        const auto& typed = *static_cast<const QInputMethodEvent*>(event);
        if (!typed.preeditString().isEmpty())
            fShown = typed.preeditString();
        if (typed.commitString().isEmpty())
            return true;
        const auto isReadable = [](QChar c) { return c.isLetter() && c.category() != QChar::Letter_Modifier; };
        return std::ranges::any_of(std::exchange(fShown, {}), isReadable);
    }

private:
    QString fShown;
};

// A list of proposals that takes the keys from its field ends what is composed there whenever it comes or goes. This
// one leaves them there, and is handed those that choose from it.
class TProposalsBeside : public QObject
{
public:
    explicit TProposalsBeside(const QLineEdit& field)
        : QObject(field.completer()->popup())
        , fField(field)
        , fList(*field.completer()->popup())
    {
        fList.setWindowFlags(Qt::ToolTip);
        fList.installEventFilter(this);
        connect(qApp, &QApplication::focusChanged, &fList, &QWidget::hide);
        connect(&fList, &QAbstractItemView::pressed, [] { TOpenText::End({}); }); // one takes the place of all
    }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        if (watched == &fList && event->type() == QEvent::Show) {
            fList.windowHandle()->setTransientParent(fField.window()->windowHandle()); // else a dialog would block it
            qApp->installEventFilter(this);
        } else if (watched == &fList && event->type() == QEvent::Hide) {
            qApp->removeEventFilter(this);
        }
        const bool isClickBeside =
            event->type() == QEvent::MouseButtonPress && watched->isWindowType() && watched != fList.windowHandle();
        if (isClickBeside || (event->type() == QEvent::Move && watched == fField.window()))
            fList.hide();
        const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
        return isClickBeside // which closes the list, and does nothing else
            || (isKey && watched == QApplication::focusWidget() && Choose(static_cast<QKeyEvent&>(*event)));
    }

private:
    bool Choose(QKeyEvent& key)
    {
        static constexpr int Chooses[] = { Qt::Key_Up, Qt::Key_Down, Qt::Key_PageUp, Qt::Key_PageDown, Qt::Key_Return,
            Qt::Key_Enter, Qt::Key_Escape, Qt::Key_Tab, Qt::Key_Backtab };
        if (fIsChoosing || !fList.isVisible() || std::ranges::find(Chooses, key.key()) == std::end(Chooses))
            return false;
        const QScopedValueRollback choosing(fIsChoosing, true);
        if (key.type() == QEvent::KeyPress)
            QCoreApplication::sendEvent(&fList, &key);
        key.accept(); // else the dialog gets it, too
        return true;
    }

    const QLineEdit& fField;
    QAbstractItemView& fList;
    bool fIsChoosing = false;
};

} // namespace

void KeepComposedText(QApplication& application)
{
    auto* const text = new TOpenText(&application);
    application.installEventFilter(text);
    application.installNativeEventFilter(text);
}

void PrepareComposing(QWidget& control)
{
    constexpr char IsPrepared[] = "proposesBeside";
    if (auto* const list = qobject_cast<QAbstractItemView*>(&control);
        list && !list->isWindow() && !(list->editTriggers() & QAbstractItemView::AnyKeyPressed)) {
        static auto* const filter = new TOnlyWholeLetters(qApp);
        list->installEventFilter(filter); // once, however often it is shown
    }
    auto* const field = qobject_cast<QLineEdit*>(&control);
    const QCompleter* const completer = field ? field->completer() : nullptr;
    if (!completer || completer->completionMode() != QCompleter::PopupCompletion || completer->parent() == field
        || field->property(IsPrepared).isValid())
        return;
    field->setProperty(IsPrepared, true);
    new TProposalsBeside(*field);
}
