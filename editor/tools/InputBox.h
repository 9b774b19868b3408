// A box that asks for one line and starts empty. No answer: it was cancelled.
#pragma once

#include <QString>

#include <optional>

class QWidget;

std::optional<QString> AskText(QWidget& window, const QString& title, const QString& prompt);
std::optional<int> AskNumber(QWidget& window, const QString& title, const QString& prompt, int ifEmpty); // text is 0
