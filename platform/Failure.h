#pragma once

#include <QString>

#include <stdexcept>

// Ends the command that runs. `reason` is shown to the user.
[[noreturn]] inline void Fail(const QString& reason)
{
    throw std::runtime_error(reason.toStdString());
}
