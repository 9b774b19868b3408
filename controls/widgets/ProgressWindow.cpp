#include "controls/widgets/ProgressWindow.h"

#include "controls/commands/Attention.h"
#include "controls/commands/BesideWork.h"
#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/widgets/StatusPanel.h"

#include <QApplication>
#include <QDialog>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>

namespace {

constexpr int ShowAfter = 500; // milliseconds
int Running = 0;

class TProgressWindow : public QDialog
{
public:
    TProgressWindow(QWidget* window, const QString& title)
        : QDialog(window ? window->window() : nullptr)
        , fText(new TStatusPanel)
        , fBar(new QProgressBar)
    {
        setObjectName("ProgressWindow");
        setWindowTitle(title);
        auto* buttons = new QDialogButtonBox;
        fStop = buttons->addButton(tr("Sto&p"), QDialogButtonBox::RejectRole);
        fStop->setAutoDefault(false);
        fStop->setFocusPolicy(Qt::NoFocus);
        setAttribute(Qt::WA_ShowWithoutActivating); // who types or clicks meanwhile means the window below
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        fText->setMinimumWidth(400);
        fText->SetText(title);
        fBar->setRange(0, 0);
        auto* layout = new QVBoxLayout(this);
        layout->addWidget(fText);
        layout->addWidget(fBar);
        layout->addWidget(buttons);

        fWork.Patience = TBackgroundWork::Forever; // it may be writing a file
        fWork.OnProgress = [this](int percent, const QString& text) { ShowProgress(percent, text); };
        connect(&fShowSoon, &QTimer::timeout, this, &TProgressWindow::ShowUnlessAsking);
    }

    ~TProgressWindow() override { Running -= fWork.Running(); }

    void Start(TBackgroundWork::TWork work, const std::function<void()>& done)
    {
        fWork.OnFailure = [this, done](const QString& reason) {
            End();
            fCompleted = false;
            fFailure = reason;
            done();
        };
        fWork.Start(std::move(work), [this, done] {
            End();
            done();
        });
        ++Running;
        fShowSoon.start(ShowAfter);
    }

    bool Completed() const { return fCompleted; }
    void TellFailure() const
    {
        if (!fFailure.isEmpty())
            ShowWarning(parentWidget(), windowTitle(), tr("The work could not be finished."), fFailure);
    }

    void TellStop() const
    {
        if (fStop->isEnabled() || !parentWidget() || !parentWidget()->isVisible())
            return;
        ShowNote(*parentWidget()->window(), tr("Stopped: %1").arg(windowTitle()));
    }

    // The window stays until the work has come to its end.
    void reject() override
    {
        fCompleted = false;
        fStop->setEnabled(false);
        fWork.Stop();
    }

protected:
    // It is only there for the eye and the mouse, and for Alt with the letter.
    void keyPressEvent(QKeyEvent* event) override { event->ignore(); }

private:
    void ShowProgress(int percent, const QString& text)
    {
        fBar->setRange(0, 100);
        fBar->setValue(percent);
        if (!text.isEmpty())
            fText->SetText(text);
    }

    // It would cover the question. Where it is modal it would also take the keys from another program: the X server's
    // plug-in activates all such windows.
    void ShowUnlessAsking()
    {
        const bool canComeBack = parentWidget() && parentWidget()->isVisible();
        if (isModal() && canComeBack && IsPersonElsewhere())
            return;
        const QWidget* const dialog = QApplication::activeModalWidget();
        if (dialog && dialog != parentWidget() && !(isModal() && dialog == fDialogBefore))
            return;
        fShowSoon.stop();
        const TOccasion unasked(TOccasion::News); // a click on its way isn't meant for Stop
        isModal() ? show() : StandBesideWork(*this, false);
    }

    void End()
    {
        --Running;
        fShowSoon.stop();
        hide();
    }

    TStatusPanel* fText;
    QProgressBar* fBar;
    QPushButton* fStop;
    QTimer fShowSoon;
    const QPointer<QWidget> fDialogBefore = QApplication::activeModalWidget();
    bool fCompleted = true;
    QString fFailure;
    TBackgroundWork fWork;
};

} // namespace

void RunWithProgress(QWidget* window, const QString& title, TBackgroundWork::TWork work, std::function<void()> done)
{
    auto* progress = new TProgressWindow(window, title);
    progress->Start(std::move(work), [progress, title, done = std::move(done)] {
        const QPointer<QWidget> stays = progress;
        progress->deleteLater();
        progress->TellStop();
        progress->TellFailure();
        if (done && stays)
            RunGuarded(progress->parentWidget(), title, done);
    });
}

bool WaitWithProgress(QWidget* window, const QString& title, TBackgroundWork::TWork work, TAtEnd atEnd)
{
    TProgressWindow progress(window, title);
    progress.setWindowModality(Qt::ApplicationModal);
    bool ended = false, wasSeen = false;
    {
        const TInnerLoop waiting(TInnerLoop::Work, [&, atEnd] {
            if (atEnd == StopAtEnd)
                progress.reject();
        });
        progress.Start(std::move(work), [&] { ended = true; });
        while (!ended) {
            wasSeen |= progress.isVisible();
            QApplication::processEvents(QEventLoop::WaitForMoreEvents
                | (progress.isVisible() ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents));
        }
    }
    if (wasSeen || IsPersonElsewhere())
        TOccasion::HasWaited();
    progress.TellStop();
    progress.TellFailure();
    return progress.Completed();
}

bool LongWorkRunning()
{
    return Running > 0;
}
