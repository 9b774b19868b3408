// Folders, lists, tabs and the preview of the main window.
#include "viewer/main/MainForm.h"

#include "controls/files/tree/FolderTree.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/IniStore.h"
#include "suite/settings/SizeTexts.h"
#include "viewer/info/ImageInfoForm.h"
#include "viewer/main/FileFilters.h"
#include "viewer/main/ListPresentation.h"
#include "viewer/main/Preview.h"
#include "viewer/options/Options.h"

#include <QActionGroup>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QTabWidget>

namespace {

bool MovesSelection(int key)
{
    return (key >= Qt::Key_Home && key <= Qt::Key_PageDown) && key != Qt::Key_Left && key != Qt::Key_Right;
}

} // namespace

bool TMainForm1::OnThumbview() const
{
    return fTabControl1->currentIndex() == 1;
}

TFileList& TMainForm1::ActiveList() const
{
    return OnThumbview() ? *fThumbnails : *fDetails;
}

// ---- Filter

void TMainForm1::SetFilter(int entry)
{
    fFilter = entry >= 0 && entry < FileFilterCount ? entry : ffAllImages;
    fFilterItems->actions()[fFilter]->setChecked(true);
    fEditFilter->setText(fFilter == ffCustom
            ? ViewerIni().ReadString(u"ViewerOptions", u"CustomFilter", DefaultCustomFilter)
            : QString(FileFilterEntries[fFilter].Patterns));
    Command("ShowFilterButton")->setChecked(fFilter == ffCustom);
    ApplyFilter();
}

void TMainForm1::ApplyFilter()
{
    fBrowser.Files().SetFilter(fEditFilter->text());
}

void TMainForm1::EditFilterEntered()
{
    if (fFilter == ffCustom)
        ViewerIni().WriteString(u"ViewerOptions", u"CustomFilter", fEditFilter->text());
    ApplyFilter();
}

// ---- Folder

void TMainForm1::FolderChanged()
{
    setWindowTitle(fBrowser.Folder() == "/" ? QString("/") : QFileInfo(fBrowser.Folder()).fileName());
    LoadPreviewSoon();
    AskFolderSize();
    UpdateCommands();
}

// Of the selected folder, else of the one shown.
void TMainForm1::AskFolderSize()
{
    const TFileList& list = ActiveList();
    const int row = list.SelectedCount() == 1 ? list.SelectedRow() : -1;
    fSizedFolder = row >= 0 && list.Files()->Entry(row).IsFolder ? list.PathAt(row) : fBrowser.Folder();
    fBrowser.AskFolderSize(fSizedFolder);
    ShowObjects();
}

void TMainForm1::ShowObjects()
{
    const QString size = fDirectorySize.isEmpty() ? QString() : QStringLiteral(" (%1)").arg(fDirectorySize);
    fPanels[1]->setText(tr("Total Objects: %1").arg(fBrowser.Files().Count()) + size);
}

void TMainForm1::AutoFitFileListColumns()
{
    if (Options().AutoFitColumnsForFileList && !OnThumbview() && fDetails->Count() > 0)
        fDetails->AutoFitColumns();
}

void TMainForm1::SetThumbSize(int width, int height)
{
    Options().ThumbWidth = width ? width : Options().ThumbWidth;
    Options().ThumbHeight = height ? height : Options().ThumbHeight;
    Options().Write(ViewerIni());
    ApplyOptions();
}

void TMainForm1::Refresh()
{
    if (fTree->hasFocus())
        fTree->Refresh();
    else
        ActiveList().RereadAndRefresh();
}

// ---- Tabs

void TMainForm1::TabControl1Change()
{
    const bool thumbview = OnThumbview();
    TFileList& from = thumbview ? *fDetails : *fThumbnails;
    TFileList& to = ActiveList();
    const QString selected = from.SelectedPath();
    fDetails->setVisible(!thumbview);
    for (QMenu* menu :
        { &fPresentation->ViewMenu(), &fPresentation->SortAscendingMenu(), &fPresentation->SortDescendingMenu() })
        menu->menuAction()->setVisible(thumbview);
    to.DeselectAll();
    if (!selected.isEmpty()) {
        to.SelectPath(selected);
        QTimer::singleShot(0, &to, [&to] { to.scrollTo(to.currentIndex()); }); // a list just shown has no height yet
    }
    if (!thumbview)
        fTree->ScrollToSelected();
    if (!thumbview && fExpanded)
        fPreview->Image1().setFocus();
    else
        to.setFocus();
    SelectionChanged(to);
    AutoFitFileListColumns();
}

void TMainForm1::ModeSwitch1Execute()
{
    fTabControl1->setCurrentIndex(OnThumbview() ? 0 : 1);
}

void TMainForm1::ModeSwitch2Execute()
{
    TFileList& list = ActiveList();
    if (fExpanded)
        return;
    if (list.hasFocus()) {
        fTree->setFocus();
    } else {
        list.setFocus();
        if (list.SelectedCount() == 0)
            list.SelectRow(0);
    }
}

void TMainForm1::SetExpandedView(bool expanded)
{
    fExpanded = expanded;
    Command("ExpandedView1")->setChecked(expanded);
    fLeft->setVisible(!expanded);
    if (expanded && !OnThumbview())
        fPreview->Image1().setFocus();
    else
        ActiveList().setFocus();
}

// ---- Selection

