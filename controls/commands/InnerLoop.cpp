#include "controls/commands/InnerLoop.h"

#include <QApplication>
#include <QDialog>
#include <QThread>

namespace {

TInnerLoop* Innermost = nullptr;
int QuestionsAsked = 0;
thread_local bool MustReturn = false; // what is being handled
bool IsAskingClose = false;

} // namespace

TInnerLoop::TInnerLoop(TKind kind, std::function<void()> stop)
    : fKind(kind)
    , fStop(std::move(stop))
    , fOuter(std::exchange(Innermost, this))
{
    QuestionsAsked += kind == Question;
#ifdef SUITE_SANITIZE
    if (MustReturn)
        qFatal("An event loop is opened beneath a socket's event or a close.");
    if (QThread::currentThread() != qApp->thread())
        qFatal("The user is asked by work. Ask before it begins.");
#endif
}

TInnerLoop::~TInnerLoop()
{
    Innermost = fOuter;
}

bool TInnerLoop::IsOpen()
{
    return Innermost;
}

bool TInnerLoop::EndInnermost()
{
    for (const TInnerLoop* loop = Innermost; loop && loop->fKind == Work; loop = loop->fOuter)
        if (loop->fStop)
            loop->fStop();
    if (!Innermost || Innermost->fKind != Question)
        return true;
    if (QWidget* menu = QApplication::activePopupWidget())
        return menu->close();
    const int asked = QuestionsAsked;
    QWidget* const dialog = QApplication::activeModalWidget();
    return !dialog || dialog->close() || QuestionsAsked == asked;
}

QScopedValueRollback<bool> TInnerLoop::Handling(const QEvent& event)
{
    const bool isDelicate = event.type() == QEvent::SockAct || event.type() == QEvent::Close;
    return QScopedValueRollback(MustReturn, MustReturn || isDelicate);
}

TAskingClose::TAskingClose()
    : fMustReturn(MustReturn, false)
    , fIsOpen(IsAskingClose, true)
{ }

bool TAskingClose::IsOpen()
{
    return IsAskingClose;
}

int WaitForAnswer(QDialog& dialog)
{
    return WaitForAnswer([&] { return dialog.exec(); });
}
