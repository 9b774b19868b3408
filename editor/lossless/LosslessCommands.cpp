#include "editor/lossless/LosslessCommands.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/commands/StatusPanel.h"
#include "controls/imageview/PictureLoader.h"
#include "controls/widgets/GrownWithLetters.h"
#include "controls/widgets/ProgressWindow.h"
#include "editor/dialogs/EditorDialog.h"
#include "editor/document/Frame.h"
#include "editor/files/FileCommands.h"
#include "editor/files/FileContents.h"
#include "editor/lossless/LosslessChoices.h"
#include "imaging/codecs/gif/GifOptimizer.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/Failure.h"
#include "platform/Volumes.h"
#include "suite/application/OwnedWindow.h"

#include <QMainWindow>
#include <QPushButton>
#include <QRadioButton>

namespace {

enum TViewMode : int { vmZoom, vmAutoFit, vmSelect };

class TLossLessTransformForm : public TEditorDialog
{
public:
    explicit TLossLessTransformForm(QWidget* window)
        : TEditorDialog(window, tr("Lossless Transform"))
    {
        auto* views = new QHBoxLayout;
        AddView(*views, tr("Original"), *fOriginal, *fResult);
        AddView(*views, tr("Result"), *fResult, *fOriginal);
        fColumn.addLayout(views, 1);

        auto* row = new QHBoxLayout;
        auto *middle = new QVBoxLayout, *right = new QVBoxLayout;
        fChoices.MakeControls(*row, *middle);
        row->addLayout(middle);
        row->addLayout(right);
        QGroupBox* modes = MakeRadioGroup(fMode);
        fZoomItem = modes->findChild<QRadioButton*>();
        right->addWidget(modes);
        fTransform = MakeButton("TransformButton", tr("Transform"),
            [this] { RunGuarded(this, tr("Transform"), [this] { TransformButtonClick(); }); });
        right->addWidget(fTransform);
        right->addWidget(MakeButton("ResetButton", tr("Reset"), [this] { ResetButtonClick(); }));
        right->addStretch();
        fColumn.addLayout(row);
        fColumn.addWidget(fOutcome);
        fOk = &AddButtons();
        fMode.Watch(this, [this] { ViewRadioGroupClick(); });
        fChoices.Watch(this, [this] {
            if (fChoices.Chosen().Transform == iejtCut)
                fMode = vmSelect;
        });
        resize(GrownWithLetters({ 900, 515 }, *this));
    }

    // The views show the file, which is what is transformed.
    bool Execute(const QString& path)
    {
        fFile = TPictureFile(path);
        fWritten.clear();
        fOutcome->SetText(tr("\"Transform\" writes the file at once."));
        Load(*fOriginal, path);
        fOriginal->Deselect();
        ResetButtonClick();
        SetTransformed(false);
        const bool isAccepted = WaitForAnswer(*this);
        fOriginal->Blank();
        fResult->Blank();
        return isAccepted;
    }
    QStringList Written() const { return fWritten.keys(); }

private:
    void AddView(QBoxLayout& row, const QString& title, TZidarUdView& view, TZidarUdView& other)
    {
        auto* box = new QGroupBox(title);
        (new QVBoxLayout(box))->addWidget(&view);
        row.addWidget(box, 1);
        view.setObjectName(&view == fOriginal ? "ZidarUdView1" : "ZidarUdView2");
        for (const auto zoomed : { &TZidarUdView::ZoomIn, &TZidarUdView::ZoomOut })
            connect(&view, zoomed, this, [this, &other](double percent) {
                other.SetZoom(percent);
                ShowZoom();
            });
    }
    static void Load(TZidarUdView& view, const QString& path)
    {
        if (!PictureLoader().Load(view, { .Path = path, .Upright = true }) && view.IsEmpty())
            Fail(PictureLoader().Error());
    }
    // "Ok" closes the document for its new file: before there is one, Enter makes it.
    void SetTransformed(bool isTransformed)
    {
        fOk->setEnabled(isTransformed);
        (isTransformed ? fOk : fTransform)->setDefault(true);
    }
    void ResetButtonClick() { fResult->ShowPicture(fOriginal->CurrentBitmap()); }
    void ViewRadioGroupClick()
    {
        const uint32_t ofOriginal[] = { miZoom | miScroll, miScroll, miZoom | miSelect };
        const uint32_t ofResult[] = { miZoom | miScroll, miScroll, miZoom };
        fOriginal->SetMouseInteractGeneral(ofOriginal[fMode]);
        fResult->SetMouseInteractGeneral(ofResult[fMode]);
        for (TZidarUdView* view : { fOriginal, fResult })
            view->SetAutoShrink(fMode == vmAutoFit);
        ShowZoom();
    }
    void ShowZoom()
    {
        const QString text = QString::asprintf("Zoom (%-4.2f%%)", fResult->Zoom());
        fZoomItem->setText(fMode == vmAutoFit ? tr("Zoom") : text);
        fOriginal->setToolTip(text);
        fResult->setToolTip(text);
    }
    // Without a question. What others have written into a result since would be lost; the photo itself keeps it.
    bool MayWriteAgain(const QString& target) const
    {
        const auto written = fWritten.constFind(target);
        return written != fWritten.cend() && (target == fFile.Path() || IEStampOfFile(target) == *written);
    }
    void RequireFile()
    {
        if (!fFile.Find())
            Fail(tr("The file is gone, or it holds another picture now."));
    }
    void TransformButtonClick()
    {
        TLosslessOptions options = fChoices.Chosen();
        if (options.Transform == iejtCut && !fOriginal->Selected())
            return ShowInformation(this, windowTitle(), tr("Please select an area first"));
        options.Cut =
            QRect(QPoint(fOriginal->SelX1(), fOriginal->SelY1()), QPoint(fOriginal->SelX2(), fOriginal->SelY2()));
        RequireVolume(fFile.Path());
        RequireFile();
        if (IsAsWanted(fFile.Path(), options))
            return fOutcome->SetText(tr("It stands upright already, so it stays as it is."));
        const QString path = fFile.Path(), target = LosslessResultPath(path, options);
        if (!MayWriteAgain(target)
            && !(MayReplaceFiles(this, windowTitle(), { target })
                && MayLoseFurtherContents(
                    this, windowTitle(), { target }, { .KeepsFilm = options.KeepsFilm(), .KeepsProfile = true })))
            return;
        RequireFile();
        if (fFile.Path() != path) // who renames a photo while it is asked may want to keep it
            Fail(tr("It was renamed meanwhile, and stays as it is. It is now %1").arg(fFile.Path()));
        TLosslessResult result;
        const auto transform = [&](TWorker&) { result = JpegLosslessTransformFile(path, options); };
        if (!WaitWithProgress(this, windowTitle(), transform) && result.Path.isEmpty())
            return; // the reason was shown
        fWritten[result.Path] = result.Written;
        fOutcome->SetText((result.Remark() + ' ' + tr("Saved as %1").arg(result.Path)).trimmed());
        SetTransformed(true);
        Load(*fResult, result.Path);
        if (options.KeepOriginal)
            return;
        fFile = TPictureFile(result.Path);
        fOriginal->ShowPicture(fResult->CurrentBitmap()); // a further cut is counted there
        fOriginal->Deselect();
    }

