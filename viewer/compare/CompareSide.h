// One of the two pictures that are compared, with its file commands, its histogram and its status line.
#pragma once

#include "controls/commands/Commands.h"
#include "controls/files/disk/FolderWatch.h"
#include "controls/imageview/PictureLoader.h"
#include "suite/metadata/PictureFile.h"

#include <QWidget>

class THistogramBox;
class TStatusPanel;
class TZidarUdView;

class TCompareSide : public QWidget
{
    Q_OBJECT
public:
    TCompareSide(TCommands& commands, int number); // 1 or 2

    struct TPicture
    {
        TPictureFile File;
        std::shared_ptr<TPictureLoader::TPicture> Image;
    };
    [[nodiscard]] static TPicture Read(const QString& path, bool upright, TWorker& worker); // on any thread
    QString Show(const TPicture& picture); // answers what went wrong

    bool IsOutdated(); // the file has been written to since, or saved anew
    void Clear();
    void Turn(int degrees);
    void ShowHistogram(bool show);

    TZidarUdView& View() const { return *fView; }
    THistogramBox& Histogram() const { return *fHistogram; }
    const TPictureFile& File() const { return fFile; }
    QString Path() const { return fFile.Path(); }
    QSize FileSize() const { return fFileSize; } // as it was loaded, turned with the view

Q_SIGNALS:
    void FolderChanged(); // in which the file lies, or it is another one now

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    bool Find();
    QList<TFile> ShownFile(); // none: it is gone, or holds another picture now
    void FollowName();
    void ShowStatus();

    TZidarUdView* fView;
    THistogramBox* fHistogram;
    TStatusPanel* fStatus;
    TPictureFile fFile;
    bool fIsFound = false; // when it was last looked for
    TFolderWatch fWatch;
    QSize fFileSize; // before it was resampled
};
