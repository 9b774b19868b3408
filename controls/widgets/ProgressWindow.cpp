#include "controls/widgets/ProgressWindow.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/commands/Occasion.h"
#include "controls/commands/StatusPanel.h"
#include "controls/commands/Translate.h"
#include "controls/commands/WorkBar.h"
#include "platform/Aside.h"
#include "platform/desktop/ActiveWindow.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>

#include <thread>

namespace {

constexpr int ShowAfter = 500; // milliseconds
std::atomic<int> Running = 0, RunningQuietly = 0;

// How far the work is, and a button that stops it.
class TProgressRow : public QWidget
{
public:
    TProgressRow(const QString& title, TBackgroundWork& work)
        : fStop(new QPushButton(tr("Sto&p")))
    {
        constexpr int LeastText = 200, BarWidth = 200;
        auto* const text = new TStatusPanel;
        text->setMinimumWidth(LeastText);
        text->SetText(title);
        auto* const bar = new QProgressBar;
        bar->setRange(0, 0);
        bar->setFixedWidth(BarWidth);
        fStop->setAutoDefault(false);
        fStop->setFocusPolicy(Qt::NoFocus); // who types meanwhile means something else
        auto* const row = new QHBoxLayout(this);
        row->setContentsMargins({});
        row->addWidget(text, 1);
        row->addWidget(bar);
        row->addWidget(fStop);
        connect(fStop, &QAbstractButton::clicked, this, [this, &work] {
            fStop->setEnabled(false); // the row stays until the work has come to its end
            work.Stop();
        });
        work.OnProgress = [title, text = QPointer(text), bar = QPointer(bar)](int percent, const QString& news) {
            if (!text)
                return;
            bar->setRange(0, percent == TWorker::Waits ? 0 : 100);
            bar->setValue(percent);
            if (!news.isEmpty())
                text->SetText(title + ": " + news);
        };
    }

    void Stop() { fStop->click(); }
    bool IsStopped() const { return !fStop->isEnabled(); }

private:
    QPushButton* const fStop;
};

void TellStop(QWidget* window, const QString& title)
{
    if (window && window->isVisible())
        ShowNote(*window->window(), tr("Stopped: %1").arg(title));
}

void TellFailure(QWidget* window, const QString& title, const QString& reason)
{
    if (!reason.isEmpty())
        ShowWarning(window, title, tr("The work could not be finished."), reason);
}

struct TRun : QObject
{
    // The work holds it as long as it goes on.
    struct TGoing
    {
        ~TGoing() { RunningQuietly -= IsLeft; }

        bool IsLeft = false; // by its window; it may be writing a file
    };

    TRun(QObject* owner, std::atomic<int>& count)
        : QObject(owner)
        , Count(count)
    {
        ++Count;
        Work.Patience = 0;
    }

    ~TRun() override
    {
        if (const auto going = Going.lock()) {
            going->IsLeft = true;
            ++RunningQuietly;
        }
        End();
        delete Line;
    }

    void End()
    {
        Count -= std::exchange(fRuns, false);
        if (QWidget* const told = std::exchange(fTold, {}))
            ShowNote(*told, {});
    }

    void TellWaiting(const QString& text)
    {
        fTold = QApplication::activeWindow();
        if (fTold)
            ShowNote(*fTold, text);
    }

    std::atomic<int>& Count;
    QPointer<TWorkLine> Line;
    std::weak_ptr<TGoing> Going;
    TBackgroundWork Work;

private:
    bool fRuns = true;
    QPointer<QWidget> fTold;
};

// Stands over the windows, which wait too.
class TProgressDialog : public QDialog
{
public:
    TProgressDialog(QWidget* window, const QString& title, TAtEnd atEnd)
        : QDialog(window ? window->window() : nullptr)
        , Row(new TProgressRow(title, Work))
        , fAtEnd(atEnd)
    {
        constexpr int LeastWidth = 600;
        setObjectName("ProgressWindow");
        setWindowTitle(title);
        setWindowModality(Qt::ApplicationModal);
        setAttribute(Qt::WA_ShowWithoutActivating);
        setMinimumWidth(LeastWidth);
        (new QVBoxLayout(this))->addWidget(Row);
        Work.Patience = TBackgroundWork::Forever;
        connect(&fShowSoon, &QTimer::timeout, this, &TProgressDialog::ShowUnlessAsking);
        fShowSoon.start(ShowAfter);
    }

