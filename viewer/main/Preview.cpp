#include "viewer/main/Preview.h"

#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/processing/geometry/Orientation.h"
#include "imaging/processing/geometry/Rotate.h"
#include "suite/picture/PictureTexts.h"

#include <QResizeEvent>
#include <QSlider>
#include <QToolBar>
#include <QVBoxLayout>

TPreview::TPreview(QWidget* parent)
    : QWidget(parent)
    , fToolBar(new QToolBar(this))
    , fImage1(new TZidarUdView(this))
    , fSlider(new QSlider(Qt::Horizontal, this))
    , fZoom(new TZoomCommands(*fImage1, *fSlider, Options))
{
    setObjectName("Panel3");
    fImage1->setObjectName("Image1");
    fSlider->setObjectName("GaugeBar1");
    fToolBar->setObjectName("ToolBar4");
    fSlider->setFocusPolicy(Qt::NoFocus);
    fSlider->setMinimumWidth(80);
    fSlider->setMaximumWidth(240);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(fToolBar);
    layout->addWidget(fImage1, 1);

    connect(fZoom, &TZoomCommands::ZoomChanged, this, &TPreview::StatusChanged);
    constexpr int ReloadAfter = 150; // milliseconds without a further change of size
    fGrown.setSingleShot(true);
    fGrown.setInterval(ReloadAfter);
    connect(&fGrown, &QTimer::timeout, this, [this] { Load(fPath); });
    fImage1->installEventFilter(this);
    ApplyOptions();
}

// A picture that was decoded for a smaller view is decoded again, so that it fills this one and is sharp.
bool TPreview::eventFilter(QObject* object, QEvent* event)
{
    if (object == fImage1 && event->type() == QEvent::Resize && !IsEmpty() && fImage1->AutoShrink()
        && UsedScale(fImage1->IO().Params()) > 1) {
        const QSize size = static_cast<QResizeEvent*>(event)->size() * fImage1->devicePixelRatioF();
        if (size.width() > fLoadedFor.width() || size.height() > fLoadedFor.height())
            fGrown.start();
    }
    return QWidget::eventFilter(object, event);
}

void TPreview::ApplyOptions()
{
    Options.ApplyTo(*fImage1);
}

bool TPreview::IsEmpty() const
{
    return fImage1->IsEmpty();
}

TPictureWish TPreview::WishFor(const QString& path) const
{
    return Options.WishFor(path, fImage1->ClientSize());
}

void TPreview::Load(const QString& path)
{
    if (!IsKnownImageFormat(path)) {
        Blank();
        return;
    }
    QElapsedTimer clock;
    clock.start();
    const TIEPaintLock lock(*fImage1);
    const bool complete = PictureLoader().Load(*fImage1, WishFor(path));
    fError = complete ? QString() : PictureLoader().Error();
    fPath = path;
    fLoadedFor = fImage1->ClientSize();
    fGrown.stop();
    fZoom->FitZoom();
    ShowTime(clock);
}

void TPreview::Blank()
{
    if (IsEmpty() && fPath.isEmpty())
        return;
    fImage1->Blank();
    fPath.clear();
    fError.clear();
    fLoadTime.clear();
    Q_EMIT StatusChanged();
}

void TPreview::DecodeAhead(const QStringList& paths)
{
    std::vector<TPictureWish> wishes;
    for (const QString& path : paths)
        if (IsKnownImageFormat(path))
            wishes.push_back(WishFor(path));
    PictureLoader().DecodeAhead(wishes);
}

void TPreview::ShowTime(const QElapsedTimer& clock)
{
    fLoadTime = tr("Loaded in: %1 s").arg(double(clock.elapsed()) / 1000);
    Q_EMIT StatusChanged();
}

QString TPreview::PictureText() const
{
    if (IsEmpty())
        return fError.isEmpty() ? QString() : QStringLiteral(" - ") + fError;
    return SizeAndScaleText(fImage1->IO().Params())
        + QStringLiteral(" @ %1%").arg(QString::number(fZoom->ShownZoom()).leftJustified(4));
}

void TPreview::Turn(const std::function<void()>& turn)
{
    if (IsEmpty())
        return;
    QElapsedTimer clock;
    clock.start();
    {
        const TIEPaintLock lock(*fImage1);
        fImage1->Proc().AutoUndo = false; // turning back undoes it
        turn();
    }
    ShowTime(clock);
}

void TPreview::Rotate(int degrees)
{
    Turn([this, degrees] { fImage1->Proc().Rotate(degrees, ierFast); });
}

void TPreview::RotatebyEXIFOrientation()
{
    Turn([this] {
        IEApplyEXIFOrientation(fImage1->IEBitmap(), fImage1->IO().Params().EXIF_Orientation);
        fImage1->Proc().Update();
    });
}
