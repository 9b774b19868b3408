#include "controls/widgets/PreviewWork.h"

#include "platform/Stopped.h"

#include <QPainter>
#include <QWidget>

namespace {

constexpr int ShowProgressAfter = 400; // milliseconds

} // namespace

TPreviewWork::TPreviewWork()
{
    fPatience.setSingleShot(true);
    fPatience.setInterval(ShowProgressAfter);
    fPatience.callOnTimeout([this] { TellProgress(0); });
    fWork.Patience = 50; // it stands on nothing of the dialog's
    fWork.OnProgress = [this](int percent, const QString&) {
        if (!fPatience.isActive())
            TellProgress(percent);
    };
    fWork.OnFailure = [this](const QString& reason) {
        End([&] {
            if (OnFailure)
                OnFailure(reason);
        });
    };
}

void TPreviewWork::Start(TBackgroundWork::TWork make, std::function<void()> show)
{
    fNext = { std::move(make), std::move(show) };
    if (fWork.Running())
        fWork.Stop(); // its end comes back here
    else
        StartNext();
}

void TPreviewWork::StartNext()
{
    auto make = [make = std::move(fNext.Make)](TWorker& worker) { // it may hold a large picture
        const TIEWorkListener listener(ProgressOf(worker));
        try {
            make(worker);
        } catch (const TStopped&) { }
    };
    fPatience.start();
    fWork.Start(std::move(make), [this, show = std::exchange(fNext, {}).Show] { End(show); });
}

void TPreviewWork::End(const std::function<void()>& show)
{
    if (fNext.Make)
        return StartNext();
    fPatience.stop();
    TellProgress(-1);
    show();
}

void TPreviewWork::Abandon()
{
    fNext = {};
    fWork.Abandon();
    fPatience.stop();
    TellProgress(-1);
}

void TPreviewWork::TellProgress(int percent) const
{
    if (OnProgress)
        OnProgress(percent);
}

TIEProgressEvent ProgressOf(TWorker& worker)
{
    return [&worker](int percent) {
        if (worker.Stopped())
            throw TStopped();
        if (percent != TIEWorkListener::Unknown)
            worker.Report(percent);
    };
}

void PaintPreviewProgress(QPainter& painter, const QWidget& preview, int percent)
{
    constexpr int Thickness = 3, Least = 3; // logical pixels, percent
    if (percent >= 0)
        painter.fillRect(0, 0, preview.width() * std::max(percent, Least) / 100, Thickness,
            preview.palette().color(QPalette::Active, QPalette::Highlight));
}
