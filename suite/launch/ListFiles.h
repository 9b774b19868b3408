// Lists of pictures that the user keeps in ".vfl" files. An entry is a path, or a line of a custom show: a path with
// further fields behind "|".
#pragma once

#include "controls/commands/MovedFiles.h"

class QWidget;

inline const QString FavoritesFilter = QStringLiteral("Favorites (*.VFL)");

QString ListEntryPath(const QString& entry);
QStringList ListEntryPaths(QStringList entries);
QStringList FollowedEntries(const QStringList& entries, const TFileMoves& moves); // as NewPaths has it

// In the order of the locale, ignoring case. Entries that differ in case alone are one, unless they name two files.
QStringList SortedWithoutDuplicates(QStringList entries);

// These throw std::runtime_error with the reason.
// Without empty lines, and without web addresses, which would be fetched; the window's user is told of these.
QStringList ReadListFile(const QString& path, QWidget* window = nullptr);
QStringList LoadListFile(QWidget& window, const QString& title, const QString& filter = FavoritesFilter); // asks which
bool SaveListFile( // false: the user has chosen no file
    QWidget& window, const QString& title, const QStringList& entries, const QString& filter = FavoritesFilter);
