// The desktop's file manager, through org.freedesktop.FileManager1. Nothing here waits for it.
#pragma once

#include <QStringList>

#include <functional>

class QObject;

// `otherwise` runs when no file manager takes it, as long as `context` lives.
void ExploreFolder(const QString& folder, QObject* context, const std::function<void()>& otherwise);
void ShowItemProperties(const QStringList& paths, QObject* context, const std::function<void()>& otherwise);
