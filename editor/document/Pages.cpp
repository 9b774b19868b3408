#include "editor/document/Pages.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/widgets/ProgressWindow.h"
#include "editor/document/MDIChild.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/Formats.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "imaging/io/tiff/TiffSpace.h"
#include "imaging/view/Clipboard.h"
#include "platform/Failure.h"
#include "platform/Stopped.h"

#include <QComboBox>
#include <QMessageBox>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QSpinBox>

namespace {

void MakeEditable(TIEBitmap& copy) // the page itself keeps its own format
{
    if (!copy.IsEmpty() && copy.PixelFormat() != ie1g)
        copy.SetPixelFormat(ie24RGB);
}

bool IsCutTIFF(const QString& path)
{
    QFile file(path);
    const auto source = IEOpenForReading(file) ? IEOpenTIFF(file, 0) : nullptr;
    return source && TTIFFUsage(*source, IEReadTIFFPages(source)).IsImageCut;
}

} // namespace

QString TPages::LoadFromFile(const QString& path)
{
    const int type = IEFileTypeOfFile(path, ieftContentFirst);
    TIEMultiBitmap pages;
    TZidarUdMIO io(pages);
    io.LoadsOnDemand = io.KeepsFiles = io.AllowMalformedPages = true;
    io.NativePixelFormat = type == ioTIFF; // so that pages which aren't edited stay as they are
    bool isCut = false;
    const auto read = [&](TWorker& worker) {
        io.OnProgress = [&](int percent) {
            worker.Report(percent);
            if (worker.Stopped())
                io.Abort();
        };
        io.LoadFromFileAuto(path);
        isCut = type == ioTIFF && IsCutTIFF(path); // its pages are read when they are shown
    };
    if (!WaitWithProgress(&fDocument, tr("Loading %1").arg(fDocument.ShortName()), read))
        throw TStopped();
    const QString reason = io.Aborting() ? io.Error() : isCut ? tr("The file is damaged.") : QString();
    if (pages.Count() == 0)
        Fail(reason);
    StopPlaying();
    fDeleted.clear();
    fStrip->IEMBitmap() = std::move(pages);
    fStrip->Update();
    FollowFile(type);
    fStrip->SetSelectedImage(0);
    ShowSelected();
    return reason;
}

void TPages::FollowFile(int fileType)
{
    fHasDelays = fileType == ioUnknown || IEFormatOf(fileType).HoldsOneOf(iehDelays);
    fFrameDelayEdit->setEnabled(fHasDelays && !fPlayButton->isChecked());
}

// ---- The page that is shown

void TPages::ShowSelected()
{
    fShown = fStrip->SelectedImage();
    fBefore.reset();
    fDocument.EndEditing();
    bool decoded = false;
    fDocument.ShowOther([&] {
        TZidarUdView& view = fDocument.View();
        fDocument.ChooseBackground();
        view.LayersClear(false); // they belong to the page before
        decoded = fStrip->CopyToIEBitmap(fShown, view.CurrentBitmap());
        if (!decoded)
            view.CurrentBitmap().FreeImage();
        MakeEditable(view.CurrentBitmap());
        view.IOBitmapChanged();
    });
    if (fShown < 0)
        return;
    const TIOParams& page = *fStrip->MIO().Params(fShown);
    fDocument.IO().Params().UpdateDpi(page.DpiX, page.DpiY);
    fDocument.IO().Params().SetOrientation(page.TIFF_Orientation); // pages are shown as they are stored
    const QSignalBlocker silent(fFrameDelayEdit);
    fFrameDelayEdit->setValue(fStrip->ImageDelayTime(fShown));
    if (!decoded)
        Fail(tr("Image %1 can't be read from its file.").arg(fShown));
}

