// What the low, wide pages of settings are made of.
#pragma once

#include "suite/options/OptionsWindow.h"

class QToolButton;

using TWidgets = std::vector<QWidget*>;

// Radio buttons that stand in the same one of these exclude each other.
QWidget* MakeRow(const TWidgets& widgets);
QWidget* MakeColumn(const TWidgets& widgets);

QWidget* Labelled(const QString& caption, QWidget* control);
template <typename T> QWidget* Labelled(T& option)
{
    return Labelled(option.Caption, MakeControl(option));
}

QWidget* MakeSettingsPage(const TWidgets& columns);
// The panel is shown while the box is checked, else the purpose of checking it.
QWidget* MakeSwitchedPage(TCheckOption& enable, const QString& purpose, QWidget* panel);
QToolButton* MakeTimeButton(TTextOption& unit); // "Seconds", "Minutes" or "Hours"
QWidget* EnabledWhile(QWidget* control, const TOptionGroup& options, const std::function<bool()>& condition);
