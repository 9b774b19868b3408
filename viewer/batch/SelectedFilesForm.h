// A modal window that prepares one run over the selected files, and then shows how far that is.
#pragma once

#include "controls/commands/FollowedFiles.h"
#include "platform/BackgroundWork.h"

#include <QDialog>

#include <optional>

class QProgressBar;

class TSelectedFilesForm : public QDialog
{
    Q_OBJECT
public:
    void reject() override; // stops a run instead
    QStringList Failed() const { return fFailed; } // in the last run

protected:
    // Indexed as the files are: nothing for one that wasn't reached or meant, an empty text for success, else why not.
    using TOutcomes = std::vector<std::optional<QString>>;
    using TRun = std::function<void(TWorker& worker, TOutcomes& outcomes)>;

    TSelectedFilesForm(QWidget* parent, const char* name, const QString& caption);

    QStringList Open(const QList<TFile>& files, int height); // answers the files that a run has changed
    void Run(const QString& failureSentence, TRun run);
    void ShowStage(const QString& stage);
    virtual void SetEditing(bool editing) = 0; // the inputs, and whether the list is shown
    virtual void ShowPaths(const QStringList& paths) = 0; // of the files, before the run

    QStringList fPaths; // as they were chosen
    std::shared_ptr<const TFollowedFiles> fFollowed; // the same where they are now, for the run
    QProgressBar* fProgress;
    QPushButton* fCloseButton; // "Stop" during the run

private:
    void EndRun(const QString& failureSentence, const TOutcomes& outcomes, const QStringList& paths);

    const QString fCaption;
    QStringList fShown; // as the files are called now
    QString fCloseText;
    QStringList fChanged, fFailed;
    TBackgroundWork fWork;
};
