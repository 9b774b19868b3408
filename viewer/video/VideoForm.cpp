#include "viewer/video/VideoForm.h"

#include "controls/commands/Messages.h"
#include "controls/commands/SelectedFiles.h"
#include "controls/imageview/ImageView.h"
#include "suite/application/OwnedWindow.h"

#include <QFileInfo>
#include <QLabel>
#include <QScreen>
#include <QToolBar>
#include <QVBoxLayout>

TVideoForm::TVideoForm(QWidget* owner)
    : QDialog(owner, Qt::Window)
    , fCommands(*this)
    , fPicture(new TZidarUdView)
    , fProblem(new QLabel)
    , fPlayer(*fPicture)
{
    setObjectName("VideoForm");
    setModal(true);
    resize(640, 480);
    fCommands.Add({
        { "PlayButton", tr("P&lay"), "media-playback-start", {}, [this] { PlayButtonClick(); },
            [this] { return !fPlayer.Running(); } },
        { "PauseButton", tr("&Pause"), "media-playback-pause", {}, [this] { fPlayer.Pause(); },
            [this] { return fPlayer.Running(); } },
        { "StopButton", tr("&Stop"), "media-playback-stop", {}, [this] { fPlayer.Disconnect(); },
            [this] { return fPlayer.Connected(); } },
        { "CloseButton", tr("Clos&e"), "window-close", { Qt::Key_Escape }, [this] { reject(); } },
    });
    QToolBar* bar = MakeToolBar("ToolBar1", tr("Video"));
    bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    fCommands.Fill(*bar, { "PlayButton", "PauseButton", "StopButton", "", "CloseButton" });

    fPicture->setObjectName("Image1");
    fPicture->SetBackground(clBlack);
    fPicture->SetMouseInteractGeneral(miZoom | miScroll);
    fPicture->SetDelayZoomFilter(true);
    fProblem->setTextFormat(Qt::PlainText);
    fProblem->setAlignment(Qt::AlignCenter);
    fProblem->setWordWrap(true);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(bar);
    layout->addWidget(fPicture, 1);
    layout->addWidget(fProblem, 1);

    connect(&fPlayer, &TIEVideoPlayer::Started, this, &TVideoForm::FitToVideo);
    connect(&fPlayer, &TIEVideoPlayer::Ended, &fCommands, &TCommands::Update);
    connect(&fPlayer, &TIEVideoPlayer::Failed, this, &TVideoForm::ShowProblem);
}

void TVideoForm::Open(const QString& path)
{
    fPath = path;
    setWindowTitle(tr("Video"));
    ShowProblem({});
    show();
    fCommands.Run("PlayButton");
}

void TVideoForm::done(int result)
{
    fPlayer.Disconnect();
    fPicture->Blank();
    QDialog::done(result);
}

void TVideoForm::PlayButtonClick()
{
    if (fPlayer.Connected())
        return fPlayer.Run();
    setWindowTitle(tr("Playing: %1").arg(OneLine(QFileInfo(fPath).fileName())));
    ShowProblem({});
    fPlayer.Connect(fPath);
}

void TVideoForm::FitToVideo(QSize size)
{
    constexpr QSize Around(70, 70), Least(360, 200); // the buttons stay in sight
    fPicture->SetAutoShrink(true);
    if (isMaximized())
        return;
    const QRect desktop = screen()->availableGeometry();
    QRect place({}, (size / devicePixelRatioF() + Around).expandedTo(Least).boundedTo(desktop.size() - Around));
    place.moveCenter(desktop.center());
    if (place.size() != this->size())
        setGeometry(place);
}

void TVideoForm::ShowProblem(const QString& reason)
{
    fProblem->setText(reason);
    fProblem->setHidden(reason.isEmpty());
    fPicture->setVisible(reason.isEmpty());
    fCommands.Update();
}

TVideoForm& GetVideoForm(QWidget& owner)
{
    return OwnedWindow<TVideoForm>(owner);
}

void AddVideoCommands(TCommands& commands, const TSelectedFiles& files)
{
    const TCondition video = [&files] { return files.SelectedCount() == 1 && files.IsVideoSelected(); };
    commands.Add({ "Play1", QObject::tr("Play"), "media-playback-start", { Qt::CTRL | Qt::ALT | Qt::Key_L },
        [&] { GetVideoForm(commands.Window()).Open(files.SelectedPath()); }, video });
    commands.AddMenu({ "Video1", QObject::tr("Video"), "", { "Play1" }, video });
}
