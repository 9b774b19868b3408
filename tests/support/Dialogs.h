// Plays the user of modal dialogs.
#pragma once

#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QTimer>

#include <gtest/gtest.h>

// Runs `act` as soon as the dialog of this object name is on top. One that `act` leaves open is cancelled.
inline void WhenShown(const QString& name, std::function<void(QDialog&)> act)
{
    auto* watch = new QTimer(qApp);
    watch->callOnTimeout([=] {
        auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        if (!dialog || dialog->objectName() != name)
            return;
        watch->stop();
        act(*dialog);
        if (dialog->isVisible())
            dialog->reject();
    });
    watch->start(5);
}

// What others do while the next dialog is open.
struct TOthers : QObject
{
    TOthers() { qApp->installEventFilter(this); }
    bool eventFilter(QObject* object, QEvent* event) override
    {
        if (event->type() == QEvent::Show && qobject_cast<QDialog*>(object) && Act)
            std::exchange(Act, nullptr)();
        return false;
    }
    std::function<void()> Act;
};

template <class T> T& Control(const QWidget& window, const char* name)
{
    T* const control = window.findChild<T*>(name);
    if (!control)
        throw std::runtime_error(std::string("No control ") + name);
    return *control;
}

inline void Pick(const QWidget& window, const char* name, const QString& textStart)
{
    auto& list = Control<QComboBox>(window, name);
    const int index = list.findText(textStart, Qt::MatchStartsWith);
    ASSERT_GE(index, 0) << qPrintable(textStart);
    list.setCurrentIndex(index);
    Q_EMIT list.activated(index);
}