void TMainForm1::SelectionChanged(TFileList& list)
{
    if (&list != &ActiveList())
        return;
    const int count = list.SelectedCount();
    fPanels[0]->setText(count == 0
            ? tr("Selected: 0 (0 KB)")
            : tr("Selected: %1 (%2)").arg(count).arg(FormatFileSize(sfAuto, 2, list.SelectionSize())));
    if (count <= 1)
        AskFolderSize();
    LoadPreviewSoon();
    UpdateCommands();
}

// Who deletes the selected picture sees the next one.
void TMainForm1::GoOnAfter(const std::vector<bool>& leaving)
{
    TFileList& list = ActiveList();
    const std::vector<int> selected = list.SelectedRows();
    if (selected.empty()
        || !std::all_of(selected.begin(), selected.end(), [&](int row) { return leaving[size_t(row)]; }))
        return;
    QTimer::singleShot(0, this, [&list] {
        if (list.SelectedCount() == 0)
            list.SelectRow(list.currentIndex().row());
    });
}

// ---- Preview

void TMainForm1::LoadPreviewSoon()
{
    if (!fLoadSoon.isActive())
        fLoadSoon.start();
}

void TMainForm1::LoadPreview()
{
    if (!fPainted && !fFullViewOpen)
        return;
    const bool single = fDetails->SelectedCount() == 1;
    if (OnThumbview() || fFullViewOpen || fKeyRepeats || !single
        || fDetails->Files()->Entry(fDetails->SelectedRow()).IsFolder)
        fPreview->Blank();
    else if (const QString path = fDetails->SelectedPath(); path != fPreview->Path()) {
        fPreview->Load(path);
        DecodeNeighbours();
    }
    ShowPreviewStatus();
    LoadandShowImageInfo();
    UpdateCommands();
}

void TMainForm1::DecodeNeighbours()
{
    const int row = fDetails->SelectedRow();
    fPreview->DecodeAhead({ fDetails->PathAt(row + 1), fDetails->PathAt(row - 1), fDetails->PathAt(row + 2) });
}

void TMainForm1::ShowPreviewStatus()
{
    const TFileList& list = ActiveList();
    fPanels[2]->setText(fPreview->LoadTime());
    fPanels[3]->setText(list.SelectedCount() == 1 ? list.SelectedFile() + fPreview->PictureText() : QString());
}

// Of another file than an image, the window tells nothing new.
void TMainForm1::LoadandShowImageInfo()
{
    const TFileList& list = ActiveList();
    if (fImageInfo && fImageInfo->isVisible() && IsKnownImageFormat(list.SelectedFile()))
        fImageInfo->LoadandShowImageInfo(list.SelectedPath(), FormatFileSize(sfAuto, 2, list.SelectionSize()));
}

void TMainForm1::Step(int direction)
{
    const int row = fDetails->SelectedRow(), next = row < 0 ? 0 : row + direction;
    if (next < 0 || next >= fDetails->Count())
        return;
    fDetails->SelectRow(next);
    if (!fExpanded)
        fDetails->setFocus();
}

// A picture is decoded for the size it is shown at, which the desktop has decided by the first painting.
bool TMainForm1::event(QEvent* event)
{
    if (event->type() == QEvent::Paint && !fPainted) {
        fPainted = true;
        LoadPreview();
    }
    return QMainWindow::event(event);
}

// Nobody can look at pictures that pass while a key is held down: the one it stops at is loaded.
bool TMainForm1::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease) {
        auto* key = static_cast<QKeyEvent*>(event);
        const bool pressed = event->type() == QEvent::KeyPress;
        if (object == fDetails && pressed && key->key() == Qt::Key_Escape && !fDetails->IsEditing())
            fPreview->Blank();
        if (object == fDetails && MovesSelection(key->key()) && pressed && key->isAutoRepeat()) {
            fKeyRepeats = true;
        } else if (fKeyRepeats && !pressed && !key->isAutoRepeat()) {
            fKeyRepeats = false;
            LoadPreviewSoon();
        }
        if (object == &fPreview->Image1() && pressed && PreviewKeyDown(key->key()))
            return true;
    }
    return QMainWindow::eventFilter(object, event);
}

bool TMainForm1::PreviewKeyDown(int key)
{
    switch (key) {
    case Qt::Key_Escape:
        fPreview->Blank();
        return true;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        OpenInFullView();
        return true;
    case Qt::Key_Up:
    case Qt::Key_Down:
        if (fExpanded)
            Step(key == Qt::Key_Down ? 1 : -1);
        return fExpanded;
    default:
        return false;
    }
}

// ---- Which commands can do something

void TMainForm1::UpdateCommands()
{
    const TFileList& list = ActiveList();
    const TFolderHistory& history = fBrowser.History();
    const bool selected = list.SelectedCount() > 0;
    const bool image = selected && IsKnownImageFormat(list.SelectedFile());
    const bool preview = !OnThumbview() && !fPreview->IsEmpty();
    const std::pair<const char*, bool> states[] = {
        { "Back1", history.CanGoBack() },
        { "Forward1", history.CanGoForward() },
        { "UpFolder1", fBrowser.CanGoUp() },
        { "Rename1", list.SelectedCount() == 1 || fTree->hasFocus() },
        { "FullScreen1", list.SelectedCount() == 1 && image },
        { "ImageInfo1", image || (fImageInfo && fImageInfo->isVisible()) },
        { "RotateCW1", preview },
        { "RotateCCW1", preview },
        { "RotatebyEXIFOrientation1", preview },
        { "Fit1", preview },
    };
    for (const auto& [name, enabled] : states)
        Command(name)->setEnabled(enabled);
    fZoomMenu->setEnabled(preview);
    fPreview->GaugeBar1().setEnabled(preview);
}
