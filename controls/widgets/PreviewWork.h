// Computes beside the window what a dialog shows of what it would do, and gives way: a newer wish stops the work on the
// one before, and no two are worked on side by side.
//
//     fWork.Start([picture, radius](TWorker&) { return Blurred(picture, radius); },
//         [this](TIEBitmap blurred) { Show(std::move(blurred)); });
#pragma once

#include "imaging/bitmap/Progress.h"
#include "platform/BackgroundWork.h"

#include <QTimer>

class QPainter;
class QWidget;

class TPreviewWork
{
public:
    TPreviewWork();

    // `make` runs on another thread, so it takes what it needs by value. `show` gets its result on the window thread,
    // unless something newer is wanted by then.
    template <typename TMake, typename TShow> void Start(TMake make, TShow show)
    {
        auto result = std::make_shared<std::invoke_result_t<TMake, TWorker&>>();
        Start(TBackgroundWork::TWork(
                  [make = std::move(make), result](TWorker& worker) mutable { *result = make(worker); }),
            std::function<void()>([show = std::move(show), result]() mutable { show(std::move(*result)); }));
    }
    void Start(TBackgroundWork::TWork make, std::function<void()> show);
    void Abandon();

    std::function<void(int percent)> OnProgress; // only of what takes longer; below 0: nothing is worked on any more
    std::function<void(const QString& reason)> OnFailure;

private:
    struct TWish
    {
        TBackgroundWork::TWork Make;
        std::function<void()> Show;
    };

    void StartNext();
    void End(const std::function<void()>& show);
    void TellProgress(int percent) const;

    TWish fNext;
    QTimer fPatience;
    TBackgroundWork fWork;
};

// For image operations: tells the worker how far they are, and raises TStopped once it is stopped.
TIEProgressEvent ProgressOf(TWorker& worker);

void PaintPreviewProgress(QPainter& painter, const QWidget& preview, int percent); // a line along its top
