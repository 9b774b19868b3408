// The window of one document: its image, and beside it the pages of a document that has several.
#pragma once

#include "controls/imageview/ImageView.h"
#include "editor/document/SavedWork.h"
#include "imaging/io/hub/IO.h"
#include "imaging/processing/engine/Proc.h"
#include "suite/application/Extensions.h"

#include <QMdiSubWindow>

class QSplitter;
class TPages;
class TZidarUdMView;

class TMDIChild : public QMdiSubWindow
{
    Q_OBJECT
public:
    static constexpr QSize BlankSize { 800, 600 };

    TMDIChild(); // without an image
    ~TMDIChild() override;

    TZidarUdView& View() const { return *fView; }
    TZidarUdProc& Proc() const { return fView->Proc(); }
    TZidarUdIO& IO() const { return fView->IO(); }
    TPages* Pages() const { return fPages; } // nullptr: a single image
    TZidarUdMView* PageStrip() const; // their strip

    // ---- Filling it. The lists of undo and redo are empty afterwards, and nothing counts as unsaved.
    // Throws with the reason, if nothing of it can be read. What takes long can be stopped in a window over `window`.
    void LoadFromFile(const QString& path, QWidget* window = nullptr);
    QString LoadWarning() const; // where it isn't all that the file holds
    bool IsReadInPart() const { return !fLoadWarning.isEmpty(); } // until it is saved
    void MakeBlank(const QString& name, bool multiPage = false);
    void MakeFrom(const QString& name, TIEBitmap image);
    void ShowOther(const std::function<void()>& show); // another picture of its own comes into the view: no edit

    // ---- Its name. The caption follows name, size and zoom by itself.
    QString FileName() const { return fWork.Picture().File.Path(); } // empty: it has no file yet
    [[nodiscard]] bool FindFile(); // false: the file is gone, or it holds another picture now
    bool IsFolderThere() const { return fWork.Picture().File.IsFolderThere(); }
    void TakeNewMetadata(TIOParams& params) const; // that others have written into the file since it was opened
    QString Name() const { return fWork.Name(); } // the path, or "New1"
    QString ShortName() const;
    bool IsJpegFile() const { return HasJpegExtension(FileName()); }
    void SetFileName(const QString& path);
    void BecomeNew(const QString& name); // the newest undo entry made another picture; undo gives it its file back
    QString DocumentCaption() const;
    void SetZoomTruncated(bool truncated); // in the caption, until it changes; else it is rounded

    // ---- Unsaved work. Undo and redo lead back to what is saved, unless something has changed that they don't know.
    bool HasUnsavedWork() const { return !fWork.IsSaved(); }
    void NoteUnsavedWork(); // that undo doesn't know
    void CheckFiles(const QStringList& written); // its own may have been there
    void LoseFile(const QString& path); // to another picture, also if only its orientation tells
    // The same, but without unsaved work it shows what is there now.
    void ShowNewFile(const QStringList& written, bool areTurned = false);
    void CountAsSaved();
    bool HasEditedPage() const { return !fWork.IsInPage(); } // the one that is shown doesn't hold all that is
    void CountAsInPage() { fWork.CountAsInPage(); }
    void NoteRead(); // the view shows what its file holds
    // The file that holds all of what is shown, also what the screen can't show: it was read from there, or copied to
    // it. Empty: it was edited since, or the file has changed.
    QString FileAsShown() { return fWork.FindSource(); }
    bool IsAsIn(const QString& path); // it would look the same if the file was opened again
    void Edit(const QString& caption, const std::function<void()>& operation); // names its undo entry, if it makes one
    // Several steps, which may change all layers: one undo entry, and all is as it was where the operation throws.
    void EditAtOnce(const QString& caption, const std::function<void()>& operation);
    // The path is that of its file then. What no file has room for stays unsaved.
    void SavedAs(const QString& path, const TIESavedFile& written, bool withLayers, bool isCopied = false);
    QStringList LacksOfFile() const; // that it was saved as; in sentences
    bool HasWritten(const QString& path) const; // from what was seen, not as a copy: that file holds no more
    int SuitableFormat = 0; // to be offered for its first file; ioUnknown: the one that was chosen last
    int SavedUndoCount() const { return fWork.Moment(); } // tells whether something added an entry
    bool CanUndo() const;
    QString UndoCaption() const;
    void Undo();
    void Redo();

    bool HasLayers() const; // more than a plain image
    TIEBitmap Flattened() const; // all of them as one picture
    void ChooseBackground(); // layer 0 becomes the current one, and none is selected
    void EndEditing(); // of what the user has begun with the mouse or is typing
    void ApplyOptions(); // those of the selection and the zoom filter; scrolling stays as it began
    QSize IdealSize() const; // of the window, with its image at 100 %
    void SetTabStop(bool on); // whether Tab leads to it

    std::function<bool(int percent)> OnProgress; // false: the user wants the work to stop
    void ShowProgress(int percent) const; // raises TStopped then

    std::function<bool()> OnSave; // for the close question. True: a file was written
    // Where several are closed, `forAll` takes the answer that is given for all of them, and is 0 until then.
    [[nodiscard]] bool FormCloseQuery(int* forAll = nullptr);
    [[nodiscard]] bool CloseAmongOthers(int* forAll);

Q_SIGNALS:
    void StateChanged(); // name, changed mark, undo or redo list
    void EditingEnds(); // a text that is typed in place is to be taken over now
    void ImageEdited(); // also by undo and redo
    void Closed(); // it is deleted soon

protected:
    void closeEvent(QCloseEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    void MakePages();
    void LoadImage(const QString& path, QWidget* window);
    bool DecodeBeside(const QString& path, QWidget* window);
    void ImageChange();
    void UndoSaved();
    void ForgetHistory();
    void StepThroughHistory(bool back);
    int AskToSave(const QStringList& missing, bool isOneOfMany) const;
    void NameChanged();
    void UpdateCaption();
    void TakeProfileOfPixels();

    TSavedWork fWork;
    std::vector<TFileStamp> fWritten;
    TKeptNames fKeptName;
    QSplitter* fSplitter;
    TZidarUdView* fView;
    TPages* fPages = nullptr;
    QString fLoadWarning;
    bool fShowsOther = false;
    int* fForAll = nullptr; // while it is closed
    double fTruncatedZoom = 0;
    int fChangeHandle = 0;
    uint64_t fCurrentLayer = 0;
};
