// Other programs. Arguments never pass through a shell, and nothing started here ends with this program.
#pragma once

#include <QStringList>

#include <functional>
#include <optional>

class QObject;

// Returns at once. `failed` runs when the program can't be started or ends with an error, `done` when it ends well, as
// long as `context` lives.
void StartAndWatch(
    const QString& program, const QStringList& arguments, QObject* context, const std::function<void()>& failed,
    const std::function<void()>& done = [] {});

// An absolute path or an address, in the program that the desktop has for it.
void OpenWithDesktop(const QString& pathOrAddress, QObject* context, const std::function<void()>& failed);

// For tools that answer at once: what it wrote, or nothing when it failed or took more than a few seconds.
std::optional<QString> RunTool(const QString& program, const QStringList& arguments);
