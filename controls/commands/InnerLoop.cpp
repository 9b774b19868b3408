#include "controls/commands/InnerLoop.h"

#include <QApplication>
#include <QMessageBox>

namespace {

TInnerLoop* Innermost = nullptr;
thread_local bool MustReturn = false; // what is being handled
bool IsAskingClose = false;

} // namespace

TInnerLoop::TInnerLoop(TKind kind)
    : fKind(kind)
    , fOuter(std::exchange(Innermost, this))
{
#ifdef SUITE_SANITIZE
    if (MustReturn)
        qFatal("An event loop is opened beneath a socket's event or a close.");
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

bool TInnerLoop::CloseQuestion()
{
    if (!Innermost || Innermost->fKind != Question)
        return true;
    if (QWidget* menu = QApplication::activePopupWidget())
        return menu->close();
    QWidget* const dialog = QApplication::activeModalWidget();
    return !dialog || dialog->close() || qobject_cast<QMessageBox*>(dialog);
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
