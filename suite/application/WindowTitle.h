#pragma once

#include <QGuiApplication>
#include <QWidget>

// For a caption that begins with the program's name, which Qt would add once more at its end.
inline void SetWholeWindowTitle(QWidget& window, const QString& title)
{
    const QString program = QGuiApplication::applicationDisplayName();
    QGuiApplication::setApplicationDisplayName(title);
    window.setWindowTitle(title);
    QGuiApplication::setApplicationDisplayName(program);
}
