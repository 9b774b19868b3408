#include "viewer/info/MetadataGrid.h"

TMetadataGrid::TMetadataGrid(const char* name, const QStringList& labels)
    : TPropertyGrid(name, tr("Property name"))
    , fLabels(labels)
{
    SetLabels(labels);
    for (int row = 0; row < rowCount(); row++) {
        fFields.push_back(&FieldOf(labels[row]));
        if (IsLongText(labels[row]))
            SetTall(row);
        if (labels[row].endsWith("Keywords"))
            SetHint(row, tr("(separated by \";\")"));
    }
}

void TMetadataGrid::ShowRecord(const TIOParams& params, bool keepEdits)
{
    if (!keepEdits) // else any change in the folder would end the typing
        EndEditing();
    for (int row = 0; const TField* field : fFields)
        keepEdits ? SetStoredValue(row++, field->Cell(params)) : SetValue(row++, field->Cell(params));
}

void TMetadataGrid::TakeAsStored()
{
    for (int row = 0; row < rowCount(); row++)
        SetValue(row, Value(row));
    Q_EMIT Edited();
}

void TMetadataGrid::Edit(const TMetadataEdit& texts)
{
    EndEditing();
    for (int row = 0; row < rowCount(); row++)
        if (const auto typed = texts.find(Label(row)); typed != texts.end() && !IsEdited(row))
            EditValue(row, typed->second);
}

TMetadataEdit TMetadataGrid::Cells() const
{
    TMetadataEdit cells;
    for (int row = 0; row < rowCount(); row++)
        cells[Label(row)] = Value(row);
    return cells;
}

TMetadataEdit TMetadataGrid::EditedCells() const
{
    TMetadataEdit cells;
    for (int row = 0; row < rowCount(); row++)
        if (IsEdited(row))
            cells[Label(row)] = Value(row);
    if (std::ranges::any_of(PositionLabels(), [&](const QString& label) { return cells.contains(label); }))
        for (const QString& label : PositionLabels())
            cells[label] = Value(int(fLabels.indexOf(label)));
    return cells;
}

QStringList TMetadataGrid::Position() const
{
    QStringList texts;
    for (const QString& label : PositionLabels())
        texts += Value(int(fLabels.indexOf(label))).trimmed();
    return texts;
}

void TMetadataGrid::EditPosition(const QStringList& texts)
{
    EndEditing();
    const int first = int(fLabels.indexOf(PositionLabels().first()));
    for (int i = 0; i < texts.size(); i++)
        EditValue(first + i, texts[i]);
    scrollToItem(item(first, 1), PositionAtTop);
}

QStringList LabelsOf(std::span<const TField> fields)
{
    QStringList labels;
    for (const TField& field : fields)
        labels += field.Label;
    return labels;
}