bool TPages::SettleEdits()
{
    fDocument.EndEditing();
    if (!fDocument.HasEditedPage() || fShown < 0)
        return true;
    QStringList losses;
    if (fDocument.HasLayers())
        losses += tr("Texts, shapes and other layers on it can't be changed afterwards.");
    QMessageBox box(QMessageBox::Question, tr("Update Page"), {},
        QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel, fDocument.window());
    SetMessageTexts(box, tr("Image %1 was edited. Put the changes into the page?").arg(fShown), losses);
    box.setDefaultButton(QMessageBox::Yes);
    const int answer = WaitForAnswer(box);
    if (answer == QMessageBox::Yes)
        TakeEdits();
    return answer == QMessageBox::Yes || answer == QMessageBox::No;
}

void TPages::TakeEdits()
{
    fDocument.EndEditing();
    if (!fDocument.HasEditedPage() || fShown < 0 || fDocument.View().IsEmpty())
        return;
    PutIntoPage();
    fDocument.CountAsInPage();
}

void TPages::ZidarUdMView1ImageSelect(int index)
{
    if (index == fShown)
        return;
    const bool leaves = SettleEdits();
    fStrip->SetSelectedImage(leaves ? index : fShown);
    if (leaves)
        ShowSelected();
}

void TPages::Step(int by)
{
    if (const int index = fShown + by; index >= 0 && index < fStrip->ImageCount())
        ZidarUdMView1ImageSelect(index);
}

// ---- Playing

void TPages::PlayButtonClick(bool playing)
{
    fStrip->SetPlaying(playing);
    fFrameDelayEdit->setEnabled(fHasDelays && !playing);
    fEditingGroups->setEnabled(!playing);
}

void TPages::StopPlaying()
{
    fPlayButton->setChecked(false);
}

void TPages::FrameDelayEditChange(int milliseconds)
{
    if (fShown < 0)
        return;
    fStrip->SetImageDelayTime(fShown, milliseconds);
    fStrip->MIO().Params(fShown)->GIF_DelayTime = milliseconds / 10;
    fDocument.NoteUnsavedWork();
}

// ---- Editing pages

void TPages::AddPageButtonClick()
{
    if (!SettleEdits())
        return;
    const int index = std::max(fShown, 0);
    const QSize size = fShown < 0 ? TMDIChild::BlankSize : fStrip->ImageSize(fShown);
    const TIOParams& shown = fDocument.IO().Params();
    fStrip->InsertImage(index);
    fStrip->SetImage(index, size.width(), size.height());
    TIOParams& page = *fStrip->MIO().Params(index);
    page.UpdateDpi(shown.DpiX, shown.DpiY);
    page.TIFF_Compression = ioTIFF_LZW; // else a white page is larger than a whole scan
    page.SetImageIndex(-1); // it takes the place of none in the file
    ShowSelected();
    FrameDelayEditChange(fFrameDelayEdit->value()); // else an animation tells players no time for it
}

void TPages::DeletePageButtonClick()
{
    if (fShown < 0)
        return;
    TakeEdits();
    TIEMultiBitmap& pages = fStrip->IEMBitmap();
    const uint64_t next = fShown + 1 < pages.Count() ? pages.Peek(fShown + 1).Id : 0;
    fDeleted.push_back({ next, std::move(pages.Peek(fShown)) });
    fStrip->DeleteImage(fShown);
    fDocument.NoteUnsavedWork();
    ShowSelected();
}

void TPages::RestorePage()
{
    if (!SettleEdits())
        return;
    TDeleted last = std::move(fDeleted.back());
    fDeleted.pop_back();
    TIEMultiBitmap& pages = fStrip->IEMBitmap();
    int index = 0;
    while (index < pages.Count() && pages.Peek(index).Id != last.Next)
        ++index;
    fStrip->InsertImageEx(index);
    pages.Peek(index) = std::move(last.Page);
    fStrip->Update();
    fStrip->SetSelectedImage(index);
    fDocument.NoteUnsavedWork();
    ShowSelected();
}

