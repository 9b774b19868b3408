// Runs a transfer in the background, shows how far it is, and asks what to do where a name is taken.
#pragma once

#include "controls/files/transfer/FileTransfer.h"

class QWidget;

// Told by the transfers that start from now on of each file that they delete for good, on their threads.
void SetDeletionListener(const std::function<void(const QString& path)>& listener);

// The files themselves are meant, whatever they are called when their turn comes. `done` is called at the end, however
// much has succeeded; `undone` gets those that failed or were stopped, if there are any.
void StartTransfer(QWidget* window, TFileTransfer::TKind kind, std::shared_ptr<const TFollowedFiles> sources,
    const QString& folder, std::function<void()> done = {},
    std::function<void(const TFollowedFiles& files)> undone = {});
void StartTransfer(QWidget* window, TFileTransfer::TKind kind, const QStringList& sources, const QString& folder,
    std::function<void()> done = {});

// Before the question whether to delete them for good: what is there is noted beside it, once earlier commands are done
// with them. The answer goes to what this returns, and nothing that comes, changes or moves meanwhile is deleted.
[[nodiscard]] std::function<void(bool agreed)> PrepareDeletion(
    QWidget* window, std::shared_ptr<const TFollowedFiles> sources, std::function<void()> done);

// Whoever gives files a star, label, text or name, or moves them, keeps them: when the trash refuses them, or has done
// so, they aren't asked about.
void KeepRefused(const QStringList& paths);
