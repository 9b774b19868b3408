// The main commands of the show in a small window that stays above all others.
#pragma once

#include "controls/commands/Commands.h"

#include <QWidget>

class TShow;
class TStatusPanel;
struct TCarrowbyOptions;

class TControlBoxForm : public QWidget
{
    Q_OBJECT
public:
    TControlBoxForm(TCommands& commands, TCarrowbyOptions& options, const TShow& show); // adds "ControlBoxMenu"

    void Toggle();
    void SetStatus(const QString& text, const QString& hint);

private:
    void AddMoreMenu(TCommands& commands, const TShow& show);
    void ShowtheNextImageAfter1Click();
    bool InputBoxAboveControlBox(const QString& caption, const QString& prompt, QString& text);

    TCarrowbyOptions& fOptions;
    TStatusPanel* fStatus;
};
