#include "viewer/batch/SelectedFilesForm.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/commands/MovedFiles.h"
#include "suite/launch/Help.h"

#include <QLayout>
#include <QProgressBar>
#include <QPushButton>
#include <QScreen>

TSelectedFilesForm::TSelectedFilesForm(QWidget* parent, const char* name, const QString& caption)
    : QDialog(parent)
    , fProgress(new QProgressBar)
    , fCloseButton(new QPushButton)
    , fCaption(caption)
{
    setObjectName(name);
    AddHelpCommand(*new TCommands(*this));
    fProgress->setObjectName("Progress1");
    fCloseButton->setObjectName("CloseButton");
    fCloseButton->setToolTip(tr("Closes %1 Window").arg(caption));
    connect(fCloseButton, &QPushButton::clicked, this, &QDialog::reject);
    fWork.Patience = TBackgroundWork::Forever; // it may be writing a file
    fWork.OnProgress = [this](int percent, const QString& text) {
        fProgress->setValue(percent);
        if (percent == TWorker::Waits)
            ShowStage(text);
    };
    connect(&MovedFiles(), &TMovedFiles::Moved, this, [this](const TFileMoves& moves) {
        QStringList paths = NewPaths(fShown, moves);
        for (qsizetype i = 0; i < paths.size(); ++i)
            if (paths[i].isEmpty()) // gone
                paths[i] = fShown[i];
        if (std::exchange(fShown, paths) != paths)
            ShowPaths(paths);
    });
    resize(940, 520);
}

QStringList TSelectedFilesForm::Open(const QList<TFile>& files, int height)
{
    fFollowed = std::make_shared<const TFollowedFiles>(files);
    fPaths = fShown = fFollowed->Given();
    fChanged.clear();
    fFailed.clear();
    fCloseButton->setAutoDefault(false); // Enter in a field is for the field
    const bool hasRun = windowTitle() != fCaption;
    setWindowTitle(fCaption);
    fProgress->setValue(0);
    ShowPaths(fPaths);
    SetEditing(true);
    if (hasRun)
        resize(QSize(width(), height).boundedTo(screen()->availableSize() * 0.95));
    WaitForAnswer(*this);
    fShown.clear();
    fFollowed.reset();
    return fChanged;
}

void TSelectedFilesForm::ShowStage(const QString& stage)
{
    setWindowTitle(fCaption + " - " + stage);
}

void TSelectedFilesForm::Run(const QString& failureSentence, TRun run)
{
    fShown.clear();
    SetEditing(false);
    layout()->activate();
    resize(width(), sizeHint().height());
    fCloseText = fCloseButton->text();
    fCloseButton->setText(tr("&Stop"));
    fCloseButton->show();
    fCloseButton->setFocus();
    const auto outcomes = std::make_shared<TOutcomes>(size_t(fPaths.size()));
    const auto paths = std::make_shared<QStringList>(fPaths); // at the end
    fWork.OnFailure = [=, this](const QString& reason) {
        ShowWarning(this, fCaption, tr("The work could not be finished."), reason);
        EndRun(failureSentence, *outcomes, *paths);
    };
    fWork.Start(
        [run = std::move(run), outcomes, paths, files = fFollowed](TWorker& worker) {
            run(worker, *outcomes);
            for (qsizetype i = 0; const TFile& now : files->Files())
                if (QString& path = (*paths)[i++]; !now.Path.isEmpty())
                    path = now.Path;
        },
        [=, this] { EndRun(failureSentence, *outcomes, *paths); });
}

void TSelectedFilesForm::EndRun(const QString& failureSentence, const TOutcomes& outcomes, const QStringList& paths)
{
    QStringList failures;
    for (qsizetype i = 0; const auto& outcome : outcomes) {
        const QString& path = paths[i++];
        if (outcome)
            (outcome->isEmpty() ? fChanged : fFailed) += path;
        if (outcome && !outcome->isEmpty())
            failures += outcome->contains(path) ? *outcome : path + ": " + *outcome;
    }
    const bool stopped = !fCloseButton->isEnabled();
    if (!stopped)
        fProgress->setValue(100);
    ShowStage(stopped ? tr("Stopped") : tr("Done"));
    fCloseButton->setText(fCloseText);
    fCloseButton->setEnabled(true);
    fCloseButton->setAutoDefault(true); // Enter closes
    fCloseButton->setFocus();
    ShowFailures(this, fCaption, failureSentence.arg(failures.size()).arg(fPaths.size()), failures);
}

void TSelectedFilesForm::reject()
{
    if (!fWork.Running())
        return QDialog::reject();
    fCloseButton->setEnabled(false);
    fWork.Stop();
}
