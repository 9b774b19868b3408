// Writes one set of EXIF and IPTC values into many JPEG files. What was typed stays from one opening to the next.
#pragma once

#include "suite/metadata/MetadataEdit.h"
#include "viewer/batch/SelectedFilesForm.h"

class QStringListModel;
class QTabWidget;
class QTreeView;
class TMetadataGrid;

class TSetImageInfoForm : public TSelectedFilesForm
{
    Q_OBJECT
public:
    explicit TSetImageInfoForm(QWidget* parent);

    QStringList Execute(const QList<TFile>& files); // answers the files that were written

private:
    void SetEditing(bool editing) override;
    void ShowPaths(const QStringList& paths) override;
    void ShowCounts();
    void PickupImageGeoInfoClick();
    void GoandSaveEXIFIPTCInfoClick();
    bool ConfirmWriting(TMetadataEdit& edit); // takes the empty cells out if the user wants that

    QTabWidget* fTopPanel;
    TMetadataGrid* fExif;
    TMetadataGrid* fIptc;
    QStringListModel* fFiles;
    QTreeView* fFileList;
    QPushButton* fGoandSaveEXIFIPTCInfo;
    QPushButton* fPickupImageGeoInfo;
};
