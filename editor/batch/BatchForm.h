// The dialog in which a batch is described. It keeps its values until the program ends.
#pragma once

#include "editor/batch/BatchActions.h"

class TEntryList;

class TBatchForm : public TEditorDialog
{
public:
    explicit TBatchForm(QWidget* window);

    void FollowDocuments(bool anyIsOpen); // chooses the source
    std::optional<TBatchJob> Execute(bool hasDocuments);

    void SetSourcePath(const QString& path); // a folder or a favorites list, as the source says

    void accept() override; // not with an action that would change nothing, or was forgotten

private:
    void AddSourceRow();
    void AddActionsRow();
    void AddDestination();
    QWidget* MakeCompressionGroup();

    void BrowseSource();
    void Reload();
    void BrowseDestination();
    void SetDestination(const QString& text);
    void AddAction();
    void RemoveActions();
    void OkButtonStatus();

    TBatchAction ListedAction(int row) const;
    bool IsLossless() const;
    TBatchJob Job() const;
    TBatchOutput Output() const;

    TListOption fMode { &fValues, "GoWithRadioGroup", tr("Go With:"), bmActions,
        { tr("Actions"), tr("Actions+Converting"), tr("Converting") }, { .Hint = tr("Batch Type Selection") } };
    TListOption fSource { &fValues, "SourceComboBox1", tr("Source"), bsOpenedFiles,
        { tr("Opened Files"), tr("Folder"), tr("Favorites") }, { .Hint = tr("Source selection") } };
    TBatchActions fActions { &fValues };

    TListOption fType;
    TCheckOption fKeepOriginal { &fValues, "KeepOriginalFile", tr("Keep Original File"), false,
        { .Hint = tr("Keeps Original Filename with Adding Prefix Number") } };
    TListOption fTIFF { &fValues, "TIFFCompression", tr("TIFF Compression"), 5,
        { "TIFF_UNCOMPRESSED", "TIFF_CCITT1D", "TIFF_G3FAX1D", "TIFF_G3FAX2D", "TIFF_G4FAX", "TIFF_LZW",
            "TIFF_PACKBITS" } };
    TListOption fPNG { &fValues, "PNGCompression", tr("PNG Compression"), 5,
        QString("0 1 2 3 4 5 6 7 8 9").split(' ') };
    TListOption fJPEG { &fValues, "JPEGQuality", tr("JPEG Quality"), 22,
        QString("0 5 6 7 8 9 10 15 20 25 30 35 40 45 50 55 60 65 70 75 80 85 90 95 100").split(' ') };
    TListOption fBMP { &fValues, "BMPCompression", tr("BMP Compression"), 0, { "UNCOMPRESSED", "RLE" } };
    TListOption fPCX { &fValues, "PCXCompression", tr("PCX Compression"), 1, { "UNCOMPRESSED", "RLE" } };
    TListOption fPDF { &fValues, "PDFCompression", tr("PDF Compression"), 2,
        { "PDF_UNCOMPRESSED", "PDF_RLE", "PDF_G4FAX", "PDF_G3FAX2D", "PDF_JPEG", "PDF_LZW" },
        { .Hint = tr("With PDF_G4FAX, drawings in colors stay sharp, and photos become JPEG") } };

    QWidget *fModeGroup, *fSourceBrowse, *fActionsGroup, *fDestinationGroup, *fAddButton, *fListGroup;
    QLineEdit *fSourceEdit, *fOutputFolder;
    QAction* fTypeFolder; // in place of the source's
    QComboBox* fActionComboBox;
    TEntryList* fActionList;
    QAction* fReload;
    QPushButton* fOkButton;
    bool fHasDocuments = false;
    int fBatchIncNumbering = 0;
};

// These throw with the reason.
QStringList CreateImageList(const QString& folder);
QStringList CreateImageList2(const QString& listFile);
