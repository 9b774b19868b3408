// "The selected files", for commands that work on them in whatever window: a file list, the full view, a list of
// favorites or of search results. A group of commands takes this and the window's TCommands, and never knows the form:
//
//     TMailCommands::TMailCommands(TCommands& commands, TSelectedFiles& files)
//     {
//         commands.Add({ "EmailSelected1", tr("Email Selected"), "mail-send", {},
//             [&] { Mail(&commands.Window(), files.SelectedPaths()); }, [&] { return files.SelectedCount() > 0; } });
//     }
//
// The window updates its commands when the selection changes.
#pragma once

#include "platform/FileId.h"

#include <QStringList>

class TSelectedFiles
{
public:
    virtual ~TSelectedFiles() = default;

    virtual QStringList SelectedPaths() const = 0; // in the order shown; folders too
    // The same, for whoever changes them: those that were listed, not what has their names by now.
    virtual QList<TFile> SelectedFiles() const;
    // Conditions ask these two, so a long list answers them without making all paths.
    virtual int SelectedCount() const { return int(SelectedPaths().size()); }
    virtual QString SelectedPath() const { return SelectedPaths().value(0); } // the first; empty when there is none
    virtual qint64 SelectionSize() const; // in bytes
    virtual QString ShownFolder() const; // that of the first, unless the window shows one

    virtual void FilesChanged(const QStringList& /*paths*/) { } // a command has written, renamed or removed them

    // By the name of the first.
    bool IsImageSelected() const;
    bool IsVideoSelected() const;
};
