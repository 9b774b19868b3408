#include "controls/files/transfer/TransferWindow.h"

#include <QCheckBox>
#include <QElapsedTimer>
#include <QMessageBox>
#include <QProgressDialog>

#include <condition_variable>
#include <mutex>
#include <optional>
#include <thread>

namespace {

constexpr int ShowAfter = 700; // milliseconds
constexpr qsizetype ErrorsShown = 10;
int Running = 0;

class TTransferWindow : public QProgressDialog
{
public:
    TTransferWindow(QWidget* parent, TFileTransfer::TKind kind, const QStringList& sources, const QString& folder)
        : QProgressDialog(parent)
    {
        static const char* const titles[] = { "Copying", "Moving", "Linking", "Moving to the Trash", "Deleting" };
        setWindowTitle(QObject::tr(titles[kind]));
        setMinimumDuration(ShowAfter);
        setRange(0, 101); // 101: all done
        setAutoReset(false);
        setAutoClose(false);
        setMinimumWidth(420);
        fTransfer.Kind = kind;
        fTransfer.Sources = sources;
        fTransfer.Folder = folder;
        fTransfer.OnProgress = [this](const QString& path, int percent) { Report(path, percent); };
        fTransfer.OnConflict = [this](const QString& existing) { return AskFromWorker(existing); };
        connect(this, &QProgressDialog::canceled, this, [this] { fTransfer.Stopped = true; });
        setValue(0);
        ++Running;
        fThread = std::thread([this] {
            fTransfer.Run();
            QMetaObject::invokeMethod(
                this, [this] { End(); }, Qt::QueuedConnection);
        });
    }

    ~TTransferWindow() override
    {
        {
            std::lock_guard guard(fLock);
            fTransfer.Stopped = true;
        }
        fAnswers.notify_all();
        Join();
    }

private:
    void Join()
    {
        if (!fThread.joinable())
            return;
        fThread.join();
        --Running;
    }

    void Report(const QString& path, int percent)
    {
        if (percent == fPercent && fClock.isValid() && fClock.elapsed() < 50)
            return;
        fClock.start();
        fPercent = percent;
        QMetaObject::invokeMethod(
            this,
            [this, path, percent] {
                if (!path.isEmpty())
                    setLabelText(fontMetrics().elidedText(path, Qt::ElideMiddle, 380));
                setValue(percent);
            },
            Qt::QueuedConnection);
    }

    // The worker waits for the user, or for the end of the program.
    TFileTransfer::TAnswer AskFromWorker(const QString& existing)
    {
        if (fForAll)
            return *fForAll;
        std::unique_lock lock(fLock);
        fAnswer.reset();
        QMetaObject::invokeMethod(
            this, [this, existing] { Ask(existing); }, Qt::QueuedConnection);
        fAnswers.wait(lock, [this] { return fAnswer || fTransfer.Stopped; });
        return fAnswer.value_or(TFileTransfer::Stop);
    }

    void Ask(const QString& existing)
    {
        QMessageBox box(QMessageBox::Question, windowTitle(),
            QObject::tr("There is already \"%1\" in this folder.").arg(existing.section(QLatin1Char('/'), -1)),
            QMessageBox::NoButton, parentWidget());
        box.setInformativeText(existing);
        const std::pair<QAbstractButton*, TFileTransfer::TAnswer> buttons[] = {
            { box.addButton(QObject::tr("Keep &Both"), QMessageBox::AcceptRole), TFileTransfer::KeepBoth },
            { box.addButton(QObject::tr("&Replace"), QMessageBox::DestructiveRole), TFileTransfer::Replace },
            { box.addButton(QObject::tr("&Skip"), QMessageBox::ActionRole), TFileTransfer::Skip },
            { box.addButton(QMessageBox::Cancel), TFileTransfer::Stop },
        };
        auto* forAll = new QCheckBox(QObject::tr("Do the same for all"));
        box.setCheckBox(forAll);
        box.exec();
        TFileTransfer::TAnswer answer = TFileTransfer::Stop;
        for (const auto& [button, meaning] : buttons)
            if (button == box.clickedButton())
                answer = meaning;
        std::lock_guard guard(fLock);
        if (forAll->isChecked())
            fForAll = answer;
        fAnswer = answer;
        fAnswers.notify_all();
    }

    void End()
    {
        Join();
        hide();
        if (!fTransfer.Errors.isEmpty())
            ShowErrors();
        deleteLater();
    }

    void ShowErrors()
    {
        bool trash = fTransfer.Kind == TFileTransfer::Trash;
        QMessageBox box(QMessageBox::Warning, windowTitle(),
            trash ? QObject::tr("The trash could not take everything.") : QObject::tr("Not everything could be done."),
            trash ? QMessageBox::Cancel : QMessageBox::Ok, parentWidget());
        QStringList shown = fTransfer.Errors.mid(0, ErrorsShown);
        if (fTransfer.Errors.size() > ErrorsShown)
            shown.push_back(QObject::tr("... and %1 more").arg(fTransfer.Errors.size() - ErrorsShown));
        box.setInformativeText(shown.join(QLatin1Char('\n')));
        if (trash)
            box.addButton(QObject::tr("&Delete for Good"), QMessageBox::DestructiveRole);
        box.exec();
        if (trash && box.buttonRole(box.clickedButton()) == QMessageBox::DestructiveRole)
            StartTransfer(parentWidget(), TFileTransfer::Delete, fTransfer.Failed, {});
    }

    TFileTransfer fTransfer;
    std::thread fThread;
    QElapsedTimer fClock;
    int fPercent = -1;
    std::mutex fLock;
    std::condition_variable fAnswers;
    std::optional<TFileTransfer::TAnswer> fAnswer;
    std::optional<TFileTransfer::TAnswer> fForAll;
};

} // namespace

void StartTransfer(QWidget* window, TFileTransfer::TKind kind, const QStringList& sources, const QString& folder)
{
    new TTransferWindow(window ? window->window() : nullptr, kind, sources, folder);
}

bool TransfersRunning()
{
    return Running > 0;
}
