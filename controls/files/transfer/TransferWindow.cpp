#include "controls/files/transfer/TransferWindow.h"

#include "controls/commands/Messages.h"
#include "controls/commands/WorkBar.h"
#include "controls/widgets/ProgressWindow.h"
#include "platform/DateTexts.h"
#include "platform/EndOfProgram.h"
#include "platform/Ticket.h"

#include <QCheckBox>
#include <QFileInfo>
#include <QLocale>
#include <QPointer>
#include <QPushButton>
#include <QScopeGuard>

#include <thread>

namespace {

std::function<void(const QString& path)> DeletionListener;

constexpr const char* const Titles[] = { "Copying", "Moving", "Linking", "Moving to the Trash", "Deleting" };

// A folder has no size.
QString SizeAndDate(const QString& path)
{
    const QFileInfo file(path);
    const QString date = ShownDateTime(file.lastModified());
    const QString size = QLocale().formattedDataSize(file.size(), 2, QLocale::DataSizeTraditionalFormat);
    return file.isDir() ? date : size + ", " + date;
}

// As they were when they were refused the last time: nobody may have meant them as they are when the answer comes.
struct TRefused
{
    QSet<QString> Files; // their paths
    TFileTransfer::TFacts Facts;
    QSet<QString> Kept; // since their last Delete, and the folders that they are in

    static QString Text() { return QObject::tr("%1 could not be moved to the trash."); }
    static QString Verb() { return QObject::tr("&Delete for Good"); }
};

QString FileOf(const QString& error) // which begins with its path
{
    return error.section(": ", 0, -2);
}

std::weak_ptr<TRefused> Refused; // while files go to the trash, or the bar asks about them

struct TTransfer
{
    QPointer<QWidget> Window;
    TFileTransfer Files = {};
    QString Title = {};
    QPointer<TWorkLine> Line = {};
    TFileTransfer::TAnswer Answer = TFileTransfer::Stop;
    bool AnswerIsForAll = false;
    QPointer<TMessageBox> Question = {};
    std::function<void()> Done = {};
    std::function<void(const TFollowedFiles& files)> Undone = {};
    std::optional<TTicket> Ticket = {}; // what earlier commands write into the files goes with them
    std::shared_ptr<TRefused> Refused = {}; // by the trash

    void Ask(const QString& existing, const QStringList& facts, const std::function<void()>& answered)
    {
        Question = new TMessageBox(QMessageBox::Question, Title, QMessageBox::NoButton, Window);
        TMessageBox& box = *Question;
        const QString folder = existing.section('/', -2, -2);
        SetMessageTexts(box,
            QObject::tr("There is already \"%1\" in \"%2\".")
                .arg(existing.section('/', -1), folder.isEmpty() ? "/" : folder),
            facts);
        QPushButton* const keepBoth = box.addButton(QObject::tr("Keep &Both"), QMessageBox::AcceptRole);
        const QHash<const QAbstractButton*, TFileTransfer::TAnswer> meanings = {
            { keepBoth, TFileTransfer::KeepBoth },
            { box.addButton(QObject::tr("&Replace"), QMessageBox::DestructiveRole), TFileTransfer::Replace },
            { box.addButton(QObject::tr("&Skip"), QMessageBox::ActionRole), TFileTransfer::Skip },
            { box.addButton(QMessageBox::Cancel), TFileTransfer::Stop },
        };
        box.setCheckBox(new QCheckBox(QObject::tr("Do the same for all")));
        box.setDefaultButton(keepBoth); // it loses nothing
        const auto take = [this, &box, meanings, answered](const QAbstractButton* clicked) {
            Answer = meanings.value(clicked, TFileTransfer::Stop);
            AnswerIsForAll = box.checkBox()->isChecked();
            answered();
        };
        box.OpenInBar(take, Line);
    }

    void GiveBackUndone() const
    {
        const QStringList failed = Files.Failed.keys();
        const QSet<QString> undone = QSet(failed.begin(), failed.end()) + QSet(Files.Left.begin(), Files.Left.end());
        if (Undone && !undone.isEmpty())
            Undone(Files.Sources->Only(undone));
    }

