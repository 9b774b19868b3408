#include "carrowby/multimedia/MultimediaPage.h"

#include "carrowby/multimedia/MultimediaProgramsChooser.h"
#include "platform/Processes.h"
#include "suite/options/OptionsWindow.h"

#include <QBoxLayout>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QProcess>
#include <QPushButton>

TMultimediaPage::TMultimediaPage(TCheckOption& setMultimedia, TTextOption& mediaFile)
    : fSetMultimedia(setMultimedia)
    , fMediaFile(mediaFile)
{
    QLineEdit* path = MakeControl(mediaFile);
    path->setReadOnly(true);
    QPushButton* browse = MakeButton("BrowseMultimedia", tr("Browse"), [this] { BrowseMultimediaClick(); });
    browse->setToolTip(tr("Browse Multimedia File"));
    QPushButton* programs = MakeButton(
        "ChooseProgramsButton", tr("Choose Programs"), [this] { GetMultimediaProgramsChooserForm(*window()).exec(); });
    programs->setToolTip(tr("Choose and Configure Programs/Parameters"));

    auto* panel = new QWidget;
    auto* line = new QHBoxLayout(panel);
    line->setContentsMargins({});
    line->addWidget(new QLabel(tr("Media File:")));
    line->addWidget(path, 1);
    line->addWidget(browse);
    line->addWidget(programs);

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(MakeControl(setMultimedia));
    layout->addWidget(panel);
    layout->addStretch();
    setMultimedia.Watch(panel, [this, panel] { panel->setVisible(fSetMultimedia); });
}

void TMultimediaPage::BrowseMultimediaClick()
{
    QStringList extensions = MultimediaExtensions;
    extensions.removeDuplicates();
    const QString title = tr("Browse Multimedia File");
    // Qt's own dialog matches either case.
    const QString path = QFileDialog::getOpenFileName(window(), title, fMediaFile,
        tr("All Supported Multimedia Files (*%1)").arg(extensions.join(" *")), nullptr,
        QFileDialog::DontUseNativeDialog | QFileDialog::HideNameFilterDetails);
    if (!path.isEmpty())
        fMediaFile = path;
}

// A player that fails is no reason to hold up the show with a message.
void TMultimediaPage::StartMultimediaFile()
{
    if (!fSetMultimedia || std::exchange(fMultimediaLaunched, true))
        return;
    const QFileInfo file(fMediaFile.Value());
    const qsizetype row = MultimediaExtensions.indexOf(u'.' + file.suffix().toLower()) + 1;
    if (row == 0)
        return;
    const TProgramGrid& grid = GetMultimediaProgramsChooserForm(*window()).Programs();
    const QString path = file.absoluteFilePath();
    if (const QString program = grid.Columns[pcPath][row]; program.isEmpty())
        OpenWithDesktop(path, this, [] { });
    else
        QProcess::startDetached(program, QProcess::splitCommand(grid.Columns[pcParameters][row]) << path);
}
