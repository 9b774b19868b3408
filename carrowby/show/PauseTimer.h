// Fires once, after a time that may be longer than a QTimer's 24 days.
#pragma once

#include <QDeadlineTimer>
#include <QTimer>

class TPauseTimer
{
public:
    explicit TPauseTimer(const std::function<void()>& expired)
    {
        fTimer.setSingleShot(true);
        fTimer.setTimerType(Qt::PreciseTimer);
        fTimer.callOnTimeout([this, expired] { fEnd.hasExpired() ? expired() : Wait(); });
    }

    void Start(qint64 milliseconds)
    {
        fEnd.setRemainingTime(milliseconds, Qt::PreciseTimer);
        Wait();
    }
    void Stop() { fTimer.stop(); }
    bool Active() const { return fTimer.isActive(); }

private:
    void Wait() { fTimer.start(int(std::min<qint64>(fEnd.remainingTime(), 86'400'000))); }

    QTimer fTimer;
    QDeadlineTimer fEnd;
};
