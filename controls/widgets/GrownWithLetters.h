#pragma once

#include <QScreen>
#include <QWidget>

// The size for a window that is this large with usual letters: larger ones would take the room of its pictures.
inline QSize GrownWithLetters(QSize usual, const QWidget& window)
{
    constexpr double UsualLine = 18;
    const QSize grown = usual * std::max(1.0, window.fontMetrics().height() / UsualLine);
    return grown.boundedTo(window.screen()->availableSize().expandedTo(usual));
}
