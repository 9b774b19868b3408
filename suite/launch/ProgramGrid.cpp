#include "suite/launch/ProgramGrid.h"

#include "platform/TextFile.h"

#include <QFile>

namespace {

constexpr int MostColumns = 64, MostRows = 1000;

void KeepAside(const QString& fileName)
{
    QString aside = fileName + ".damaged";
    for (int number = 2; QFile::exists(aside); ++number)
        aside = fileName + ".damaged" + QString::number(number);
    QFile::rename(fileName, aside);
}

} // namespace

bool LoadGridFromFile(TProgramGrid& grid, const QString& fileName)
{
    QStringList lines;
    if (!IEReadTextFile(fileName, lines))
        return false;
    const int columns = lines.value(0).toInt(), rows = lines.value(1).toInt();
    if (columns < 1 || columns > MostColumns || rows < 1 || rows > MostRows) {
        KeepAside(fileName);
        return false;
    }
    const int rowCount = std::max(rows, grid.RowCount());
    grid.Columns.resize(std::max(columns, grid.ColCount()));
    for (QStringList& column : grid.Columns)
        column.resize(rowCount);
    for (int column = 0; column < columns; ++column)
        for (int row = 0; row < rows; ++row)
            grid.Columns[column][row] = lines.value(2 + column * rows + row);
    return true;
}

bool SaveGridToFile(const TProgramGrid& grid, const QString& fileName, QString* error)
{
    QStringList lines = { QString::number(grid.ColCount()), QString::number(grid.RowCount()) };
    for (const QStringList& column : grid.Columns)
        lines += column;
    return IEWriteTextFile(fileName, lines, te8Bit, error);
}

QString FileNameWithoutExtension(const QString& path)
{
    QString name = path.section('/', -1);
    const qsizetype dot = name.lastIndexOf('.');
    if (dot <= 0)
        return name;
    const QString extension = name.mid(dot);
    return name.remove(name.indexOf(extension), extension.size());
}
