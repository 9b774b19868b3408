#include "carrowby/zoomview/ZoomViewForm.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/imageview/ImageView.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/io/hub/IO.h"

#include <QKeyEvent>
#include <QScreen>
#include <QVBoxLayout>

TZoomViewForm::TZoomViewForm(QWidget* parent)
    : QDialog(parent, Qt::Window | Qt::FramelessWindowHint)
    , fView(new TZidarUdView)
{
    setWindowTitle(tr("Zoom View"));
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(fView);
    fView->SetBackground(clBlack);
    fView->SetDelayZoomFilter(true);
    connect(fView, &TZidarUdView::KeyDown, this, &TZoomViewForm::ZidarUdView1KeyDown);
}

void TZoomViewForm::Execute(const TPictureWish& wish, bool selectionZoom)
{
    setScreen(parentWidget()->screen());
    setGeometry(screen()->geometry());
    const TShown wanted { wish, IEStampOfFile(wish.Path), IEGlobalSettings().EnableCMS };
    if (wanted != fShown && !Load(wanted))
        return ShowWarning(parentWidget(), windowTitle(), tr("Sorry, image is not valid"), PictureLoader().Error());
    fView->SetMouseInteractGeneral(selectionZoom ? miSelectZoom : miScroll);
    fView->Deselect();
    fView->setFocus();
    setWindowState(Qt::WindowFullScreen);
    WaitForAnswer(*this);
}

bool TZoomViewForm::Load(const TShown& picture)
{
    const THourglass hourglass;
    const bool isNew = picture.Wish.Path != fShown.Wish.Path;
    const bool loaded = PictureLoader().Load(*fView, picture.Wish);
    fShown = loaded ? picture : TShown();
    fShown.Stamp = fView->IO().Params().FileStamp;
    fView->setAccessibleName(fShown.Wish.Path.section('/', -1));
    if (!loaded)
        fView->Blank();
    if (isNew) {
        fView->SetZoom(100);
        fView->CenterOn(QRectF({}, fView->PageSize()).center());
    }
    return loaded;
}

void TZoomViewForm::ZidarUdView1KeyDown(QKeyEvent* event)
{
    const double step = 1 + fView->MouseWheelParams.Variation / 100.0;
    if (event->key() == Qt::Key_Escape || event->keyCombination() == (Qt::CTRL | Qt::Key_L))
        reject();
    else if (event->text() == "+")
        fView->ZoomBy(step);
    else if (event->text() == "-")
        fView->ZoomBy(1 / step);
    else
        return;
    event->accept();
}
