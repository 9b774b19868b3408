#include "carrowby/multimedia/MultimediaPage.h"

#include "carrowby/multimedia/MultimediaProgramsChooser.h"
#include "carrowby/options/Controls.h"
#include "carrowby/show/Show.h"
#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "platform/desktop/Processes.h"

#include <QBoxLayout>
#include <QFileDialog>
#include <QLineEdit>
#include <QProcess>
#include <QPushButton>
#include <QStandardPaths>

TMultimediaPage::TMultimediaPage(TCarrowbyOptions& options, const TShow& show)
    : fOptions(options)
    , fShow(show)
{
    connect(&show, &TShow::Started, this, &TMultimediaPage::StartMultimediaFile);
    // Pictures that arrive in a watched folder stop the show for no moment that anybody sees: its music plays on.
    const auto end = [this] {
        fMultimediaLaunched &= fShow.Running();
        TellSilence();
    };
    connect(&show, &TShow::Stopped, this, end, Qt::QueuedConnection);

    QLineEdit* path = MakeControl(options.MediaFile);
    path->setMinimumWidth(400);
    path->setReadOnly(true);
    QPushButton* browse = MakeButton("BrowseMultimedia", tr("Browse"), [this] { BrowseMultimediaClick(); });
    browse->setToolTip(tr("Browse Multimedia File"));
    QPushButton* programs = MakeButton("ChooseProgramsButton", tr("Choose Programs"),
        [this] { WaitForAnswer(GetMultimediaProgramsChooserForm(*window())); });
    programs->setToolTip(tr("Choose and Configure Programs/Parameters"));

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(MakeSwitchedPage(options.SetMultimedia, tr("Plays music with the show"),
        MakeColumn({ MakeRow({ Labelled(options.MediaFile.Caption, path), browse, programs }) })));
}

void TMultimediaPage::BrowseMultimediaClick()
{
    QStringList extensions = MultimediaExtensions;
    extensions.removeDuplicates();
    const QString title = tr("Browse Multimedia File");
    const QString last = fOptions.MediaFile;
    const QString start = last.isEmpty() ? QStandardPaths::writableLocation(QStandardPaths::MusicLocation) : last;
    // Qt's own dialog matches either case.
    const QString path = WaitForAnswer([&] {
        return QFileDialog::getOpenFileName(window(), title, start,
            tr("All Supported Multimedia Files (*%1)").arg(extensions.join(" *")), nullptr,
            QFileDialog::DontUseNativeDialog | QFileDialog::HideNameFilterDetails);
    });
    if (!path.isEmpty())
        fOptions.MediaFile = path;
}

void TMultimediaPage::StartMultimediaFile()
{
    if (!fOptions.SetMultimedia || std::exchange(fMultimediaLaunched, true))
        return;
    const QFileInfo file(fOptions.MediaFile.Value());
    const qsizetype row = MultimediaExtensions.indexOf(u'.' + file.suffix().toLower()) + 1;
    if (row == 0)
        return;
    constexpr int SlowestStart = 10'000; // milliseconds
    fPlayerComes.setRemainingTime(SlowestStart);
    const TProgramGrid& grid = GetMultimediaProgramsChooserForm(*window()).Programs();
    const QString path = file.absoluteFilePath();
    const auto failed = [this, name = file.fileName()] {
        if (fPlayerComes.hasExpired()) // it has played
            return;
        fUnplayed = name;
        TellSilence();
    };
    if (const QString program = grid.Columns[pcPath][row]; program.isEmpty())
        OpenWithDesktop(path, this, failed);
    else if (!QProcess::startDetached(program, QProcess::splitCommand(grid.Columns[pcParameters][row]) << path))
        failed();
}

// A player that fails is no reason to hold up the show with a message.
void TMultimediaPage::TellSilence()
{
    if (fShow.Running() || fUnplayed.isEmpty())
        return;
    ShowNote(*window(),
        tr("\"%1\" wasn't played: it is gone, or no program was found for it. See \"Multimedia\", \"Choose Programs\".")
            .arg(std::exchange(fUnplayed, {})));
}
