#include "controls/widgets/QuietWork.h"

#include "controls/commands/Attention.h"
#include "controls/commands/Messages.h"
#include "controls/commands/Translate.h"
#include "controls/widgets/ProgressWindow.h"

#include <QApplication>
#include <QPointer>

#include <thread>

namespace {

std::atomic<int> QuietlyRunning = 0;

} // namespace

void RunQuietly(
    QWidget* window, const QString& title, TBackgroundWork::TWork work, std::function<void(QWidget* window)> done)
{
    struct TRun : QObject
    {
        using QObject::QObject;

        TBackgroundWork Work;
    };
    auto* const run = new TRun(qApp);
    run->Work.Patience = TBackgroundWork::Forever; // it may be writing a file
    const auto end = [run, title, owner = QPointer(window), done = std::move(done)](const QString& failure) {
        run->deleteLater();
        --QuietlyRunning;
        if (!failure.isEmpty())
            ShowWarning(owner, title, tr("The work could not be finished."), failure);
        if (done)
            RunGuarded(owner, title, [&] { done(owner); });
    };
    run->Work.OnFailure = end;
    run->Work.Start(std::move(work), [end] { end({}); });
    ++QuietlyRunning;
}

bool QuietWorkRunning()
{
    return QuietlyRunning > 0;
}

void FinishQuietWork()
{
    static constexpr auto Pause = std::chrono::milliseconds(20);
    const auto wait = [all = QuietlyRunning.load()](TWorker& worker) {
        for (int left = all; left > 0 && !worker.Stopped(); left = QuietlyRunning) {
            worker.Report((all - left) * 100 / all);
            std::this_thread::sleep_for(Pause);
        }
    };
    if (QuietWorkRunning())
        (void)WaitWithProgress(nullptr, tr("Finishing what was begun"), wait, FinishAtEnd);
    PauseNow(); // for what has failed
    if (QuietWorkRunning()) // an answer has begun it
        FinishQuietWork();
}