    void TellFilms() const
    {
        if (!Files.Films.isEmpty())
            ShowInformation(Window, Title,
                QObject::tr("These films stayed where they are. Viewer lists them with View \u203A File Types \u203A "
                            "All Known Image+Video Formats."),
                Files.Films.join('\n'));
    }

    void TellLeft() const
    {
        static const char* const Undone[] = { "copied", "moved", "linked", "moved to the trash", "deleted" };
        if (!Files.Left.isEmpty())
            ShowInformation(Window, Title,
                QObject::tr("Stopped: %1 of %2 were not, or not wholly, %3.")
                    .arg(Files.Left.size())
                    .arg(Files.Sources->Given().size())
                    .arg(QObject::tr(Undone[Files.Kind])),
                Files.Left.join('\n'));
    }
};

void Start(const std::shared_ptr<TTransfer>& transfer);

std::shared_ptr<TTransfer> MakeDeletion(QWidget* window, TFileTransfer::TFiles sources, std::function<void()> done)
{
    auto deletion = std::make_shared<TTransfer>(window);
    deletion->Files.Kind = TFileTransfer::Delete;
    deletion->Files.Sources = std::move(sources);
    deletion->Files.OnDeleted = DeletionListener;
    deletion->Done = std::move(done);
    return deletion;
}

void AskAboutRefused(const std::shared_ptr<TTransfer>& transfer)
{
    const TFileTransfer& files = transfer->Files;
    if (files.Failed.isEmpty() || !transfer->Window) // it was closed
        return ShowFailures(transfer->Window, transfer->Title, TRefused::Text(), files.Errors);
    const auto refused = transfer->Refused;
    QSet<QString> kept;
    for (const auto& [given, file] : files.Failed.asKeyValueRange()) // it may have got another name since
        if (refused->Kept.contains(given) || refused->Kept.contains(file.Path))
            kept += file.Path;
        else
            refused->Files += file.Path;
    QStringList errors = files.Errors;
    errors.removeIf([&kept](const QString& line) { return kept.contains(FileOf(line)); });
    if (errors.isEmpty())
        return;
    refused->Facts.insert(files.Noted);
    AskInBar(transfer->Window, transfer->Title, TRefused::Text(), errors, TRefused::Verb(), [=] {
        QSet<QString> chosen;
        for (const auto& [given, file] : transfer->Files.Failed.asKeyValueRange())
            if (transfer->Window && refused->Files.remove(file.Path)) // else it is kept, or another answer has it
                chosen += given;
        if (chosen.isEmpty())
            return;
        const auto deletion = MakeDeletion(transfer->Window,
            std::make_shared<const TFollowedFiles>(transfer->Files.Sources->Only(chosen)), transfer->Done);
        deletion->Files.Noted = refused->Facts;
        Start(deletion);
    });
}

void Run(const std::shared_ptr<TTransfer>& transfer, TWorker& worker)
{
    const auto end = qScopeGuard([&transfer] { transfer->Ticket.reset(); });
    transfer->Ticket->Wait(&worker);
    TFileTransfer& files = transfer->Files;
    if (worker.Stopped()) { // the files may still be noted, and its turn didn't come
        files.Stopped = true;
        files.Left = files.Sources->Given();
        return;
    }
    if (!files.IsRemoval()) // later commands get what that leaves
        transfer->Ticket.reset();
    files.OnProgress = [&](const QString& path, int percent) {
        worker.Report(percent, path);
        if (worker.Stopped())
            files.Stopped = true;
    };
    files.OnProgress({}, 0);
    files.OnConflict = [&](const QString& source, const QString& existing) {
        const QStringList facts { QObject::tr("Existing: %1").arg(SizeAndDate(existing)),
            QObject::tr("New: %1").arg(SizeAndDate(source)) };
        if (transfer->AnswerIsForAll)
            return transfer->Answer == TFileTransfer::Replace ? TFileTransfer::ReplaceOld : transfer->Answer;
        const bool isAnswered = worker.AskAndWait(
            [transfer, existing, facts](const auto& answered) { transfer->Ask(existing, facts, answered); });
        return isAnswered ? transfer->Answer : TFileTransfer::Stop;
    };
    files.Run();
}

TTicket::TUse UseOf(const TFileTransfer& files)
{
    if (files.Kind == TFileTransfer::Copy || files.Kind == TFileTransfer::Link)
        return TTicket::Reads;
    const auto staysOnVolume = [&files](const TFile& file) {
        return file.Id.Exists() && file.Id.Volume == files.Target->Chosen()[0].Id.Volume;
    };
    const bool isMove = files.Kind == TFileTransfer::Move;
    return isMove && std::ranges::all_of(files.Sources->Chosen(), staysOnVolume) ? TTicket::Moves : TTicket::Writes;
}

// A dialog in which files were deleted may be closed before they have gone.
QWidget* WindowThatStays(QWidget* window)
{
    while (window && window->isModal() && window->parentWidget())
        window = window->parentWidget()->window();
    return window;
}

void Start(const std::shared_ptr<TTransfer>& transfer)
{
    transfer->Title = QObject::tr(Titles[transfer->Files.Kind]);
    transfer->Ticket = TTicket(transfer->Files.Sources->Chosen(), UseOf(transfer->Files));
    transfer->Files.Announce();
    if (transfer->Files.Kind == TFileTransfer::Move)
        KeepRefused(transfer->Files.Sources->Given());
    if (transfer->Files.Kind == TFileTransfer::Trash) {
        transfer->Refused = Refused.lock();
        if (!transfer->Refused)
            Refused = transfer->Refused = std::make_shared<TRefused>();
        for (const QString& path : transfer->Files.Sources->Given())
            transfer->Refused->Kept.remove(path);
    }
    const auto work = [transfer](TWorker& worker) { Run(transfer, worker); };
    const auto end = [transfer] {
        delete transfer->Question; // it was stopped
        if (transfer->Window && transfer->Done)
            transfer->Done();
        transfer->GiveBackUndone();
        transfer->TellLeft();
        transfer->TellFilms();
        if (transfer->Files.Kind == TFileTransfer::Trash && !transfer->Files.Errors.isEmpty())
            AskAboutRefused(transfer);
        else
            ShowFailures(transfer->Window, transfer->Title, QObject::tr("Not everything could be done."),
                transfer->Files.Errors);
    };
    const bool isBrief = transfer->Files.Kind == TFileTransfer::Trash && transfer->Files.Sources->Given().size() == 1;
    transfer->Line = RunWithProgress(isBrief ? nullptr : WindowThatStays(transfer->Window), transfer->Title, work, end);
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

std::function<void(bool agreed)> PrepareDeletion(
    QWidget* window, std::shared_ptr<const TFollowedFiles> sources, std::function<void()> done)
{
    const auto deletion = MakeDeletion(window->window(), std::move(sources), std::move(done));
    // The deletion waits for this ticket with its own.
    std::thread([deletion, ticket = TTicket(deletion->Files.Sources->Chosen())] {
        const TBusyThread busy;
        ticket.Wait();
        deletion->Files.NoteSources();
    }).detach();
    return [deletion](bool agreed) {
        if (agreed)
            Start(deletion);
        else
            deletion->Files.Stopped = true;
    };
}

void StartTransfer(QWidget* window, TFileTransfer::TKind kind, std::shared_ptr<const TFollowedFiles> sources,
    const QString& folder, std::function<void()> done, std::function<void(const TFollowedFiles& files)> undone)
{
    const auto transfer = std::make_shared<TTransfer>(window ? window->window() : nullptr);
    transfer->Files.Kind = kind;
    transfer->Files.Sources = std::move(sources);
    if (!folder.isEmpty()) // it may get another name while earlier commands still write
        transfer->Files.Target = std::make_shared<const TFollowedFiles>(QStringList(folder));
    transfer->Done = std::move(done);
    transfer->Undone = std::move(undone);
    Start(transfer);
}

void KeepRefused(const QStringList& paths)
{
    const auto refused = Refused.lock();
    QSet<QString> kept;
    for (const QString& path : refused ? paths : QStringList())
        for (QString at = path; !at.isEmpty(); at.truncate(at.lastIndexOf(u'/'))) {
            refused->Kept += at;
            if (refused->Files.remove(at))
                kept += at;
        }
    if (!kept.isEmpty())
        TakeBackQuestion(QObject::tr(Titles[TFileTransfer::Trash]), TRefused::Text(), TRefused::Verb(),
            [&kept](const QString& line) { return kept.contains(FileOf(line)); });
}
