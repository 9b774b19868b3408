#include "controls/files/transfer/TransferWindow.h"

#include "controls/commands/Attention.h"
#include "controls/commands/BesideWork.h"
#include "controls/commands/Messages.h"
#include "controls/widgets/ProgressWindow.h"
#include "controls/widgets/QuietWork.h"
#include "platform/DateTexts.h"
#include "platform/Ticket.h"

#include <QCheckBox>
#include <QFileInfo>
#include <QLocale>
#include <QPointer>
#include <QPushButton>

namespace {

std::function<void(const QString& path)> DeletionListener;

// A folder has no size.
QString SizeAndDate(const QString& path)
{
    const QFileInfo file(path);
    const QString date = ShownDateTime(file.lastModified());
    const QString size = QLocale().formattedDataSize(file.size(), 2, QLocale::DataSizeTraditionalFormat);
    return file.isDir() ? date : size + ", " + date;
}

struct TTransfer
{
    QPointer<QWidget> Window;
    TFileTransfer Files = {};
    QString Title = {};
    TFileTransfer::TAnswer Answer = TFileTransfer::Stop;
    bool AnswerIsForAll = false;
    const int Asked = InputsSoFar(); // with that key or click
    int Answered = -1; // the last question, likewise
    bool IsAwaited = false; // the next one, since the last had the keys
    QPointer<TMessageBox> Question = {};
    std::function<void()> Done = {};
    std::optional<TTicket> Ticket = {}; // what earlier commands write into the files goes with them

    void Ask(const QString& existing, const QStringList& facts, const std::function<void()>& answered)
    {
        Question = new TMessageBox(QMessageBox::Question, Title, QMessageBox::NoButton, Window);
        TMessageBox& box = *Question;
        SetMessageTexts(box, QObject::tr("There is already \"%1\" in this folder.").arg(existing.section('/', -1)),
            QStringList(existing) + facts);
        QPushButton* const keepBoth = box.addButton(QObject::tr("Keep &Both"), QMessageBox::AcceptRole);
        const QHash<const QAbstractButton*, TFileTransfer::TAnswer> meanings = {
            { keepBoth, TFileTransfer::KeepBoth },
            { box.addButton(QObject::tr("&Replace"), QMessageBox::DestructiveRole), TFileTransfer::Replace },
            { box.addButton(QObject::tr("&Skip"), QMessageBox::ActionRole), TFileTransfer::Skip },
            { box.addButton(QMessageBox::Cancel), TFileTransfer::Stop },
        };
        box.setCheckBox(new QCheckBox(QObject::tr("Do the same for all")));
        box.setDefaultButton(keepBoth); // it loses nothing
        const int inputs = InputsSoFar();
        const bool isNext = inputs == Answered;
        const TOccasion occasion(isNext ? TOccasion::Next : inputs == Asked ? TOccasion::Later : TOccasion::News);
        const auto take = [this, &box, meanings, answered](const QAbstractButton* clicked) {
            Answer = meanings.value(clicked, TFileTransfer::Stop);
            AnswerIsForAll = box.checkBox()->isChecked();
            Answered = InputsSoFar();
            IsAwaited = HadKeys(box);
            answered();
        };
        box.OpenBeside(take, isNext ? IsAwaited : IsAskedFor());
    }

    static void Start(const std::shared_ptr<TTransfer>& transfer);

    void ShowErrors() const
    {
        static const char* const Undone[] = { "copied", "moved", "linked", "moved to the trash", "deleted" };
        if (!Files.Left.isEmpty())
            ShowInformation(Window, Title,
                QObject::tr("Stopped: %1 of %2 were not, or not wholly, %3.")
                    .arg(Files.Left.size())
                    .arg(Files.Sources.size())
                    .arg(QObject::tr(Undone[Files.Kind])),
                Files.Left.join('\n'));
        if (Files.Kind == TFileTransfer::Trash)
            AskAboutRefused();
        else
            ShowFailures(Window, Title, QObject::tr("Not everything could be done."), Files.Errors);
    }

