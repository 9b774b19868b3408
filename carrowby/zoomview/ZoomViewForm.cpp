#include "carrowby/zoomview/ZoomViewForm.h"

#include "controls/commands/Messages.h"
#include "controls/imageview/ImageView.h"
#include "controls/imageview/PictureLoader.h"

#include <QKeyEvent>
#include <QScreen>
#include <QVBoxLayout>

TZoomViewForm::TZoomViewForm(QWidget* parent)
    : QDialog(parent, Qt::Window | Qt::FramelessWindowHint)
    , fZidarUdView1(new TZidarUdView)
{
    setWindowTitle(tr("Zoom View"));
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(fZidarUdView1);
    fZidarUdView1->SetBackground(clBlack);
    fZidarUdView1->SetDelayZoomFilter(true);
    connect(fZidarUdView1, &TZidarUdView::KeyDown, this, &TZoomViewForm::ZidarUdView1KeyDown);
}

void TZoomViewForm::Execute(const QString& path, bool upright, bool selectionZoom)
{
    setGeometry(parentWidget()->screen()->geometry());
    if (path != fZoomImageName && !Load(path, upright))
        return ShowWarning(parentWidget(), windowTitle(), tr("Sorry, image is not valid"), PictureLoader().Error());
    fZidarUdView1->SetMouseInteractGeneral(selectionZoom ? miSelectZoom : miScroll);
    fZidarUdView1->Deselect();
    fZidarUdView1->setFocus();
    setWindowState(Qt::WindowFullScreen);
    exec();
}

bool TZoomViewForm::Load(const QString& path, bool upright)
{
    const THourglass hourglass;
    const bool loaded = PictureLoader().Load(*fZidarUdView1, { .Path = path, .Upright = upright });
    fZoomImageName = loaded ? path : QString();
    fZidarUdView1->setAccessibleName(fZoomImageName.section('/', -1));
    if (!loaded)
        fZidarUdView1->Blank();
    fZidarUdView1->SetZoom(100);
    fZidarUdView1->CenterOn(QRectF(fZidarUdView1->BitmapRect()).center());
    return loaded;
}

void TZoomViewForm::ZidarUdView1KeyDown(QKeyEvent* event)
{
    const double step = 1 + fZidarUdView1->MouseWheelParams.Variation / 100.0;
    if (event->key() == Qt::Key_Escape || event->keyCombination() == (Qt::CTRL | Qt::Key_L))
        reject();
    else if (event->text() == "+")
        fZidarUdView1->SetZoom(fZidarUdView1->Zoom() * step);
    else if (event->text() == "-")
        fZidarUdView1->SetZoom(fZidarUdView1->Zoom() / step);
    else
        return;
    event->accept();
}
