#include "viewer/browsing/BrowsingStatus.h"

#include "controls/commands/StatusPanel.h"
#include "suite/picture/PictureTexts.h"
#include "suite/picture/PictureView.h"
#include "suite/picture/ZoomCommands.h"
#include "suite/settings/SizeTexts.h"
#include "viewer/browsing/BrowsingPanes.h"

TBrowsingStatus::TBrowsingStatus(TBrowsingPanes& panes, TPictureView& preview)
    : fPanes(panes)
    , fPreview(preview)
    , fSelection(AddStatusPanel(*this, 110, 3))
    , fFolder(AddStatusPanel(*this, 130, 4))
    , fLoadTime(AddStatusPanel(*this, 90, 2))
    , fFile(AddStatusPanel(*this, 220, 6))
{
    setObjectName("StatusBar1");
    TFolderBrowser& browser = panes.Browser();
    const auto countShown = [this, &browser] { CountObjects(browser.Files().ChildCount(browser.Folder())); };
    connect(&browser, &TFolderBrowser::RootChanged, this, countShown);
    connect(&panes.Details(), &TFileList::EnumFinished, this, countShown);
    connect(&panes.Details(), &TFileList::Collapsed, this, countShown);
    connect(&panes.Details(), &TFileList::Expanded, this, &TBrowsingStatus::CountObjects);
    connect(&browser, &TFolderBrowser::FolderSizeKnown, this, [this](const QString& folder, qint64 bytes) {
        if (folder != fSizedFolder)
            return;
        fDirectorySize = FormatFileSize(sfAuto, 2, bytes);
        ShowFolder();
    });
    connect(&panes, &TBrowsingPanes::SelectionChanged, this, &TBrowsingStatus::ShowSelection);
    connect(&preview, &TPictureView::PictureChanged, this, &TBrowsingStatus::ShowFile);
    connect(&preview, &TZidarUdView::PhotoRead, this, &TBrowsingStatus::ShowFile);
    connect(&preview.ZoomCommands(), &TZoomCommands::ZoomChanged, this, &TBrowsingStatus::ShowFile);
}

void TBrowsingStatus::AppendToFile(const QString& text)
{
    fAppended += text;
    ShowFile();
}

void TBrowsingStatus::SetPreviewOfOtherList(bool other)
{
    fOtherList = other;
    fAppended.clear();
    ShowFile();
}

void TBrowsingStatus::SetFramesShown(bool shown)
{
    fFramesShown = shown;
    ShowFile();
}

void TBrowsingStatus::ShowSelection()
{
    const TFileList& list = fPanes.ActiveList();
    const int count = list.SelectedCount();
    fSelection->SetText(tr("Selected: %1 (%2)").arg(count).arg(FormatFileSize(sfAuto, 2, list.SelectionSize())));
    fAppended.clear();
    ShowFile();

    const bool folderSelected = count == 1 && list.Files()->Entry(list.SelectedRow()).IsFolder;
    fSizedFolder = folderSelected ? list.SelectedPath() : fPanes.ShownFolder();
    if (folderSelected || list.Files()->State() == fsReady) // else its reading will tell
        fPanes.Browser().AskFolderSize(fSizedFolder);
    else
        fDirectorySize.clear();
    ShowFolder();
}

void TBrowsingStatus::CountObjects(int objects)
{
    fObjects = objects;
    ShowFolder();
}

void TBrowsingStatus::ShowFolder()
{
    const QString size = fDirectorySize.isEmpty() ? QString() : QStringLiteral(" (%1)").arg(fDirectorySize);
    const TFileListModel& files = fPanes.Browser().Files();
    const bool isAboutList = fSizedFolder == files.Folder() && files.ExpandedFolders().isEmpty();
    const QString count = isAboutList && fObjects < files.ObjectCount() // the size is that of all
        ? tr("%1 of %2").arg(fObjects).arg(files.ObjectCount())
        : QString::number(fObjects);
    fFolder->SetText(tr("Total Objects: "), count + size);
}

void TBrowsingStatus::ShowFile()
{
    const bool single = fPanes.ActiveList().SelectedCount() == 1;
    const bool previewed = fOtherList || (single && fPreview.Path() == fPanes.SelectedPath());
    QString facts;
    if (previewed && !fPreview.IsEmpty())
        facts = (fFramesShown ? SizeText(fPreview) : SizeAndScaleText(fPreview))
            + QStringLiteral(" @ %1%").arg(fPreview.ZoomCommands().ShownZoom(), -4);
    fLoadTime->SetText(facts.isEmpty() ? QString() : tr("Loaded in: %L1 s").arg(fPreview.Seconds()));
    if (previewed && !fPreview.Error().isEmpty())
        facts += " - " + fPreview.Error();
    const QString name = single ? fPanes.ActiveList().SelectedFile() : QString();
    fFile->SetText(fOtherList ? fPreview.Path() : name, facts + fAppended);
}
