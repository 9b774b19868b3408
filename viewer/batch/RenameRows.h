// The present and the new names of files. The new ones are built beside the window, so painting reads no file.
#pragma once

#include "platform/BackgroundWork.h"
#include "viewer/batch/NameBuilder.h"

#include <QAbstractTableModel>

class TRenameRows : public QAbstractTableModel
{
public:
    using QAbstractTableModel::QAbstractTableModel;

    void SetPaths(const QStringList& paths);
    void SetMask(const TNameMask& mask);
    QString NewName(int row) const { return fNewNames.value(row); } // empty until it is built
    bool HasSameNames() const;

    int rowCount(const QModelIndex& parent) const override { return parent.isValid() ? 0 : int(fPaths.size()); }
    int columnCount(const QModelIndex&) const override { return 2; }
    QVariant data(const QModelIndex& index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    void TakeNames(int first, const QStringList& names);

    QStringList fPaths, fNewNames;
    TBackgroundWork fBuilding;
};
