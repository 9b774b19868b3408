// A table of outside programs, and its file: the number of columns, the number of rows, then a line for each cell,
// column by column.
#pragma once

#include <QStringList>

enum TProgramColumn : uint8_t { pcName, pcPath, pcParameters };

struct TProgramGrid
{
    QList<QStringList> Columns; // equally long; row 0 holds the headers

    int ColCount() const { return int(Columns.size()); }
    int RowCount() const { return int(Columns.value(0).size()); }
};

// The grid grows to the size that the file names, but never shrinks. False, and the grid is as it was, when the file is
// missing or damaged; a damaged one is renamed, so that the next save doesn't replace it.
bool LoadGridFromFile(TProgramGrid& grid, const QString& fileName);
[[nodiscard]] bool SaveGridToFile(const TProgramGrid& grid, const QString& fileName, QString* error = nullptr);

QString FileNameWithoutExtension(const QString& path);
