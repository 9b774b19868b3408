#include "editor/metadata/MetadataCommands.h"

#include "controls/commands/Messages.h"
#include "controls/commands/SelectedFiles.h"
#include "controls/widgets/ProgressWindow.h"
#include "editor/document/Frame.h"
#include "editor/files/FileCommands.h"
#include "imaging/codecs/jpeg/JpegQuality.h"
#include "platform/Failure.h"
#include "platform/Stopped.h"
#include "platform/Volumes.h"
#include "suite/marks/MarkCommands.h"
#include "suite/metadata/ClearMetadata.h"
#include "suite/metadata/ImageRecord.h"

#include <QMainWindow>

namespace {

constexpr int QualityWithoutEstimate = 95;
constexpr QSize LargestThumbnail { 160, 1024 }; // a higher picture isn't read as a thumbnail

struct TClearRow
{
    const char* Name;
    const char* Text;
    TMetadataPart Part;
};

constexpr TClearRow ClearRows[] = { { "Exif1", "EXIF", mpEXIF }, { "ExifThumbnail1", "EXIF Thumbnail", mpThumbnail },
    { "EXIFGPS1", "EXIF GPS", mpGPS }, { "IPTC1", "IPTC", mpIPTC }, { "XMP1", "XMP", mpXMP },
    { "ClearBoth1", "EXIF and IPTC", mpEXIFAndIPTC }, { "ClearAll1", "All", mpAll } };

TIEBitmap LoadAsThumbnail(const QString& path)
{
    TZidarUdIO io;
    if (!io.LoadFromFile(path))
        Fail(path + '\n' + io.Error());
    io.Params().UpdateEXIFThumbnail(LargestThumbnail.width(), LargestThumbnail.height(), rfTriangle, true);
    return *io.Params().EXIF_Bitmap;
}

class TMetadataCommands : public QObject, public TSelectedFiles
{
public:
    explicit TMetadataCommands(TEditorFrame& frame)
        : QObject(&frame)
        , fFrame(frame)
    {
        TCommands& commands = frame.Commands();
        const TCondition& on = frame.HasDocument;
        TCommandNames names;
        for (const TClearRow& row : ClearRows) {
            names += row.Name;
            commands.Add({ row.Name, tr(row.Text), "", {}, [this, &row] { Clear(row); }, on });
        }
        commands.AddMenu({ "ClearMetadata1", tr("Clear Metadata"), "edit-clear", names, on });
        commands.Add({ "ReplaceEXIFThumbnail1", tr("Replace EXIF Thumbnail"), "", {},
            [this] { ReplaceEXIFThumbnail1Click(); }, on });
        commands.AddMenu({ "Metadata1", tr("Metadata"), "",
            { "UpdateExifThumbnail1", "", "ReplaceEXIFThumbnail1", "ClearMetadata1" }, on });
        AddMarkCommands(commands, *this, QString(), on);
    }

    // Only commands that write to the file ask for it. They end here when it can't be, once the person knows why.
    QStringList SelectedPaths() const override
    {
        TMDIChild& document = fFrame.Document();
        if (!document.IsJpegFile())
            Tell(tr("Nothing was changed: this works on JPEG files only."));
        else if (KeepsItsFile(document) && document.IsJpegFile())
            return { document.FileName() };
        throw TStopped();
    }

    void FilesChanged(const QStringList& paths) override
    {
        for (const QString& path : paths)
            if (const TImageRecord record(path); record.IsRead() && record.Params().EXIF_HasEXIFData)
                for (const TMDIChild* document : DocumentsOf(path))
                    TakeMarks(record.Params(), document->IO().Params());
    }

private:
    static void TakeMarks(const TIOParams& ofFile, TIOParams& params)
    {
        params.EXIF_HasEXIFData = true;
        params.EXIF_ExifVersion = ofFile.EXIF_ExifVersion;
        params.EXIF_XPRating = ofFile.EXIF_XPRating;
        params.EXIF_UserComment = ofFile.EXIF_UserComment;
    }

