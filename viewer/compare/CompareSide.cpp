#include "viewer/compare/CompareSide.h"

#include "controls/commands/Messages.h"
#include "controls/commands/StatusPanel.h"
#include "controls/curves/HistogramBox.h"
#include "controls/imageview/FocusFrame.h"
#include "controls/imageview/ImageView.h"
#include "controls/imageview/PictureLoader.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/processing/engine/Proc.h"
#include "platform/Volumes.h"
#include "suite/favorites/CopyMoveDelete.h"
#include "viewer/options/Options.h"

#include <QEvent>
#include <QFileInfo>
#include <QToolBar>
#include <QVBoxLayout>

TCompareSide::TCompareSide(TCommands& commands, int number)
    : fView(new TZidarUdView)
    , fHistogram(new THistogramBox)
    , fStatus(new TStatusPanel)
{
    const QByteArray suffix = QByteArray::number(number);
    AddCopyMoveDeleteMenu(commands,
        { suffix, tr("Copy/ Move / Delete Image %1").arg(number),
            tr("Are you sure you want to move this file to the Recycle Bin?"), [this] { return ShownFile(); } });
    QToolBar* bar = MakeToolBar(number == 1 ? "ToolBar2" : "ToolBar3", tr("Image %1").arg(number));
    bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    commands.Fill(*bar, { "CopyMoveDeleteButton" + suffix });

    fView->setObjectName("ZidarUdView" + suffix);
    fView->SetMouseInteractGeneral(miZoom | miScroll);
    fView->SetDelayZoomFilter(true);
    fView->Proc().AutoUndo = false;
    fView->installEventFilter(this);
    ShowFocusOf(*fView);
    fHistogram->setObjectName("HistogramBox" + suffix);
    fHistogram->hide();
    fStatus->setObjectName("StatusPanel" + suffix);
    fStatus->setContentsMargins(8, 4, 8, 0);

    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Expanding); // the two are equally wide
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(bar);
    layout->addWidget(fView, 1);
    layout->addWidget(fHistogram);
    layout->addWidget(fStatus);
    connect(fView, &TZidarUdView::ViewChange, this, &TCompareSide::ShowStatus);
    connect(&MovedFiles(), &TMovedFiles::Moved, this, [this](const TFileMoves& moves) {
        if (fFile.Follow(moves))
            FollowName();
    });
    connect(&fWatch, &TFolderWatch::Changed, this, &TCompareSide::FolderChanged);
}

TCompareSide::TPicture TCompareSide::Read(const QString& path, bool upright, TWorker& worker)
{
    const TPictureWish wish { .Path = path, .Upright = upright, .RawInHalf = false, .InShape = true };
    TPicture picture;
    picture.File = TPictureFile::With(path, [&] {
        picture.Image = PictureLoader().Decode(wish, worker.StopFlag());
        return picture.Image ? PictureLoader().RecordOf(*picture.Image).FileStamp : TFileStamp();
    });
    return picture;
}

QString TCompareSide::Show(const TPicture& picture)
{
    fFile = picture.File;
    fIsFound = true;
    const bool loaded = picture.Image && PictureLoader().Show(*fView, picture.Image);
    if (loaded && fView->CurrentBitmap().PixelFormat() != ie24RGB) { // the measures are those of colours
        fView->CurrentBitmap().SetPixelFormat(ie24RGB);
        fView->Update();
    }
    fFileSize = fView->BitmapRect().size();
    fView->Fit();
    FollowName();
    return loaded ? QString() : OneLine(Path()) + ": " + PictureLoader().Error();
}

void TCompareSide::Turn(int degrees)
{
    if (degrees % 180 != 0)
        fFileSize.transpose();
    fView->Proc().Rotate(degrees);
}

bool TCompareSide::IsOutdated()
{
    (void)Find(); // else another file may have its name now
    return VolumeAnswers(Path()) && !fFile.IsUntouched()
        && QFileInfo(Path()).isReadable(); // else it may be on its way to another place
}

bool TCompareSide::Find()
{
    const QString before = Path();
    const bool wasFound = std::exchange(fIsFound, fFile.Find());
    if (Path() != before)
        FollowName();
    else if (wasFound != fIsFound)
        ShowStatus();
    return fIsFound;
}

// Its name may change hands between two looks.
QList<TFile> TCompareSide::ShownFile()
{
    if (!Find())
        return {};
    const TFile file = IEFileAt(Path());
    return Find() && Path() == file.Path ? QList<TFile> { file } : QList<TFile>();
}

void TCompareSide::FollowName()
{
    fWatch.Watch(QFileInfo(Path()).path());
    ShowStatus();
    Q_EMIT FolderChanged(); // what the watch hadn't told yet, or what came before it
}

void TCompareSide::Clear()
{
    fWatch.Watch({});
    fView->Blank();
    fHistogram->SetHistogram({});
}

void TCompareSide::ShowHistogram(bool show)
{
    if (show && !fView->IsEmpty())
        fHistogram->SetBitmap(fView->CurrentBitmap());
    fHistogram->setVisible(show);
}

void TCompareSide::ShowStatus()
{
    const QString name = QFileInfo(fFile.Path()).fileName();
    const QString details = fIsFound
        ? QString::asprintf(" -  (%d x %d) @ %-4.0f%%", fFileSize.width(), fFileSize.height(), fView->Zoom())
        : tr(" - This file is gone.");
    fStatus->SetText(name, details);
    fView->setAccessibleName(name + details);
}

bool TCompareSide::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::Enter)
        fView->setFocus();
    return false;
}