    // What the trash has refused until the person paused, in one question.
    static void AskAboutRefused();
};

std::vector<std::shared_ptr<TTransfer>> Refused;

void TTransfer::AskAboutRefused()
{
    if (IsInterrupting())
        return WhenPaused(AskAboutRefused);
    const auto refused = std::exchange(Refused, {});
    if (refused.empty())
        return;
    QStringList errors;
    QList<TFile> files;
    for (const auto& transfer : refused) {
        errors += transfer->Files.Errors;
        files += transfer->Files.Failed;
    }
    const QPointer<QWidget> window = refused.front()->Window;
    const QString title = refused.front()->Title, text = QObject::tr("This could not be moved to the trash.");
    if (files.isEmpty() || !window) // the program ends
        return ShowFailures(window, title, text, errors);
    auto* box = new TMessageBox(QMessageBox::Warning, title, QMessageBox::Cancel, window);
    SetMessageTexts(*box, text, errors);
    const QAbstractButton* forGood = box->addButton(QObject::tr("&Delete for Good"), QMessageBox::DestructiveRole);
    box->setDefaultButton(QMessageBox::Cancel);
    const auto done = [refused] {
        for (const auto& transfer : refused)
            if (transfer->Window && transfer->Done)
                transfer->Done();
    };
    const auto chosen = std::make_shared<const TFollowedFiles>(files);
    box->Open([=](const QAbstractButton* clicked) {
        if (clicked == forGood)
            StartTransfer(window, TFileTransfer::Delete, chosen, {}, done);
    });
}

void Run(const std::shared_ptr<TTransfer>& transfer, TWorker& worker)
{
    transfer->Ticket->Wait();
    transfer->Ticket.reset();
    TFileTransfer& files = transfer->Files;
    files.OnProgress = [&](const QString& path, int percent) {
        worker.Report(percent, path);
        if (worker.Stopped())
            files.Stopped = true;
    };
    files.OnConflict = [&](const QString& source, const QString& existing) {
        const QStringList facts { QObject::tr("Existing: %1").arg(SizeAndDate(existing)),
            QObject::tr("New: %1").arg(SizeAndDate(source)) };
        if (transfer->AnswerIsForAll)
            return transfer->Answer;
        const bool isAnswered = worker.AskAndWait(
            [transfer, existing, facts](const auto& answered) { transfer->Ask(existing, facts, answered); });
        return isAnswered ? transfer->Answer : TFileTransfer::Stop;
    };
    files.Run();
}

void TTransfer::Start(const std::shared_ptr<TTransfer>& transfer)
{
    static const char* const Titles[] = { "Copying", "Moving", "Linking", "Moving to the Trash", "Deleting" };
    transfer->Title = QObject::tr(Titles[transfer->Files.Kind]);
    transfer->Ticket = TTicket(transfer->Files.Sources);
    const auto work = [transfer](TWorker& worker) { Run(transfer, worker); };
    const auto end = [transfer] {
        delete transfer->Question; // it was stopped
        if (transfer->Window && transfer->Done)
            transfer->Done();
        if (transfer->Files.Kind == TFileTransfer::Trash && !transfer->Files.Errors.isEmpty())
            Refused.push_back(transfer);
        WhenPaused([transfer] { transfer->ShowErrors(); });
    };
    if (transfer->Files.Kind != TFileTransfer::Trash || transfer->Files.Sources.size() > 1)
        return RunWithProgress(transfer->Window, transfer->Title, work, end);
    RunQuietly(transfer->Window, transfer->Title, work, [end](QWidget*) { end(); });
}

} // namespace

void SetDeletionListener(const std::function<void(const QString& path)>& listener)
{
    DeletionListener = listener;
}

void StartTransfer(QWidget* window, TFileTransfer::TKind kind, const QStringList& sources, const QString& folder,
    std::function<void()> done)
{
    StartTransfer(window, kind, std::make_shared<const TFollowedFiles>(sources), folder, std::move(done));
}

void StartTransfer(QWidget* window, TFileTransfer::TKind kind, std::shared_ptr<const TFollowedFiles> sources,
    const QString& folder, std::function<void()> done)
{
    const auto transfer = std::make_shared<TTransfer>(window ? window->window() : nullptr);
    transfer->Files.Kind = kind;
    transfer->Files.Sources = sources->Given();
    transfer->Files.Followed = std::move(sources);
    transfer->Files.Folder = folder;
    if (!folder.isEmpty()) // it may get another name while earlier commands still write
        transfer->Files.Target = std::make_shared<const TFollowedFiles>(QStringList(folder));
    transfer->Files.OnDeleted = DeletionListener;
    transfer->Done = std::move(done);
    TTransfer::Start(transfer);
}
