// The button " Copy / Move / Delete" with its menu, for windows whose files lie in any folders.
#pragma once

#include "controls/commands/Commands.h"
#include "platform/FileId.h"

struct TCopyMoveDelete
{
    QByteArray Number; // ends the names: "CopyMoveDeleteButton", "CopyAllTo", "MoveAllTo" and "DeleteAll"
    QString Hint;
    QString DeleteQuestion;
    std::function<QList<TFile>()> Files;
    TCondition Enabled = {};
    std::function<void(const QStringList& paths)> OnGone = {}; // those that were moved, by their new names, or deleted
};

void AddCopyMoveDeleteMenu(TCommands& commands, const TCopyMoveDelete& files);

// A warning with Yes and No, of which No is the default.
[[nodiscard]] bool AskYesOrNo(QWidget& window, const QString& title, const QString& question, const QStringList& paths);
