// Tells about the selected image while one goes through a list, and lets one edit its metadata.
#pragma once

#include "controls/commands/Commands.h"
#include "controls/widgets/ToolWindow.h"
#include "platform/BackgroundWork.h"
#include "suite/metadata/MetadataEdit.h"
#include "suite/metadata/PictureFile.h"

class QLabel;
class QPlainTextEdit;
class QTabWidget;
class THistogramPane;
class TImageRecord;
class TMetadataGrid;
class TPropertyGrid;
class TXmpPage;

class TImageInfoForm : public TToolWindow
{
    Q_OBJECT
public:
    explicit TImageInfoForm(QMainWindow& owner);

    // Reads beside the window. Edits that aren't saved stay as long as it is the same file; then, and when the window
    // closes, it asks about them.
    void LoadandShowImageInfo(const QString& path, const QString& size);
    QString Path() const { return fFile.Path(); } // of what is shown, and the only file that is written
    TCommands& Commands() { return fCommands; }

    QSize sizeHint() const override { return { 620, 700 }; }

Q_SIGNALS:
    void FileWritten(const QString& path);

protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    enum TPage : uint8_t { pgEXIF, pgIPTC, pgXMP, pgOther, pgHistogram };
    using TRecord = std::shared_ptr<const TImageRecord>;

    // ---- Showing (ImageInfoForm.cpp)
    void MakeLayout();
    QWidget* MakeTopPanel();
    QWidget* MakeOtherPage();
    void ShowRecord(TRecord record, bool keepEdits);
    void ShowSummary();
    void ShowPicture();
    void ReadParameters(bool keepEdits);
    void PageChange();
    void ReadOtherInfo();
    void CountHistogram();
    bool IsJpeg() const;
    TPropertyGrid* ActiveGrid() const;

    // ---- Commands (ImageInfoFormCommands.cpp)
    void MakeCommands();
    void SaveGrid(TMetadataGrid& grid, const QString& failure);
    bool SaveEdit(TPictureFile& file, const TMetadataEdit& edit, const QString& failure);
    TMetadataEdit TakeEdits(); // the grids show the stored values again
    void OfferToSave(TPictureFile file, const TMetadataEdit& edit);
    bool Write(TPictureFile& file, const QString& failure, const std::function<QString(const QString& path)>& write);
    bool FindFile(TPictureFile& file);
    void PickupImageGeoInfoClick();
    void SaveEXIFThumbnail1Click();
    void SaveAsText(const QString& title, const QString& filter, const QStringList& lines, bool anyExtension);

    TCommands fCommands;
    QLabel* fPicture; // the small one inside the file; hidden when there is none
    QPlainTextEdit* fSummary;
    QTabWidget* fPages;
    TMetadataGrid* fExif;
    TMetadataGrid* fIptc;
    TXmpPage* fXmpPage;
    TPropertyGrid* fOther;
    QPlainTextEdit* fOtherRichEdit;
    THistogramPane* fHistogram;

    TPictureFile fFile;
    TRecord fRecord;
    QString fSize;
    TBackgroundWork fReading, fCounting;
};
