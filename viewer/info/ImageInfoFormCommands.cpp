// What the information window copies, exports and writes.
#include "controls/commands/FollowedFiles.h"
#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/dialogs/files/ImageFileDialogs.h"
#include "controls/files/transfer/TransferWindow.h"
#include "controls/widgets/ProgressWindow.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/icc/IccProfile.h"
#include "platform/Failure.h"
#include "platform/Ticket.h"
#include "platform/Volumes.h"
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
#include <QPointer>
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
                if (FindFile(fFile))
                    Write(Path(), tr("Sorry, failed to inject EXIF thumbnail"), WriteNewExifThumbnail, [](bool) {});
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
    grid.EndEditing();
    TTyped typed { fFile, grid.EditedCells() };
    grid.TakeAsStored();
    Save(std::move(typed), failure);
}

void TImageInfoForm::Save(TTyped typed, const QString& failure)
{
    const QStringList problems = ProblemsOf(typed.Texts);
    ShowFailures(this, windowTitle(), failure, problems);
    if (!problems.isEmpty() || !FindFile(typed.File))
        return Keep(std::move(typed));
    TTyped incomplete { typed.File, {} };
    if (typed.Texts.contains(PositionLabels().first()) && !HasWholePosition(typed.Texts)
        && !RemovesPosition(typed.Texts))
        for (const QString& label : PositionLabels())
            incomplete.Texts.insert(typed.Texts.extract(label));
    const auto then = [=, this](bool isWritten) {
        if (!isWritten)
            Keep(typed);
        if (incomplete.Texts.empty())
            return;
        Keep(incomplete);
        ShowWarning(this, windowTitle(), tr("The GPS position is incomplete and was not written."),
            tr("It needs a version, and reference, degrees and minutes of latitude and longitude. To remove it, empty "
               "all of its cells."));
    };
    if (typed.Texts.empty())
        return then(true);
    const auto write = [texts = typed.Texts](const TFile& file) { return WriteMetadata(file, texts); };
    Write(typed.File.Path(), failure, write, then);
}

// Afterwards the window shows the file as it is now.
void TImageInfoForm::Write(const QString& path, const QString& failure,
    const std::function<QString(const TFile& file)>& write, const std::function<void(bool isWritten)>& then)
{
    const auto problem = std::make_shared<std::optional<QString>>(); // none: an exception has told it
    const auto work = [=, files = TFollowedFiles(QStringList(path)), ticket = TTicket({ path })](TWorker&) {
        ticket.Wait();
        *problem = files.Write(0, write);
    };
    ++fWriting;
    KeepRefused({ path });
    RunWithProgress(nullptr, windowTitle(), work, [=, this, stays = QPointer(this)] {
        if (!stays)
            return;
        --fWriting;
        const QString reason = problem->value_or(QString());
        if (!reason.isEmpty())
            ShowWarning(this, windowTitle(), failure, reason.contains(path) ? reason : path + '\n' + reason);
        const bool isWritten = *problem == QString();
        if (isWritten)
            TakeBackFailures(windowTitle(), failure, { path });
        then(isWritten);
        if (path == Path() && path == fChosen)
            LoadandShowImageInfo(path, fSize);
        Q_EMIT FileWritten(path);
    });
}

// Where it was renamed by another program, the user knows best.
bool TImageInfoForm::FindFile(TPictureFile& file)
{
    if (file.FindForMetadata())
        return true;
    if (!VolumeAnswers(file.Path())) {
        ShowWarning(this, windowTitle(), NoAnswerText(file.Path()));
        return false;
    }
    if (!Confirm(this, windowTitle(),
            tr("This file is gone, or it holds another picture now. Do you want to choose the file to write to?"),
            file.Path(), tr("C&hoose File")))
        return false;
    TOpenZidarUdDialog dialog;
    dialog.InitialDir = QFileInfo(file.Path()).path();
    const bool isChosen = dialog.Execute(this);
    if (isChosen)
        file = TPictureFile(dialog.FileName);
    return isChosen;
}

// Another picture may be shown by then.
void TImageInfoForm::PickupImageGeoInfoClick()
{
    TPictureFile file = fFile;
    const QStringList position = TImageGeoInfoForm::Pickup(*this);
    if (position.isEmpty())
        return;
    if (file.Find() && file.Path() == Path()) {
        fPages->setCurrentIndex(pgEXIF);
        return fExif->EditPosition(position);
    }
    TMetadataEdit texts;
    for (qsizetype i = 0; i < position.size(); ++i)
        texts[PositionLabels()[i]] = position[i];
    Keep({ std::move(file), texts });
}

void TImageInfoForm::SaveEXIFThumbnail1Click()
{
    const TRecord record = fRecord;
    const QString path = record->Path() + "_thumb.jpg";
    if (!MayReplaceFiles(this, tr("Save EXIF Thumbnail"), { path }))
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
