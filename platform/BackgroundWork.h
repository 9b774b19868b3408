// Work that runs beside the window, on a thread of its own. Its progress and its result arrive on the window thread.
//
//     fWork.Start([path](TWorker& worker) { return CountLines(path, worker.StopFlag()); },
//         [this](int lines) { ShowCount(lines); });
//
// The work may outlive whoever started it, since a disk that doesn't answer must not hold the window: it takes what it
// needs by value. What it posts may use the starter freely, for nothing is delivered once that has gone.
#pragma once

#include <QString>

#include <atomic>
#include <chrono>
#include <exception>
#include <functional>
#include <memory>

// What the work sees, on its own thread.
class TWorker
{
public:
    static TWorker*& OfThisThread(); // none on the window's

    bool Stopped() const { return fStopped; }
    std::atomic<bool>& StopFlag() { return fStopped; }

    // For who waits longer than that for others, in place of the percent: also work without progress tells for what.
    static constexpr int Waits = -1;
    static constexpr std::chrono::seconds Patience { 1 };
    // As often as one likes: the window hears the newest. An empty text keeps the one before.
    virtual void Report(int percent, const QString& text = {}) = 0;
    virtual void Post(std::function<void()> call) = 0; // runs on the window thread, in the order of posting
    // The same, and waits until it has run. False when the work was stopped first; what `call` writes to must then
    // still be there, so hold it by a shared pointer.
    [[nodiscard]] bool Ask(const std::function<void()>& call);
    // Waits until somebody calls `answered`, however much later.
    using TQuestion = std::function<void(const std::function<void()>& answered)>;
    [[nodiscard]] virtual bool AskAndWait(TQuestion question) = 0;

protected:
    ~TWorker() = default;

    std::atomic<bool> fStopped = false;
};

// Used on the window thread.
class TBackgroundWork
{
public:
    using TWork = std::function<void(TWorker& worker)>;
    static constexpr int Forever = -1;

    TBackgroundWork() = default;
    ~TBackgroundWork(); // abandons the work, and waits for its end as long as Patience says
    TBackgroundWork(const TBackgroundWork&) = delete;
    TBackgroundWork& operator=(const TBackgroundWork&) = delete;

    // Abandons the work before. `done` follows what was posted, also after Stop, but not after an exception.
    void Start(TWork work, std::function<void()> done = {});
    template <typename TFunction, typename TDone, typename TResult = std::invoke_result_t<TFunction, TWorker&>>
    requires(!std::is_void_v<TResult>) void Start(TFunction work, TDone done)
    {
        auto result = std::make_shared<TResult>();
        Start([work = std::move(work), result](TWorker& worker) mutable -> void { *result = work(worker); },
            std::function<void()>([done = std::move(done), result]() mutable { done(std::move(*result)); }));
    }

    void Stop(); // asks the work to end
    void Abandon(); // the same, and nothing more is heard of it
    bool Running() const { return bool(fJob); } // until its end is delivered
    // Waits for the end and delivers all at once. False when the work takes longer; it goes on then.
    bool Finish(int milliseconds);

    std::function<void(int percent, const QString& text)> OnProgress;
    std::function<void(const QString& reason)> OnFailure; // absent: the exception is thrown again on the window thread
    int Patience = 1000; // milliseconds

private:
    class TJob;

    std::shared_ptr<TJob> fJob;
};

QString ReasonOf(const std::exception_ptr& exception); // a sentence for the user
