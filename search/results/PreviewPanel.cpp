#include "search/results/PreviewPanel.h"

#include "controls/commands/Commands.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/ColorText.h"
#include "search/options/Options.h"
#include "search/results/ResultList.h"
#include "suite/picture/PictureView.h"

#include <QKeyEvent>
#include <QToolBar>
#include <QVBoxLayout>

namespace {

bool Navigates(const QEvent& event)
{
    const int key = event.type() == QEvent::KeyRelease ? static_cast<const QKeyEvent&>(event).key() : 0;
    return key >= Qt::Key_Home && key <= Qt::Key_PageDown;
}

} // namespace

TPreviewPanel::TPreviewPanel(TCommands& commands, TResultList& list)
    : fList(list)
    , fImage(new TPictureView(fOptions))
{
    setObjectName("PreviewPanel");
    fImage->setObjectName("PreviewImage");
    fImage->SetBackground(clBtnFace);
    fImage->setFocusPolicy(Qt::NoFocus);
    AddCommands(commands);
    QToolBar* bar = MakeToolBar("PreviewToolBar", tr("Preview"));
    commands.Fill(
        *bar, { "DisplayPreviousImageButton", "DisplayNextImageButton", "", "RotateCWButton", "RotateCCWButton" });
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(bar);
    layout->addWidget(fImage, 1);

    fFollowSoon.setSingleShot(true);
    connect(&fFollowSoon, &QTimer::timeout, this, &TPreviewPanel::Follow);
    connect(&list, &TFileList::ItemSelectionChanged, &fFollowSoon, qOverload<>(&QTimer::start));
    connect(&list, &TFileList::ItemClick, &fFollowSoon, qOverload<>(&QTimer::start));
    connect(&list, &TFileList::Edited, &fFollowSoon, qOverload<>(&QTimer::start));
    connect(list.model(), &QAbstractItemModel::dataChanged, this, [this] { // it may have another name
        if (!fImage->Path().isEmpty())
            fFollowSoon.start();
    });
    list.installEventFilter(this);
    FollowOptions();
    Blank();
}

// The view looks at the options to its end.
TPreviewPanel::~TPreviewPanel()
{
    delete fImage;
}

void TPreviewPanel::AddCommands(TCommands& commands)
{
    const auto step = [this](int direction) {
        return [this, direction] {
            fList.Step(direction);
            fFollowSoon.start();
        };
    };
    const TCondition listed = [this] { return fList.Count() > 0; };
    const TCondition shown = [this] { return fList.SelectedCount() > 0 && fImage->HasPicture(); };
    commands.Add({
        { "DisplayPreviousImageButton", tr("Display Previous Image"), "media-seek-backward", {}, step(-1), listed },
        { "DisplayNextImageButton", tr("Display Next Image"), "media-seek-forward", {}, step(1), listed },
        { "RotateCWButton", tr("Rotate CW"), "object-rotate-right", { Qt::CTRL | Qt::Key_Period },
            [this] { fImage->RotateCW(); }, shown, {}, {}, tr("Rotate Clockwise") },
        { "RotateCCWButton", tr("Rotate CCW"), "object-rotate-left", { Qt::CTRL | Qt::Key_Comma },
            [this] { fImage->RotateCCW(); }, shown, {}, {}, tr("Rotate Counter Clockwise") },
    });
    connect(fImage, &TPictureView::PictureChanged, &commands, &TCommands::UpdateSoon);
}

void TPreviewPanel::FollowOptions()
{
    Options().RotatebyEXIFOrientation.Watch(
        this, [this] { fOptions.RotatebyEXIFOrientation = Options().RotatebyEXIFOrientation.Value(); });
    Options().UseColorManagementSystem.Watch(this, [this] { fImage->ReadAgain(); });
    Options().MouseInteractForPreview.Watch(this,
        [this] { fOptions.MouseInteract = Options().MouseInteractForPreview == 0 ? miopScroll : miopSelectionZoom; });
}

void TPreviewPanel::Blank()
{
    fFollowSoon.stop();
    fImage->ShowNothing(tr("Click a picture to see it here."));
}

void TPreviewPanel::Follow()
{
    const QString path = fList.SelectedPath();
    if (path.isEmpty())
        Blank();
    else if (fKeyRepeats)
        fImage->ShowNothing();
    else if (!IsKnownImageFormat(path))
        fImage->ShowNothing(tr("There is no preview of this kind of file."));
    else if (path != fImage->Path())
        Load(path);
}

void TPreviewPanel::Load(const QString& path)
{
    const QSize size = fImage->ClientSize();
    fImage->Load(fOptions.WishFor(path, size));
    std::vector<TPictureWish> neighbours;
    for (const int distance : { 1, -1 })
        if (const QString next = fList.PathAt(fList.SelectedRow() + distance); IsKnownImageFormat(next))
            neighbours.push_back(fOptions.WishFor(next, size));
    fImage->WhenLoaded([neighbours] { PictureLoader().DecodeAhead(neighbours); });
}

// Of the pictures that pass while a key is held down, only the last is loaded.
bool TPreviewPanel::eventFilter(QObject*, QEvent* event)
{
    const QEvent::Type type = event->type();
    const bool repeats =
        (type == QEvent::KeyPress || type == QEvent::KeyRelease) && static_cast<QKeyEvent*>(event)->isAutoRepeat();
    const bool escapes = type == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape;
    if (escapes && fImage->IsLoading()) {
        Blank();
        return true;
    }
    if (repeats) {
        fKeyRepeats = true;
    } else if ((type == QEvent::KeyRelease || type == QEvent::FocusOut) && std::exchange(fKeyRepeats, false)) {
        fFollowSoon.start();
    } else if (Navigates(*event)) { // also where it can't move: a search selects its first result without showing it
        fFollowSoon.start();
    }
    return false;
}
