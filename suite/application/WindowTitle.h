#pragma once

#include <QGuiApplication>
#include <QWidget>
#include <QWindow>

// For a caption that begins with the program's name, which Qt would add once more at its end.
inline void SetWholeWindowTitle(QWidget& window, const QString& title)
{
    const QString program = QGuiApplication::applicationDisplayName();
    QGuiApplication::setApplicationDisplayName(title);
    window.setWindowTitle(title);
    if (QWindow* shown = window.windowHandle()) // it may have been made anew under the same title
        shown->setTitle(title);
    QGuiApplication::setApplicationDisplayName(program);
}