    QList<TMDIChild*> DocumentsOf(const QString& path) const
    {
        QList<TMDIChild*> documents = fFrame.MDIChildren();
        documents.removeIf([&path](TMDIChild* each) { return each->FileName() != path || !each->FindFile(); });
        return documents;
    }

    void Tell(const QString& sentence) const { ShowNote(fFrame.Window(), sentence); }

    // Another program may still be writing to the file, which is waited for.
    void WriteBeside(const QString& title, const std::function<void()>& write) const
    {
        std::exception_ptr failure;
        const auto work = [&](TWorker&) {
            try {
                write();
            } catch (...) {
                failure = std::current_exception();
            }
        };
        std::ignore = WaitWithProgress(&fFrame.Window(), title, work, FinishAtEnd);
        if (failure)
            std::rethrow_exception(failure);
    }

    // After a question: it may have another name by now, and another photo its old one.
    static TFile FileOf(TMDIChild& document)
    {
        RequireVolume(document.FileName());
        if (!document.FindFile())
            Fail(document.FileName() + '\n' + tr("The file is gone, or it holds another picture now."));
        return IEFileAt(document.FileName());
    }

    void Clear(const TClearRow& row)
    {
        const QString asked = SelectedPath();
        TMDIChild& shown = fFrame.Document();
        if (!Confirm(&fFrame.Window(), tr("Clear Metadata"),
                tr("Clear %1 in this file now?").arg(row.Part == mpAll ? tr("all metadata") : tr(row.Text)),
                asked + '\n' + tr("It can't be undone."), tr("C&lear")))
            return;
        const TFile file = FileOf(shown);
        fFrame.ShowProgress(0);
        const QList<TMDIChild*> documents = DocumentsOf(file.Path);
        WriteBeside(tr("Clear Metadata"), [&] { ClearMetadataInFile(file, row.Part); });
        for (TMDIChild* document : documents) {
            if (!document->FindFile()) // without the film behind the photo it looks like another one
                document->SetFileName(file.Path);
            ClearMetadata(document->IO().Params(), row.Part);
        }
        if (row.Part == mpXMP || row.Part == mpAll) {
            const int estimate = EstimateJpegQualityOfFile(file.Path);
            shown.IO().Params().JPEG_Quality = estimate > 0 ? estimate : QualityWithoutEstimate;
        }
        Tell(tr("Cleared in %1: %2").arg(shown.ShortName(), tr(row.Text)));
    }

    void ReplaceEXIFThumbnail1Click()
    {
        if (const TIEThumbnail& old = fFrame.Document().IO().Params().EXIF_Bitmap; !old || old->IsEmpty())
            return ShowInformation(&fFrame.Window(), tr("Replace EXIF Thumbnail"),
                tr("Cannot replace thumbnail, image has no EXIF thumbnail."));
        std::ignore = SelectedPath(); // ends here where it has no file for this
        TMDIChild& shown = fFrame.Document();
        const QString source = ChooseImageFile(fFrame);
        if (source.isEmpty())
            return;
        fFrame.ShowProgress(0);
        const TIEBitmap thumbnail = LoadAsThumbnail(source);
        const TFile file = FileOf(shown);
        WriteBeside(tr("Replace EXIF Thumbnail"), [&] { ReplaceThumbnailInFile(file, thumbnail); });
        for (const TMDIChild* document : DocumentsOf(file.Path)) {
            document->IO().Params().EXIF_Bitmap = std::make_unique<TIEBitmap>(thumbnail);
            document->IO().Params().EXIF_IsThumbnailChosen = true;
        }
        Tell(tr("The EXIF thumbnail of %1 was replaced.").arg(shown.ShortName()));
    }

    TEditorFrame& fFrame;
};

} // namespace

void AddMetadataCommands(TEditorFrame& frame)
{
    new TMetadataCommands(frame);
}