    TPreview* const fOriginal = new TPreview({ 200, 100 });
    TPreview* const fResult = new TPreview({ 200, 100 });
    TLosslessChoices fChoices { &fValues, true, iejtRotate90 };
    TListOption fMode { &fValues, "ViewRadioGroup", tr("View"), vmAutoFit,
        { tr("Zoom"), tr("Auto Fit"), tr("Zoom && Select") } };
    TStatusPanel* const fOutcome = new TStatusPanel;
    QRadioButton* fZoomItem;
    QPushButton *fTransform, *fOk;
    TPictureFile fFile;
    QHash<QString, TFileStamp> fWritten; // as they were then
};

void LosslessTransform1Click(TEditorFrame& frame)
{
    TMDIChild& document = frame.Document();
    if (!document.IsJpegFile())
        return ShowInformation(&frame.Window(), QObject::tr("Lossless Transform"),
            QObject::tr("Lossless Transform is available only for jpeg files"));
    if (!KeepsItsFile(document) || !document.IsJpegFile())
        return;
    auto& form = OwnedWindow<TLossLessTransformForm>(frame.Window());
    if (form.Execute(document.FileName()))
        document.close(); // which asks when it has unsaved edits
    frame.ShowNewFiles(form.Written(), true);
}

void OptimizeGIFImage1Click(TEditorFrame& frame)
{
    if (!KeepsItsFile(frame.Document()))
        return;
    const QString source = frame.Document().FileName(), title = QObject::tr("Optimize GIF Image");
    const QString target = QString(source).insert(source.size() - IEExtractFileExt(source).size(), "_Optimized");
    if (!MayReplaceFiles(&frame.Window(), title, { target })
        || !WaitWithProgress(
            &frame.Window(), title, [=](TWorker& worker) { OptimizeAnimatedGif(source, target, &worker.StopFlag()); }))
        return;
    frame.ShowNewFiles({ target });
    ShowInformation(&frame.Window(), title,
        QObject::tr("GIF image is now optimized and result file is located in the source folder with _Optimized "
                    "appended to the filename"));
}

} // namespace

void AddLosslessCommands(TEditorFrame& frame)
{
    frame.Commands().Add({
        { "LosslessTransform1", QObject::tr("Lossless Transform"), "", { Qt::CTRL | Qt::Key_L },
            [&frame] { LosslessTransform1Click(frame); }, frame.HasDocument },
        { "OptimizeGIFImage1", QObject::tr("Optimize GIF Image"), "", {}, [&frame] { OptimizeGIFImage1Click(frame); },
            [&frame] { return frame.HasDocument() && IEExtractFileExt(frame.Document().FileName()) == u".gif"; } },
    });
}
