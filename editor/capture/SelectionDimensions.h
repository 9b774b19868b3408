#pragma once

#include <QSize>

#include <optional>

class QWidget;

std::optional<QSize> AskSelectionDimensions(QWidget* window); // of the box to capture; nothing: cancelled
