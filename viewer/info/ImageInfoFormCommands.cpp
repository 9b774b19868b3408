// What the information window copies, exports and writes.
#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/dialogs/files/ImageFileDialogs.h"
#include "controls/widgets/ProgressWindow.h"
#include "imaging/io/hub/IO.h"
#include "platform/Failure.h"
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
    const auto hasThumbnail = [this] { return !fPicture->isHidden(); };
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
        { "PickupImageGeoInfo", tr("Pickup Image Geo Info"), "mark-location", {},
            [this] { PickupImageGeoInfoClick(); } },
        { "CloseButton", tr("Clos&e"), "window-close", {}, [this] { close(); }, Always, {},
            [this] { return isFloating(); }, // docked there is no room for it, and the title has one
            tr("Closes Image Info Window") },
        { "SaveEXIFThumbnail1", tr("Save EXIF Thumbnail"), "document-save-as", {},
            [this] { SaveEXIFThumbnail1Click(); }, hasThumbnail },
        { "UpdateEXIFThumbnail", tr("Update EXIF Thumbnail"), "view-refresh", {},
            [this] { Write(fFile, tr("Sorry, failed to inject EXIF thumbnail"), WriteNewExifThumbnail); },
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
    if (SaveEdit(fFile, grid.EditedCells(), failure))
        grid.ShowRecord(fRecord->Params(), false);
}

bool TImageInfoForm::SaveEdit(TPictureFile& file, const TMetadataEdit& edit, const QString& failure)
{
    if (!Write(file, failure, [&](const QString& path) { return WriteMetadata(path, edit); }))
        return false;
    if (edit.contains(PositionLabels().first()) && !HasWholePosition(edit))
        ShowWarning(this, windowTitle(), tr("The GPS position is incomplete and was not written."),
            tr("It needs a version, and reference, degrees and minutes of latitude and longitude."));
    return true;
}

TMetadataEdit TImageInfoForm::TakeEdits()
{
    TMetadataEdit edit;
    for (TMetadataGrid* grid : { fExif, fIptc }) {
        grid->EndEditing();
        if (!grid->IsEdited())
            continue;
        edit.merge(grid->EditedCells());
        grid->ShowRecord(fRecord->Params(), false);
    }
    return IsJpeg() ? edit : TMetadataEdit();
}

void TImageInfoForm::OfferToSave(TPictureFile file, const TMetadataEdit& edit)
{
    if (edit.empty())
        return;
    QMessageBox box(QMessageBox::Question, windowTitle(), {}, QMessageBox::Save | QMessageBox::Discard, parentWidget());
    SetMessageTexts(box, tr("Save what you changed in the information of this image?"), { OneLine(file.Path()) });
    box.button(QMessageBox::Discard)->setText(tr("&Discard"));
    box.setDefaultButton(QMessageBox::Save);
    if (WaitForAnswer(box) == QMessageBox::Save)
        SaveEdit(file, edit, tr("The changes could not be saved."));
}

// Afterwards the window shows the file as it is now.
bool TImageInfoForm::Write(
    TPictureFile& file, const QString& failure, const std::function<QString(const QString& path)>& write)
{
    if (!FindFile(file))
        return false;
    const QString path = file.Path();
    QString problem;
    if (!WaitWithProgress(this, windowTitle(), [&](TWorker&) { problem = write(path); }))
        return false;
    if (!problem.isEmpty()) {
        ShowWarning(this, windowTitle(), failure, problem.contains(path) ? problem : path + '\n' + problem);
        return false;
    }
    if (path == Path())
        ShowRecord(std::make_shared<TImageRecord>(path), true);
    Q_EMIT FileWritten(path);
    return true;
}

// Where it was renamed by another program, the user knows best.
bool TImageInfoForm::FindFile(TPictureFile& file)
{
    if (file.Find())
        return true;
    if (!Confirm(this, windowTitle(),
            tr("This file is gone, or it holds another picture now. Do you want to choose the file to write to?"),
            file.Path(), tr("&Choose File")))
        return false;
    TOpenZidarUdDialog dialog;
    dialog.InitialDir = QFileInfo(file.Path()).path();
    const bool isChosen = dialog.Execute(this);
    if (isChosen)
        file = TPictureFile(dialog.FileName);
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
