// What the information window copies, exports and writes.
#include "controls/commands/FollowedFiles.h"
#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/dialogs/files/ImageFileDialogs.h"
#include "controls/widgets/QuietWork.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/icc/IccProfile.h"
#include "platform/Failure.h"
#include "platform/Ticket.h"
#include "suite/launch/Help.h"
#include "suite/launch/Launchers.h"
#include "suite/metadata/ImageRecord.h"
#include "viewer/info/ImageGeoInfoForm.h"
#include "viewer/info/ImageInfoForm.h"
#include "viewer/info/InfoExport.h"
#include "viewer/info/MetadataGrid.h"
#include "viewer/info/XmpPage.h"

#include <QClipboard>
#include <QFileInfo>
#include <QGuiApplication>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTabWidget>

void TImageInfoForm::MakeCommands()
{
    const auto mapAddress = [this] { return MapAddressOf(fExif->Position()); };
    const auto hasThumbnail = [this] { return bool(fRecord->Params().EXIF_Bitmap); };
    fCommands.Add({
        { "CopyToClipboardGeneral1", tr("General"), "", {},
            [this] {
                fSummary->selectAll();
                fSummary->copy();
            } },
        { "CopyToClipboardEXIFIPTCOther1", tr("EXIF/IPTC/Other"), "", {},
            [this] { QGuiApplication::clipboard()->setText(ActiveGrid()->SelectionText()); },
            [this] { return ActiveGrid() != nullptr; } },
        { "SaveEXIFIPTCtoCSV", tr("EXIF/IPTC to CSV"), "", {},
            [this] {
                ActiveGrid()->EndEditing();
                SaveAsText(tr("EXIF/IPTC to CSV"), CommaSeparatedFilter, ActiveGrid()->CommaText(), false);
            },
            [this] { return fPages->currentIndex() <= pgIPTC; } },
        { "SaveXMPToFile", tr("XMP to File"), "", {},
            [this] {
                fXmpPage->ReadXMPInfo(fRecord->Params().XMP_Info);
                SaveAsText(tr("Save XMP Info"), tr("XMP Info (*.txt)"), fXmpPage->TreeLines(), true);
            },
            [this] { return !fRecord->Params().XMP_Info.isEmpty(); } },
        { "SaveEXIFinfo", tr("Save EXIF Info"), "document-save", {},
            [this] { SaveGrid(*fExif, tr("Sorry, failed to inject EXIF tags")); },
            [this] { return IsJpeg() && fExif->IsEdited(); }, {}, Always, tr("Saves EXIF Info") },
        { "SaveIPTCinfo", tr("Save IPTC Info"), "document-save-all", {},
            [this] { SaveGrid(*fIptc, tr("Sorry, failed to inject IPTC tags")); },
            [this] { return IsJpeg() && fIptc->IsEdited(); }, {}, Always, tr("Saves IPTC Info") },
        { "ShowInGoogleMaps", tr("Show in Google Maps"), "globe", {}, [=, this] { OpenDocument(*this, mapAddress()); },
            [=] { return !mapAddress().isEmpty(); }, {}, [] { return !MapAddress().isEmpty(); },
            tr("Shows Image Location in Google Maps") },
        { "PickupImageGeoInfo", tr("Pickup Image Geo Info"), "mark-location", {}, [this] { PickupImageGeoInfoClick(); },
            [this] { return IsJpeg(); } },
        { "CloseButton", tr("Clos&e"), "window-close", {}, [this] { close(); }, Always, {},
            [this] { return isFloating(); }, // docked there is no room for it, and the title has one
            tr("Closes Image Info Window") },
        { "SaveEXIFThumbnail1", tr("Save EXIF Thumbnail"), "document-save-as", {},
            [this] { SaveEXIFThumbnail1Click(); }, hasThumbnail },
        { "UpdateEXIFThumbnail", tr("Update EXIF Thumbnail"), "view-refresh", {},
            [this] {
                Write(
                    tr("Sorry, failed to inject EXIF thumbnail"), WriteNewExifThumbnail, [] {},
                    [this] { ShowChosen(); });
            },
            [this] { return IsJpeg(); } },
    });
    fCommands.AddMenu({ "CopyButton", tr("Copy"), "edit-copy",
        { "CopyToClipboardGeneral1", "CopyToClipboardEXIFIPTCOther1" }, Always, Always, tr("Copy to Clipboard") });
    fCommands.AddMenu({ "SaveButton", tr("Save"), "document-export", { "SaveEXIFIPTCtoCSV", "SaveXMPToFile" }, Always,
        Always, tr("Save EXIF/IPTC/XMP Info") });
    fCommands.AddMenu({ "ThumbnailPopupMenu", {}, "", { "SaveEXIFThumbnail1", "UpdateEXIFThumbnail" } });
}

