// Files that a command has identified, however slow the disk is: a window doesn't wait for that.
#pragma once

#include "controls/commands/FollowedFiles.h"
#include "controls/commands/MovedFiles.h"

#include <QCoreApplication>

#include <future>

// As those that a list shows: what others rename there is followed.
class TShownFolders
{
public:
    explicit TShownFolders(const QStringList& folders)
    {
        (void)MovedFiles().Count();
        QCoreApplication::processEvents(); // it listens to the system now
        for (const QString& folder : folders)
            fWatched.Add(folder);
    }

private:
    TWatchedFolders fWatched;
};

inline std::shared_ptr<const TFollowedFiles> Follow(const QStringList& paths)
{
    return std::async(std::launch::async, [&] { return std::make_shared<const TFollowedFiles>(paths); }).get();
}
