#include "editor/files/FileCommands.h"

#include "controls/dialogs/files/ImageFileDialogs.h"
#include "editor/document/Frame.h"
#include "editor/files/Saving.h"
#include "imaging/io/registry/DialogFilter.h"
#include "platform/Volumes.h"
#include "suite/application/Extensions.h"

#include <QFileInfo>
#include <QMainWindow>

namespace {

int* PlaceForAnswer(const TEditorFrame& frame, int& forAll) // none where only one document is asked about
{
    const bool areSeveral = std::ranges::count_if(frame.MDIChildren(), &TMDIChild::HasUnsavedWork) > 1;
    return forAll || areSeveral ? &forAll : nullptr;
}

class TFileCommands : public QObject
{
    Q_OBJECT
public:
    explicit TFileCommands(TEditorFrame& frame)
        : QObject(&frame)
        , fFrame(frame)
    {
        connect(&frame, &TEditorFrame::DocumentCreated, this,
            [this](TMDIChild& document) { document.OnSave = [this, &document] { return Save(document); }; });
        frame.Commands().Add({
            { "FileNewItem", tr("&New"), "document-new", { Qt::CTRL | Qt::Key_N }, [&frame] { frame.NewDocument(); },
                Always, {}, {}, tr("Create a new image") },
            { "Multipage1", tr("New Multi-Page"), "document-multiple", { Qt::CTRL | Qt::SHIFT | Qt::Key_N },
                [&frame] { frame.NewBlankImage(); } },
            { "FileOpenItem", tr("&Open"), "document-open", { Qt::CTRL | Qt::Key_O },
                [this] { fFrame.OpenFiles(ChooseFiles(true)); }, Always, {}, {}, tr("Open an existing image") },
            { "CancelOpeningAction", tr("Cancel"), "", { Qt::Key_Escape }, [&frame] { frame.CancelOpening(); },
                [&frame] { return frame.IsOpening(); } },
            { "FileSaveAsItem", tr("Save &As"), "document-save-as", { Qt::CTRL | Qt::Key_S },
                [this] { Save(fFrame.Document()); }, frame.HasDocument, {}, {}, tr("Save current image as...") },
            { "FileCloseItem", tr("&Close"), "document-close", { Qt::CTRL | Qt::Key_F4 },
                [&frame] { frame.Document().close(); }, frame.HasDocument, {}, {}, tr("Close current image") },
            { "CloseAll1", tr("Close All"), "", {}, [this] { CloseAll1Click(); }, frame.HasDocument },
            { "FileExitItem", tr("E&xit"), "application-exit", { Qt::ALT | Qt::Key_F4 },
                [&frame] { frame.Window().close(); } },
        });
        AddSwitch("UpdateExifThumbnail1", tr("Update EXIF Thumbnail"), fSaver.UpdateThumbnail);
    }

    QStringList ChooseFiles(bool several)
    {
        if (fOpenDialog.Filter.isEmpty()) {
            const QString films = IEVideoPatterns().toLower();
            fOpenDialog.Filter = ImageDialogFilter() + "Video (" + films + ")|" + films;
        }
        if (const TMDIChild* active = fFrame.ActiveMDIChild(); active && !active->FileName().isEmpty())
            fOpenDialog.InitialDir = QFileInfo(active->FileName()).path();
        fOpenDialog.FileName.clear();
        fOpenDialog.MultiSelect = several;
        return fOpenDialog.Execute(&fFrame.Window()) ? fOpenDialog.Files : QStringList();
    }

private:
    void AddSwitch(const char* name, const QString& text, bool& state)
    {
        fFrame.Commands().Add(
            { name, text, "", {}, [&state] { state = !state; }, fFrame.HasDocument, [&state] { return state; } });
    }

    bool Save(TMDIChild& document)
    {
        const bool saved = fSaver.SaveAs(document);
        if (saved)
            fFrame.CheckFiles({ document.FileName() });
        fFrame.RefreshControls();
        return saved;
    }

    void CloseAll1Click()
    {
        int forAll = 0;
        while (!fFrame.MDIChildren().isEmpty()) {
            TMDIChild& last = *fFrame.MDIChildren().last();
            if (last.HasUnsavedWork())
                fFrame.Activate(last);
            if (!last.CloseAmongOthers(PlaceForAnswer(fFrame, forAll)))
                return;
        }
    }

    TEditorFrame& fFrame;
    TOpenZidarUdDialog fOpenDialog;
    TDocumentSaver fSaver;
};

} // namespace

void AddFileCommands(TEditorFrame& frame)
{
    new TFileCommands(frame);
}

bool AskToSaveAll(TEditorFrame& frame)
{
    QList<TMDIChild*> documents = frame.MDIChildren();
    std::ranges::stable_partition(documents, [&](TMDIChild* each) { return each == frame.ActiveMDIChild(); });
    int forAll = 0;
    for (TMDIChild* document : documents) {
        if (document->HasUnsavedWork())
            frame.Activate(*document);
        if (!document->FormCloseQuery(PlaceForAnswer(frame, forAll)))
            return false;
    }
    return true;
}

bool KeepsItsFile(TMDIChild& document)
{
    RequireVolume(document.FileName());
    return document.FindFile() || !QFileInfo::exists(document.FileName()) || document.OnSave();
}

QString ChooseImageFile(TEditorFrame& frame)
{
    return frame.findChild<TFileCommands*>()->ChooseFiles(false).value(0);
}

#include "FileCommands.moc"