void TImageInfoForm::SaveGrid(TMetadataGrid& grid, const QString& failure)
{
    SaveGrids({ &grid }, failure, [this] { ShowChosen(); });
}

// What can't be saved stays as it was typed.
void TImageInfoForm::SaveGrids(
    const QList<TMetadataGrid*>& grids, const QString& failure, const std::function<void()>& then)
{
    const QScopedValueRollback settling(fIsSettling, true);
    TMetadataEdit edit;
    for (TMetadataGrid* grid : grids) {
        grid->EndEditing();
        edit.merge(grid->EditedCells());
    }
    if (const QStringList problems = ProblemsOf(edit); !problems.isEmpty()) {
        ShowFailures(this, windowTitle(), failure, problems);
        return then();
    }
    const auto written = [=, this] {
        const QStringList position = fExif->Position();
        for (TMetadataGrid* grid : grids)
            grid->ShowRecord(fRecord->Params(), false);
        if (!edit.contains(PositionLabels().first()) || HasWholePosition(edit))
            return;
        fExif->EditPosition(position);
        ShowWarning(this, windowTitle(), tr("The GPS position is incomplete and was not written."),
            tr("It needs a version, and reference, degrees and minutes of latitude and longitude."));
    };
    Write(
        failure, [edit](const TFile& file) { return WriteMetadata(file, edit); }, written, then);
}

bool TImageInfoForm::SettleEdits()
{
    if (fIsWriting)
        FinishQuietWork();
    if (fIsSettling || fIsWriting)
        return false;
    if (!IsEdited())
        return true;
    const QScopedValueRollback settling(fIsSettling, true);
    TMessageBox* const question = NewQuestion();
    question->Open([&](const QAbstractButton*) { Settle(question->standardButton(question->clickedButton())); });
    if (fIsWriting)
        FinishQuietWork();
    return !IsEdited();
}

TMessageBox* TImageInfoForm::NewQuestion()
{
    auto* box = new TMessageBox(QMessageBox::Question, windowTitle(),
        QMessageBox::Save | QMessageBox::Discard | QMessageBox::Cancel, parentWidget());
    SetMessageTexts(*box, tr("Save what you changed in the information of this image?"), { OneLine(Path()) });
    box->button(QMessageBox::Save)->setText(tr("&Save"));
    box->button(QMessageBox::Discard)->setText(tr("&Discard"));
    box->button(QMessageBox::Cancel)->setText(tr("&Back to Editing"));
    box->setDefaultButton(QMessageBox::Save);
    return box;
}

void TImageInfoForm::Settle(int answer)
{
    const QList<TMetadataGrid*> grids = { fExif, fIptc };
    const auto then = [this] { IsEdited() ? ReturnToEdits() : ShowChosen(); };
    if (answer == QMessageBox::Save && IsEdited())
        return SaveGrids(grids, tr("The changes could not be saved."), then);
    if (answer == QMessageBox::Discard)
        for (TMetadataGrid* grid : grids)
            grid->ShowRecord(fRecord->Params(), false);
    then();
}

