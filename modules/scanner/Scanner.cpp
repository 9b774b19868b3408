// Scanners. Their drivers hang or crash now and then, so each device has a process of its own.
#include "modules/process/ServingProcess.h"
#include "modules/scanner/Messages.h"
#include "platform/Module.h"

#include <QDeadlineTimer>

namespace {

using namespace std::chrono_literals;

const TServingProgram ScannerDriver("scanner-driver");
const QString HasEnded = QStringLiteral("Its driver has failed");

std::function<bool()> For(std::chrono::seconds time)
{
    return [deadline = QDeadlineTimer(time)] { return !deadline.hasExpired(); };
}

class TDriver
{
public:
    // Nothing when it has failed, or `goOn` says no while it works: then it is ended.
    template <typename... TValues>
    std::optional<QByteArray> Ask(const std::function<bool()>& goOn, const TValues&... values)
    {
        return Tell(values...) ? Next(goOn) : std::nullopt;
    }
    template <typename... TValues> bool Tell(const TValues&... values)
    {
        return SendMessage(fProcess.Socket(), MessageOf(values...));
    }
    std::optional<QByteArray> Next(const std::function<bool()>& goOn)
    {
        std::optional<QByteArray> message;
        if (!goOn() || !fProcess.Wait(goOn) || !(message = ReceiveMessage(fProcess.Socket())))
            fProcess.End();
        return message;
    }

private:
    TServingProcess fProcess { ScannerDriver };
};

class TScanner : public TIEScanner
{
public:
    ~TScanner() override { fDriver.Ask(For(TimeToStop), CloseDevice); }

    bool Open(
        const QString& location, const TIEScanSettings& settings, const std::function<bool()>& goOn, QString& problem)
    {
        bool isOpen = false;
        problem = HasEnded;
        if (const auto answer = fDriver.Ask(goOn, OpenDevice, location, settings))
            ReadMessage(*answer, isOpen, problem, State);
        return isOpen;
    }

    TIEScannedPage ScanPage(const std::function<bool(int)>& goOn) override
    {
        TIEScannedPage page { .Problem = HasEnded };
        int percent = 0;
        std::function<bool()> isStopping; // in time
        const auto mayWait = [&] {
            if (!isStopping && !goOn(percent)) {
                fDriver.Tell(StopPage);
                isStopping = For(TimeToStop);
            }
            return !isStopping || isStopping();
        };
        for (auto message = fDriver.Ask(mayWait, BeginPage); message; message = fDriver.Next(mayWait)) {
            QDataStream stream(*message);
            bool isComplete = false;
            stream >> isComplete;
            if (isComplete) {
                stream >> page.Outcome >> page.Problem >> page.Width >> page.Height >> page.RowBytes >> page.Depth
                    >> page.Channels;
                break;
            }
            qint64 expected = 0;
            int plane = 0;
            QByteArray piece;
            stream >> percent >> expected >> plane >> piece;
            page.Planes[plane].reserve(expected);
            page.Planes[plane] += piece;
        }
        if (isStopping)
            page.Outcome = TIEScannedPage::Stopped;
        return page;
    }

private:
    static constexpr std::chrono::seconds TimeToStop = 10s; // and to draw the lamp back

    TDriver fDriver;
};

class TScannerModule : public TIEScannerModule
{
public:
    QList<TIEAcquireSource> Devices() override
    {
        QList<TIEAcquireSource> found;
        QStringList locations, names;
        if (const auto answer = TDriver().Ask(For(60s), ListDevices))
            ReadMessage(*answer, locations, names);
        for (qsizetype i = 0; i < names.size(); ++i)
            found += { ieaScanner, locations[i], names[i] };
        return found;
    }

    std::unique_ptr<TIEScanner> Open(const QString& location, const TIEScanSettings& settings,
        const std::function<bool()>& goOn, QString& problem) override
    {
        auto scanner = std::make_unique<TScanner>();
        return scanner->Open(location, settings, goOn, problem) ? std::move(scanner) : nullptr;
    }
};

} // namespace

SUITE_MODULE(TIEScannerModule, TScannerModule)
