// The status bar of the main window: the selection, the folder, the load time, and the selected file with its zoom.
#pragma once

#include <QStatusBar>

class TBrowsingPanes;
class TPictureView;
class TStatusPanel;

class TBrowsingStatus : public QStatusBar
{
    Q_OBJECT
public:
    TBrowsingStatus(TBrowsingPanes& panes, TPictureView& preview);

    void AppendToFile(const QString& text); // until the next file
    void SetFramesShown(bool shown); // the frame strip is open
    void SetPreviewOfOtherList(bool other); // its picture is named then, with its folder

private:
    void ShowSelection();
    void ShowFolder();
    void ShowFile();
    void CountObjects(int objects);

    TBrowsingPanes& fPanes;
    TPictureView& fPreview;
    TStatusPanel *fSelection, *fFolder, *fLoadTime, *fFile;
    QString fSizedFolder; // the selected one, else the one shown
    QString fDirectorySize;
    QString fAppended;
    int fObjects = 0;
    bool fOtherList = false;
    bool fFramesShown = false;
};
