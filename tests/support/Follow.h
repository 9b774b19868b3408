// Files that a command holds, once it does: a window doesn't wait for that.
#pragma once

#include "controls/commands/FollowedFiles.h"

#include <future>

inline std::shared_ptr<const TFollowedFiles> Follow(const QStringList& paths)
{
    return std::async(std::launch::async, [&] { return std::make_shared<const TFollowedFiles>(paths); }).get();
}
