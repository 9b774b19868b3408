// Plays the left mouse button over a widget.
#pragma once

#include <QApplication>
#include <QMouseEvent>
#include <QWidget>

struct TMouse
{
    QWidget* Over = nullptr;
    Qt::KeyboardModifiers Keys = {};

    void Send(QEvent::Type type, QPoint at, bool isHeld = true) const
    {
        QMouseEvent event(type, at, Over->mapToGlobal(at), type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
            isHeld ? Qt::LeftButton : Qt::NoButton, Keys);
        QApplication::sendEvent(Over, &event);
    }
    void Hover(QPoint at) const { Send(QEvent::MouseMove, at, false); }
    void Hold(const QList<QPoint>& way) const
    {
        Send(QEvent::MouseButtonPress, way.first());
        for (const QPoint at : way)
            Send(QEvent::MouseMove, at);
    }
    void Release(QPoint at) const { Send(QEvent::MouseButtonRelease, at, false); }
    void Drag(const QList<QPoint>& way) const
    {
        Hold(way);
        Release(way.last());
    }
    void Click(QPoint at) const { Drag({ at }); }
    void DoubleClick(QPoint at) const
    {
        Click(at);
        Send(QEvent::MouseButtonDblClick, at);
        Release(at);
    }
};
