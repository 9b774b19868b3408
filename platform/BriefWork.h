// For what a disk does at once, unless it doesn't answer at all. The window waits a moment for it and then goes on, as
// the work does:
//
//     const auto late = [this](const QString& problem) { ShowProblem(problem); };
//     if (const auto problem = RunBriefly(*this, [path] { return Rename(path); }, late))
//         ShowProblem(*problem);
#pragma once

#include "platform/BackgroundWork.h"

#include <QObject>

#include <optional>

// Milliseconds. Tests have more: a busy machine isn't a disk that doesn't answer.
inline int MomentForDisk = 300;

// On the window thread. Without a result in that moment `late` gets it when it is there, unless `asker` has gone by
// then.
template <typename TWork, typename TLate, typename TResult = std::invoke_result_t<TWork>>
[[nodiscard]] std::optional<TResult> RunBriefly(QObject& asker, TWork work, TLate late)
{
    struct TRun : QObject
    {
        TBackgroundWork Work;
        std::optional<TResult> Result;
        bool IsLate = false;
    };
    auto run = std::make_unique<TRun>();
    run->Work.Patience = 0;
    run->Work.Start([work = std::move(work)](TWorker&) { return work(); },
        [late = std::move(late), run = run.get()](TResult result) {
            if (!run->IsLate) {
                run->Result = std::move(result);
                return;
            }
            run->deleteLater();
            late(std::move(result));
        });
    if (run->Work.Finish(MomentForDisk))
        return std::move(run->Result);
    run->IsLate = true;
    run.release()->setParent(&asker);
    return {};
}

// The same, for what comes next at once or later.
template <typename TWork, typename TThen> void RunBrieflyThen(QObject& asker, TWork work, TThen then)
{
    if (const auto result = RunBriefly(asker, std::move(work), then))
        then(*result);
}
