// The pages of a document that has several: their strip, and the panel that plays and edits them. The document's view
// shows a copy of the selected page with its resolution, and its edits reach the page through "Update Page"; from then
// on undo and redo do, too.
#pragma once

#include "controls/framegrid/FrameGrid.h"

#include <QScrollArea>

class QBoxLayout;
class QComboBox;
class QPushButton;
class QSpinBox;
class TMDIChild;

class TPages : public QObject
{
    Q_OBJECT
public:
    explicit TPages(TMDIChild& document); // which lays out the two widgets, and owns them

    TZidarUdMView& Strip() const { return *fStrip; }
    QScrollArea& RightPanel() const { return *fRightPanel; }

    QString LoadFromFile(const QString& path); // answers why not all pages could be read
    void FollowFile(int fileType); // that the document has now, with these pages; it may hold durations or not
    void AddPageButtonClick();
    void StopPlaying();
    // Where the view holds edits that its page hasn't got, asks what is to become of them. False: cancelled.
    [[nodiscard]] bool SettleEdits();
    void TakeEdits(); // into their page, unasked
    void FollowUndo(bool isPage); // or redo, among edits that it has. `isPage`: it is shown as it was before them
    bool CanRestorePage() const { return !fDeleted.empty(); }
    void RestorePage(); // that was deleted last

private:
    QWidget* MakeDisplayGroup();
    QWidget* MakeOptionsGroup();
    QWidget* MakeEditingGroups();
    QPushButton* MakeButton(const char* name, const QString& text, const std::function<void()>& run);

    void ZidarUdMView1ImageSelect(int index);
    void ShowSelected();
    void Step(int by);
    void PlayButtonClick(bool playing);
    void FrameDelayEditChange(int milliseconds);
    void ApplyButtonClick();
    void DeletePageButtonClick();
    void PutIntoPage();
    void MovePage(int by);
    void CopyPageButtonClick();
    void PastePageButtonClick();

    struct TDeleted
    {
        uint64_t Next; // the page behind it; 0: none
        TIEMultiBitmap::TFrame Page;
    };
    struct TContent
    {
        std::unique_ptr<TIEBitmap> Picture;
        std::shared_ptr<const TIEFrameSource> Source;
        QSize Size;
    };
    TContent Exchange(TContent content); // with that of the shown page, which gets the view's resolution

    TMDIChild& fDocument;
    TZidarUdMView* fStrip;
    QScrollArea* fRightPanel;
    QPushButton* fPlayButton = nullptr;
    QSpinBox* fFrameDelayEdit = nullptr;
    QComboBox* fResizeAllFramesComboBox = nullptr;
    QWidget* fEditingGroups = nullptr;
    bool fHasDelays = true;
    std::vector<TDeleted> fDeleted;
    std::optional<TContent> fBefore; // of the shown page, before it got edits: it may hold more than the view
    int fShown = -1;
};
