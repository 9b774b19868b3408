// A grid whose rows are fields of metadata.
#pragma once

#include "controls/widgets/PropertyGrid.h"
#include "suite/metadata/Fields.h"
#include "suite/metadata/MetadataEdit.h"

class TMetadataGrid : public TPropertyGrid
{
public:
    TMetadataGrid(const char* name, const QStringList& labels);

    void ShowRecord(const TIOParams& params, bool keepEdits);
    void TakeAsStored(); // what is typed
    void Edit(const TMetadataEdit& texts); // of the fields that are here and not edited since
    TMetadataEdit Cells() const;
    TMetadataEdit EditedCells() const; // with all of the position when a part of it is edited

    QStringList Position() const; // in the order of PositionLabels
    void EditPosition(const QStringList& texts);

private:
    QStringList fLabels;
    TFields fFields;
};

QStringList LabelsOf(std::span<const TField> fields);
