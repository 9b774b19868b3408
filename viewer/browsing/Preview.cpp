#include "viewer/browsing/Preview.h"

#include "controls/commands/Commands.h"
#include "controls/imageview/FocusFrame.h"
#include "controls/widgets/ToolWindow.h"
#include "imaging/io/registry/FileFormats.h"
#include "suite/picture/PictureView.h"
#include "viewer/browsing/BrowsingPanes.h"
#include "viewer/options/Options.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QToolBar>
#include <QVBoxLayout>

namespace {

bool Navigates(int key)
{
    return key >= Qt::Key_Home && key <= Qt::Key_PageDown;
}

bool IsSideways(int key)
{
    return key == Qt::Key_Left || key == Qt::Key_Right;
}

} // namespace

TPreview::TPreview(TBrowsingPanes& panes)
    : fPanes(panes)
    , fBar(MakeToolBar("ToolBar4", tr("Preview")))
    , fPicture(new TPictureView(Options().Preview))
{
    setObjectName("Panel3");
    setFocusProxy(fPicture);
    ShowFocusOf(*fPicture);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(fBar);
    layout->addWidget(fPicture, 1);
    panes.SetPreview(*this);

    const TColorOption& background = Options().Colors.PreviewBackgroundColor;
    background.Watch(this, [this, &background] { fPicture->SetBackground(TColorOptions::InUse(background)); });

    Options().General.UseColorManagementSystem.Watch(fPicture, [this] { fPicture->ReadAgain(); });

    fFollowSoon.setSingleShot(true);
    connect(&fFollowSoon, &QTimer::timeout, this, &TPreview::Follow);
    connect(&panes, &TBrowsingPanes::SelectionChanged, this, &TPreview::FollowSoon);
    connect(&panes.Details(), &TFileList::ItemClick, this, [this] {
        fDismissed.clear();
        FollowSoon();
    });
    for (QObject* watched : std::initializer_list<QObject*> { this, fPicture, &panes.Details() })
        watched->installEventFilter(this);
}

void TPreview::SetCovered(bool covered)
{
    fCovered = covered;
    fDismissed.clear();
    FollowSoon();
}

void TPreview::ShowInstead(const std::optional<QString>& path)
{
    fInstead = path;
    FollowSoon();
}

void TPreview::Escape()
{
    if (TToolWindow* tool = TToolWindow::FloatingAbove(*window()))
        tool->close();
    else
        Dismiss();
}

void TPreview::Dismiss()
{
    fDismissed = fPanes.SelectedPath();
    Follow();
}

void TPreview::FollowSoon()
{
    if (!fFollowSoon.isActive())
        fFollowSoon.start(0);
}

void TPreview::Follow()
{
    const QString path = fInstead.value_or(fPanes.SelectedPath());
    if (path != fDismissed || fPanes.OnThumbview())
        fDismissed.clear();
    if (!fPainted || fCovered || fKeyRepeats || fPanes.OnThumbview())
        fPicture->ShowNothing();
    else if (const QString note = NoteInsteadOfPicture(); !note.isEmpty())
        fPicture->ShowNothing(note);
    else if (path == fPicture->Path())
        fPicture->FollowFile();
    else
        Load(path);
}

QString TPreview::NoteInsteadOfPicture() const
{
    if (fInstead)
        return fInstead->isEmpty() ? tr("Select a picture to see it here.") : QString();
    const TFileList& list = fPanes.Details();
    if (list.SelectedCount() > 1)
        return tr("%1 items are selected.").arg(list.SelectedCount());
    if (list.SelectedCount() == 0)
        return tr("Select a picture to see it here.");
    if (!fDismissed.isEmpty())
        return tr("The preview is closed. Click the file again, or select another one.");
    if (list.Files()->Entry(list.SelectedRow()).IsFolder)
        return tr("Open the folder to see what is in it.");
    if (fPanes.IsVideoSelected())
        return tr("This is a video.");
    if (!fPanes.IsImageSelected())
        return tr("There is no preview of this kind of file.");
    return list.Files()->IsUpToDate(list.SelectedRow()) ? QString() : tr("Reading the folder...");
}

void TPreview::Load(const QString& path)
{
    const QSize size = fPicture->ClientSize();
    fPicture->Load(Options().Preview.WishFor(path, size));
    if (fPicture->Path().isEmpty() || fInstead) // the first: its volume doesn't answer
        return;

    const TFileList& list = fPanes.Details();
    std::vector<TPictureWish> neighbours;
    for (const int distance : { 1, -1, 2 })
        if (const QString next = list.PathAt(list.SelectedRow() + distance); IsKnownImageFormat(next))
            neighbours.push_back(Options().Preview.WishFor(next, size));
    fPicture->WhenLoaded([neighbours] { PictureLoader().DecodeAhead(neighbours); });
}

bool TPreview::eventFilter(QObject* object, QEvent* event)
{
    const QEvent::Type type = event->type();
    if (object == this && type == QEvent::Paint && !std::exchange(fPainted, true))
        Follow();
    else if (object == fPicture && type == QEvent::KeyPress)
        return PictureKeyDown(*static_cast<QKeyEvent*>(event));
    else if (type == QEvent::KeyPress || type == QEvent::KeyRelease)
        ListKey(*static_cast<QKeyEvent*>(event));
    else if (type == QEvent::FocusOut && std::exchange(fKeyRepeats, false)) // the release goes elsewhere
        FollowSoon();
    return false;
}

// Nobody can look at pictures that pass while a key is held down: the one it stops at is loaded.
void TPreview::ListKey(const QKeyEvent& event)
{
    const bool pressed = event.type() == QEvent::KeyPress;
    if (pressed && event.key() == Qt::Key_Escape && !fPanes.Details().IsEditing())
        Escape();
    else if (pressed && event.isAutoRepeat() && Navigates(event.key()) && !IsSideways(event.key()))
        fKeyRepeats = true;
    else if (!pressed && !event.isAutoRepeat() && std::exchange(fKeyRepeats, false))
        FollowSoon();
}

// A click on the picture doesn't take the keys away from the list.
bool TPreview::PictureKeyDown(QKeyEvent& event)
{
    if (event.key() == Qt::Key_Escape) {
        Escape();
        return true;
    }
    const bool sideways = IsSideways(event.key());
    if (!Navigates(event.key()) || fPanes.IsExpanded()
        || (sideways && Options().Preview.MouseInteract == miopSelectionZoom))
        return false;
    fPanes.Details().setFocus();
    return !sideways && QCoreApplication::sendEvent(&fPanes.Details(), &event);
}
