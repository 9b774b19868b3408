// Tells about the selected image while one goes through a list, and lets one edit its metadata.
#pragma once

#include "controls/commands/Commands.h"
#include "controls/widgets/ToolWindow.h"
#include "platform/BackgroundWork.h"
#include "suite/metadata/MetadataEdit.h"
#include "suite/metadata/PictureFile.h"

#include <deque>

class QLabel;
class QPlainTextEdit;
class QTabWidget;
class THistogramPane;
class TImageRecord;
class TMessageBox;
class TMetadataGrid;
class TPropertyGrid;
class TXmpPage;

class TImageInfoForm : public TToolWindow
{
    Q_OBJECT
public:
    explicit TImageInfoForm(QMainWindow& owner);

    // Reads beside the window. Before another file takes the place of one with unsaved edits, and when the window
    // closes, it asks about them; the user can go on with them.
    void LoadandShowImageInfo(const QString& path, const QString& size);
    QString Path() const { return fFile.Path(); } // of what is shown, and the only file that is written
    bool IsEdited() const;
    TCommands& Commands() { return fCommands; }

    QSize sizeHint() const override { return { 620, 700 }; }

Q_SIGNALS:
    void FileWritten(const QString& path);
    void EditsSettled(); // it can show what was chosen meanwhile

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    enum TPage : uint8_t { pgEXIF, pgIPTC, pgXMP, pgOther, pgHistogram };
    using TRecord = std::shared_ptr<const TImageRecord>;

    // ---- Showing (ImageInfoForm.cpp)
    void MakeLayout();
    QWidget* MakeTopPanel();
    QWidget* MakeOtherPage();
    void PutOff(const QString& chosen);
    void DropQuestion();
    void HoldInput(); // it is meant for what comes
    void TakeInput();
    void Give(QEvent& input, QPoint place);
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
    void SaveGrids(const QList<TMetadataGrid*>& grids, const QString& failure, const std::function<void()>& then);
    TMessageBox* NewQuestion();
    [[nodiscard]] bool SettleEdits(); // false: the user goes on with them
    void Settle(int answer);
    void ShowChosen();
    void ReturnToEdits();
    // Beside the window. `written` follows success, and `then` in any case.
    void Write(const QString& failure, const std::function<QString(const TFile& file)>& write,
        const std::function<void()>& written, const std::function<void()>& then);
    bool FindFile();
    void PickupImageGeoInfoClick();
    void SaveEXIFThumbnail1Click();
    void SaveAsText(const QString& title, const QString& filter, const QStringList& lines, bool anyExtension);

    TCommands fCommands;
    QLabel* fPicture; // the small one inside the file; hidden where there can be none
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
    bool fIsSettling = false, fIsWriting = false;
    QString fPutOff; // the chosen file that isn't shown while this one has unsaved edits
    QPointer<TMessageBox> fQuestion; // about them, beside the work
    bool fHoldsInput = false;
    std::deque<std::pair<std::unique_ptr<QEvent>, QPoint>> fInput; // and where the mouse was
    TBackgroundWork fReading, fCounting;
};
