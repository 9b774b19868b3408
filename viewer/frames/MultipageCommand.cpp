#include "viewer/frames/MultipageCommand.h"

#include "controls/commands/Messages.h"
#include "controls/commands/SelectedFiles.h"
#include "imaging/io/registry/FrameCount.h"
#include "platform/SeekableFile.h"
#include "suite/picture/PictureView.h"
#include "viewer/frames/MultipageviewForm.h"
#include "viewer/options/Options.h"

#include <QMainWindow>

namespace {

constexpr int CountAfter = 80; // milliseconds on one file: counting reads it, which must not slow the flipping
constexpr int Moment = 100; // milliseconds that who asks for the frames waits for their count

} // namespace

TMultipageCommand::TMultipageCommand(
    TCommands& commands, const TSelectedFiles& files, TPictureView& view, Qt::DockWidgetArea side, TCondition visible)
    : fCommands(commands)
    , fFiles(files)
    , fView(view)
    , fSide(side)
{
    commands.Add({ "MultipageView1", QObject::tr("Multipage View"), "view-pages-overview", { Qt::CTRL | Qt::Key_M },
        [this] { MultipageView1Click(); }, [this] { return IsShown() || (fHasFrames && Allowed()); },
        [this] { return IsShown(); }, std::move(visible), QObject::tr("Show Multipage View") });
    fCountSoon.setSingleShot(true);
    fCountSoon.setInterval(CountAfter);
    fCountSoon.callOnTimeout([this] { CountFrames(); });
    QObject::connect(&view, &TPictureView::PictureChanged, &commands, [this] {
        if (IsShown() && fView.Path() == fForm->Path() && !fForm->Shows(fView.Path()))
            CheckMultiplePages(); // the file has changed
    });
}

bool TMultipageCommand::IsShown() const
{
    return fForm && fForm->IsShown();
}

void TMultipageCommand::CloseMultipageView()
{
    if (IsShown())
        fForm->close();
}

void TMultipageCommand::CheckMultiplePages()
{
    fCounting.Abandon();
    fShowsWhenCounted = false;
    fCountSoon.start();
}

void TMultipageCommand::CountFrames()
{
    fCountSoon.stop();
    const QString path = fFiles.IsImageSelected() ? fFiles.SelectedPath() : QString();
    const auto work = [path](TWorker&) {
        const TIEOnlyLooking looking;
        return path.isEmpty() ? 0 : IEGetFileFramesCount(path);
    };
    fCounting.Start(work, [this, path](int count) { TakeCount(path, count); });
}

void TMultipageCommand::TakeCount(const QString& path, int count)
{
    fHasFrames = count > 1;
    if (!fHasFrames)
        CloseMultipageView();
    else if (IsShown() && !fForm->Shows(path))
        fForm->Load(path);
    fCommands.Update();
    if (std::exchange(fShowsWhenCounted, false))
        MultipageView1Click();
}

void TMultipageCommand::MultipageView1Click()
{
    if (IsShown())
        return CloseMultipageView();
    if (fCountSoon.isActive())
        CountFrames();
    if (!fCounting.Finish(Moment)) {
        fShowsWhenCounted = true;
        return;
    }
    if (!fHasFrames)
        return;
    if (!fForm) {
        fForm = new TMultipageviewForm1(static_cast<QMainWindow&>(fCommands.Window()), fView.Options());
        QObject::connect(fForm, &TToolWindow::Closed, &fCommands, [this] {
            fCommands.UpdateSoon();
            OnShown(false);
        });
        QObject::connect(fForm, &TMultipageviewForm1::FrameChosen, &fCommands, [this] { ShowFrameIn(fView); });
    }
    fForm->Load(fFiles.SelectedPath());
    OnOpening();
    const bool dockable = Options().General.ImageInfoandMultipageViewDockable;
    fForm->Show(dockable, dockable ? fSide : Qt::LeftDockWidgetArea); // floating, it leaves the preview in sight
    fForm->Frames().setFocus();
    OnShown(true);
}

bool TMultipageCommand::Step(int direction)
{
    if (IsShown())
        fForm->Seek(direction);
    return IsShown();
}

void TMultipageCommand::ShowFrameIn(TPictureView& view) const
{
    if (!IsShown() || fForm->IsReading() || view.Path() != fForm->Path())
        return;
    const THourglass hourglass;
    TZidarUdMView& grid = fForm->Frames();
    const int number = grid.SelectedImage();
    if (TIEBitmap frame; grid.CopyToIEBitmap(number, frame))
        view.ShowFrame(number, frame);
    else
        view.ShowFrame(number, {}, QObject::tr("This frame can't be read."));
}