    // It is closed, perhaps by who wanted to close the window before it, or the program ends.
    void reject() override
    {
        if (fAtEnd == StopAtEnd)
            Row->Stop();
    }

    TBackgroundWork Work;
    TProgressRow* const Row;

protected:
    // It is only there for the eye and the mouse, and for Alt with the letter.
    void keyPressEvent(QKeyEvent* event) override { event->ignore(); }

private:
    // It would cover the question, or take the keys from another program: the X server's plug-in activates all modal
    // windows.
    void ShowUnlessAsking()
    {
        const QWidget* const dialog = QApplication::activeModalWidget();
        const bool canComeBack = parentWidget() && parentWidget()->isVisible();
        const bool isLeft = !QApplication::activeWindow() || WhereKeysAre() != TKeys::Here;
        if ((canComeBack && isLeft) || (dialog && dialog != fDialogBefore))
            return;
        fShowSoon.stop();
        show();
    }

    const TAtEnd fAtEnd;
    QTimer fShowSoon;
    const QPointer<QWidget> fDialogBefore = QApplication::activeModalWidget();
};

} // namespace

TWorkLine* RunWithProgress(
    QWidget* window, const QString& title, TBackgroundWork::TWork work, std::function<void()> done)
{
    auto* const run = window ? new TRun(window, Running) : new TRun(qApp, RunningQuietly);
    auto* const row = window ? new TProgressRow(title, run->Work) : nullptr;
    if (row) {
        run->Line = new TWorkLine(row);
        QTimer::singleShot(ShowAfter, run->Line, &TWorkLine::ShowProgress);
    }
    const auto end = [=, done = std::move(done)](const QString& failure) {
        const QPointer<TRun> stays = run;
        const bool isStopped = run->Line && row->IsStopped();
        run->End();
        run->deleteLater();
        delete run->Line;
        if (isStopped)
            TellStop(window, title);
        TellFailure(window, title, failure);
        if (done && stays)
            RunGuarded(window, title, done);
    };
    if (!window)
        run->Work.OnProgress = [run, title](int percent, const QString& text) {
            if (percent == TWorker::Waits)
                run->TellWaiting(title + ": " + text);
        };
    run->Work.OnFailure = end;
    const auto going = std::make_shared<TRun::TGoing>();
    run->Going = going;
    run->Work.Start([work = std::move(work), going](TWorker& worker) { work(worker); }, [end] { end({}); });
    return run->Line;
}

bool WaitWithProgress(QWidget* window, const QString& title, TBackgroundWork::TWork work, TAtEnd atEnd)
{
    TProgressDialog progress(window, title, atEnd);
    bool hasEnded = false, wasSeen = false;
    QString failure;
    ++Running;
    {
        const TInnerLoop waiting(TInnerLoop::Work, [&] { progress.reject(); });
        progress.Work.OnFailure = [&](const QString& reason) {
            failure = reason;
            hasEnded = true;
        };
        progress.Work.Start(std::move(work), [&] { hasEnded = true; });
        while (!hasEnded) {
            wasSeen |= progress.isVisible();
            QApplication::processEvents(QEventLoop::WaitForMoreEvents
                | (progress.isVisible() ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents));
        }
    }
    --Running;
    progress.hide();
    if (wasSeen || !QApplication::activeWindow())
        TOccasion::HasWaited();
    if (progress.Row->IsStopped())
        TellStop(window, title);
    TellFailure(window, title, failure);
    return !progress.Row->IsStopped() && failure.isEmpty();
}

bool LongWorkRunning()
{
    return Running > 0;
}

bool QuietWorkRunning()
{
    return RunningQuietly > 0;
}

void FinishQuietWork()
{
    static constexpr auto Pause = std::chrono::milliseconds(20);
    const auto wait = [all = RunningQuietly.load()](TWorker& worker) {
        for (int left = all; left > 0 && !worker.Stopped(); left = RunningQuietly) {
            const QStringList aside = LeftAside();
            worker.Report((all - left) * 100 / all,
                aside.isEmpty() ? tr("Stop loses the rest")
                                : tr("A drive doesn't answer. Stop leaves files there as %1").arg(aside.join(", ")));
            std::this_thread::sleep_for(Pause);
        }
    };
    while (QuietWorkRunning() // what it asks at its end may begin more
        && WaitWithProgress(nullptr, tr("Finishing what was begun"), wait, FinishAtEnd)) { }
}