void TImageInfoForm::ShowChosen()
{
    fHoldsInput = false;
    if (!fIsSettling)
        Q_EMIT EditsSettled();
    if (!fHoldsInput) // there is no other
        TakeInput();
}

void TImageInfoForm::ReturnToEdits()
{
    fInput.clear(); // it was meant for another picture
    TakeInput();
    fPages->setCurrentIndex(fExif->IsEdited() ? pgEXIF : pgIPTC);
    activateWindow(); // else the next key would reach the list of files
    ActiveGrid()->setFocus();
}

// What is done here meanwhile waits: it may be meant for the next picture. Afterwards the window shows the file as it
// is.
void TImageInfoForm::Write(const QString& failure, const std::function<QString(const TFile& file)>& write,
    const std::function<void()>& written, const std::function<void()>& then)
{
    if (!FindFile())
        return then();
    struct TResult
    {
        std::optional<QString> Problem; // none: the work was ended by an exception, which is told
        TRecord Record;
    };
    const QString path = Path();
    const auto result = std::make_shared<TResult>();
    const auto work = [=, files = TFollowedFiles(QStringList(path)), ticket = TTicket({ path })](TWorker&) {
        ticket.Wait();
        result->Problem = files.Write(0, [&](const TFile& file) {
            const QString problem = write(file);
            result->Record = problem.isEmpty() ? std::make_shared<TImageRecord>(file.Path) : nullptr;
            return problem;
        });
    };
    fIsWriting = true;
    HoldInput();
    RunQuietly(this, windowTitle(), work, [=, this](const QWidget* stays) {
        if (!stays)
            return;
        fIsWriting = false;
        if (result->Record) {
            ShowRecord(result->Record, true);
            written();
            Q_EMIT FileWritten(result->Record->Path());
        } else if (const QString problem = result->Problem.value_or(QString()); !problem.isEmpty()) {
            ShowWarning(this, windowTitle(), failure, problem.contains(path) ? problem : path + '\n' + problem);
        }
        then();
    });
}

// Where it was renamed by another program, the user knows best.
bool TImageInfoForm::FindFile()
{
    if (fFile.Find())
        return true;
    if (!Confirm(this, windowTitle(),
            tr("This file is gone, or it holds another picture now. Do you want to choose the file to write to?"),
            Path(), tr("&Choose File")))
        return false;
    TOpenZidarUdDialog dialog;
    dialog.InitialDir = QFileInfo(Path()).path();
    const bool isChosen = dialog.Execute(this);
    if (isChosen)
        fFile = TPictureFile(dialog.FileName);
    return isChosen;
}

void TImageInfoForm::PickupImageGeoInfoClick()
{
    if (const QStringList position = TImageGeoInfoForm::Pickup(*this); !position.isEmpty()) {
        fPages->setCurrentIndex(pgEXIF);
        fExif->EditPosition(position);
    }
}

void TImageInfoForm::SaveEXIFThumbnail1Click()
{
    const TRecord record = fRecord;
    const QString path = record->Path() + "_thumb.jpg";
    if (QFileInfo::exists(path)
        && !Confirm(this, tr("Save EXIF Thumbnail"), tr("The file exists already. Replace it?"), path, tr("&Replace")))
        return;
    TZidarUdIO io;
    io.IEBitmap()->Assign(*record->Params().EXIF_Bitmap);
    if (record->Params().InputICCProfile_Assigned())
        io.Params().InputICCProfile() = record->Params().InputICCProfile(); // its colours are those of the photo
    if (!io.SaveToFile(path, ioJPEG))
        Fail(io.Error());
}

void TImageInfoForm::SaveAsText(
    const QString& title, const QString& filter, const QStringList& lines, bool anyExtension)
{
    if (const QString path = AskForTextFile(*this, title, filter, QFileInfo(Path()).path(), anyExtension);
        !path.isEmpty())
        WriteTextLines(path, lines);
}
