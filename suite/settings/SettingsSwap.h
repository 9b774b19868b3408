// Replaces several settings files as one. What they are to become is first written into a journal; should the program
// be killed after that, the next program that starts completes the work before it reads any settings. The disk's room
// for the way back is taken first.
#pragma once

#include <QString>

#include <map>
#include <optional>

using TSettingsFiles = std::map<QString, std::optional<QByteArray>>; // by name; nothing: there is no such file

// These throw std::runtime_error, and the files are then as they were.
TSettingsFiles ReadSettingsFiles(const QString& folder, const QStringList& names);
void ReplaceSettingsFiles(const TSettingsFiles& files);

void CompleteSettingsSwap();
