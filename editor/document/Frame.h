// What the tools know of the main window: its commands, its documents, and the steps around every edit.
//
//     void AddToneCommands(TEditorFrame& frame)
//     {
//         frame.Commands().Add({ "Sepia1", tr("Sepia"), "", {},
//             [&frame] { frame.Edit(tr("Sepia"), [](TZidarUdProc& proc) { proc.ConvertToSepia(20); }); },
//             frame.HasDocument });
//     }
#pragma once

#include "controls/commands/Commands.h"
#include "editor/document/MDIChild.h"

#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QPointer>

class QMainWindow;
class QMdiArea;
class QProgressBar;
class QProgressDialog;
class QTabBar;

class TEditorFrame : public QObject
{
    Q_OBJECT
public:
    explicit TEditorFrame(QMainWindow& window); // gives it the area, the tab bar, the tool bars and the status bar
    ~TEditorFrame() override;

    QMainWindow& Window() const { return fWindow; }
    TCommands& Commands() { return fCommands; }
    QMdiArea& Area() const { return *fArea; }
    QToolBar& TopToolBar() const { return *fTopToolBar; }
    QToolBar& LeftToolBar() const { return *fLeftToolBar; }
    QToolBar& LayerToolBar() const { return *fLayerToolBar; } // its second column
    QList<QWidget*> ToolBars() const;

    // ---- Documents
    const TCondition HasDocument = [this] { return ActiveMDIChild() != nullptr; };
    TMDIChild* ActiveMDIChild() const { return fActive; } // also while another window has the focus; nullptr: none
    TMDIChild& Document() const; // the same, which throws when there is none
    TZidarUdView* ActiveView() const { return fActive ? &fActive->View() : nullptr; }
    TZidarUdView& View() const { return Document().View(); }
    const QList<TMDIChild*>& MDIChildren() const { return fDocuments; } // the oldest first
    void Activate(TMDIChild& document);
    // After each command that writes files: a document whose file was replaced holds the only copy of its picture.
    void CheckFiles(const QStringList& written);
    // The same where they are made of such pictures, as by a batch: a document without unsaved work shows its new file.
    void ShowNewFiles(const QStringList& written, bool areTurned = false);

    // Each makes a window and activates it. Without a name it is called "New" and a number.
    TMDIChild& OpenImageFile(const QString& path); // throws with the reason
    TMDIChild& NewDocument(const QString& name = {}); // 800 x 600, white
    TMDIChild& NewDocument(TIEBitmap image, const QString& name = {}); // unchanged, until you say NoteUnsavedWork()
    TMDIChild& NewBlankImage(const QString& name = {}); // with one page
    void OpenFiles(const QStringList& paths); // Esc skips the rest; one message for those that fail
    bool IsOpening() const { return fOpening; }
    void CancelOpening() { fWaiting.clear(); }
    bool IsIdle() const; // no dialog is open and no list is being opened: the condition of the Capture menu

    // ---- Editing the active document, with progress and locked painting. The newest undo entry gets the caption, if
    // the operation saved one and the caption isn't empty. An exception passes on to the command, which shows it.
    using TOperation = std::function<void(TZidarUdProc&)>;
    void Edit(const QString& caption, const TOperation& operation); // layer 0
    void EditCurrentLayer(const QString& caption, const TOperation& operation);
    // For an operation of several steps, which may change all layers: they are one undo entry, or none when it is
    // stopped.
    void EditAtOnce(const QString& caption, const TOperation& operation);

    // Of work that holds this window; goes away by itself when the window is idle again. Where it takes longer, a
    // window can stop it, and the answer is false then. Work beside the window shows its own.
    bool ShowProgress(int percent);
    void RefreshControls(); // the commands' states, and through ControlsOutdated the panels

Q_SIGNALS:
    void DocumentCreated(TMDIChild& document); // filled, and not shown yet: connect to its view here
    void DocumentActivated(TMDIChild* document); // nullptr: the last one has closed
    void ControlsOutdated(); // after an activation, an edit, undo and redo
    void HistoryChanged(); // the lists of undo and redo may be others now
    void SavingSettings(); // write into EditorIni() now

private:
    TMDIChild& Add(const std::function<void(TMDIChild&)>& fill);
    void Remove(TMDIChild& document);
    void LockMenus(bool locked);
    void SetActive(TMDIChild* document);
    bool OfferToStop();
    void Place(TMDIChild& document);
    void UpdateTabs();
    QString NewName(const QString& wanted) const;

    QMainWindow& fWindow;
    TCommands fCommands;
    QMdiArea* fArea;
    QTabBar* fTabs;
    QToolBar* fTopToolBar;
    QToolBar* fLeftToolBar;
    QToolBar* fLayerToolBar;
    QProgressBar* fProgressBar;
    QTimer fProgressEnd;
    QDeadlineTimer fNextProgress;
    QElapsedTimer fWorkTime;
    QPointer<QProgressDialog> fStopWindow;
    bool fIsAsking = false; // the user, who may want to stop

    QList<TMDIChild*> fDocuments;
    TMDIChild* fActive = nullptr;
    QStringList fWaiting; // to be opened
    bool fOpening = false;
};
