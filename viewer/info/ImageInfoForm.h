// Tells about the selected image while one goes through a list, and lets one edit its metadata.
#pragma once

#include "controls/commands/Commands.h"
#include "controls/widgets/ToolWindow.h"
#include "platform/BackgroundWork.h"
#include "suite/metadata/MetadataEdit.h"
#include "suite/metadata/PictureFile.h"

#include <QDeadlineTimer>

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

    // Reads beside the window. What was typed and not saved for the picture before is kept, also when others follow,
    // while a question about it stands beside the work: it is there again when that picture is.
    void LoadandShowImageInfo(const QString& path, const QString& size);
    QString Path() const { return fFile.Path(); } // of what is shown, and the only file that is written
    bool IsEdited() const;
    TCommands& Commands() { return fCommands; }

    static inline int Patience = 3000; // milliseconds, for which clicks and keys wait for the picture that is read

    QSize sizeHint() const override { return { 620, 700 }; }

Q_SIGNALS:
    void FileWritten(const QString& path);
    void WantsBack(const QString& path); // to what was typed there

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    enum TPage : uint8_t { pgEXIF, pgIPTC, pgXMP, pgOther, pgHistogram };
    using TRecord = std::shared_ptr<const TImageRecord>;
    struct TTyped
    {
        TPictureFile File;
        TMetadataEdit Texts;
    };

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
    void Save(TTyped typed, const QString& failure); // beside the window
    void Write(const QString& path, const QString& failure, const std::function<QString(const TFile& file)>& write,
        const std::function<void(bool isWritten)>& then);
    bool FindFile(TPictureFile& file);

    // ---- What isn't saved yet (UnsavedTexts.cpp)
    void Leave(); // the picture that is shown
    void Keep(TTyped typed);
    void TakeBack(); // what was typed for the picture that is shown
    void Ask();
    TMessageBox* NewQuestion();
    void Settle(int answer);
    [[nodiscard]] bool SettleAll(); // false: the user goes on typing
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

    QString fChosen; // which is shown once it has been read
    TPictureFile fFile;
    TRecord fRecord;
    QString fSize;
    std::vector<TTyped> fLeft; // for pictures that others have followed
    QPointer<TMessageBox> fQuestion; // about these, beside the work
    bool fIsSettling = false, fReturns = false;
    int fWriting = 0; // files
    QDeadlineTimer fPatience; // with the reading
    TBackgroundWork fReading, fCounting;
};