TPages::TContent TPages::Exchange(TContent content)
{
    TIOParams& record = *fStrip->MIO().Params(fShown);
    TIEMultiBitmap::TFrame& page = fStrip->IEMBitmap().Peek(fShown);
    std::swap(page.Bitmap, content.Picture);
    std::swap(page.Source, content.Source);
    content.Size = { std::exchange(record.Width, content.Size.width()),
        std::exchange(record.Height, content.Size.height()) };
    if (const TIOParams& shown = fDocument.IO().Params(); record.DpiX != shown.DpiX || record.DpiY != shown.DpiY)
        record.UpdateDpi(shown.DpiX, shown.DpiY);
    fStrip->UpdateImage(fShown);
    return content;
}

void TPages::PutIntoPage()
{
    auto picture = std::make_unique<TIEBitmap>(fDocument.Flattened());
    const TIEPixelFormat format = fStrip->IEMBitmap().Lend(fShown)->PixelFormat();
    if ((format == ie8g || format == ie16g) && picture->IsGrayScale()) // as the pages beside it
        picture->SetPixelFormat(format);
    picture->Params = fStrip->IEMBitmap().Record(fShown);
    const QSize size(picture->Width(), picture->Height());
    TContent before = Exchange({ std::move(picture), nullptr, size });
    if (!fBefore)
        fBefore = std::move(before);
}

void TPages::FollowUndo(bool isPage)
{
    if (!isPage || !fBefore)
        return PutIntoPage();
    Exchange(std::move(*fBefore));
    fBefore.reset();
}

void TPages::MovePage(int by)
{
    const int destination = fShown + by;
    if (fShown < 0 || destination < 0 || destination >= fStrip->ImageCount())
        return;
    fStrip->MoveImage(fShown, destination);
    fStrip->SetSelectedImage(fShown = destination);
    fDocument.NoteUnsavedWork();
}

void TPages::CopyPageButtonClick()
{
    fDocument.View().Deselect();
    TIEBitmap page;
    if (fDocument.HasEditedPage() || !fStrip->CopyToIEBitmap(fShown, page))
        page = fDocument.Flattened();
    IECopyBitmapToClipboard(page, true, true, {}, {}, clWhite, fDocument.View().ProcResolution());
}

void TPages::PastePageButtonClick()
{
    if (!IEClipboardHasBitmap())
        return ShowNote(
            *fDocument.window(), tr("Open a picture in Editor and copy it there; then paste it as a page."));
    if (fShown < 0)
        AddPageButtonClick();
    fDocument.ChooseBackground();
    const bool replaces = !fDocument.View().Selected();
    if (!fDocument.Proc().PasteFromClipboard(replaces ? iecpFullImage : iecpSelection))
        return;
    if (const QSize dpi = IEClipboardResolution(); replaces && !dpi.isEmpty())
        fDocument.IO().Params().UpdateDpi(dpi.width(), dpi.height());
    TakeEdits();
    MakeEditable(fDocument.View().CurrentBitmap());
    if (replaces)
        ShowNote(*fDocument.window(),
            tr("Pasted into this page. Add Page puts an empty one before it, which Move Down brings behind it."));
}

void TPages::ApplyButtonClick()
{
    if (fResizeAllFramesComboBox->currentIndex() == 0 || fShown < 0 || !SettleEdits())
        return;
    const QSize size = fStrip->ImageSize(fShown);
    int larger = 0;
    for (int i = 0; i < fStrip->ImageCount(); ++i)
        larger += fStrip->ImageSize(i).boundedTo(size) != fStrip->ImageSize(i);
    if (larger > 0
        && !Confirm(fDocument.window(), tr("Resize All Frames at Once"),
            tr("%1 image(s) are larger than the selected one. Cut off what doesn't fit?").arg(larger),
            tr("This can't be undone."), tr("Cut &Off")))
        return;
    fDocument.NoteUnsavedWork();
    for (int i = 0; i < fStrip->ImageCount(); ++i) {
        fDocument.ShowProgress(100 * i / fStrip->ImageCount());
        TIEBitmap* const page = fStrip->ImageSize(i) == size ? nullptr : fStrip->GetTIEBitmap(i);
        if (!page || page->IsEmpty())
            continue;
        TZidarUdProc(*page).ImageResize(size.width(), size.height(), iehCenter, ievCenter, 0);
        fStrip->UpdateImage(i);
    }
}
