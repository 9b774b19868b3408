#include "controls/commands/Messages.h"
#include "controls/dialogs/files/ChosenName.h"
#include "controls/dialogs/files/ImageFileDialogs.h"
#include "controls/dialogs/files/SidePicture.h"
#include "controls/dialogs/formats/FormatPanel.h"
#include "controls/dialogs/formats/ParamsDialog.h"
#include "controls/framegrid/FrameThumbnails.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/FileId.h"
#include "platform/Volumes.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QGroupBox>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

// "*.jpeg;*.jpg" gives ".jpg": of a format's names people use the one with three letters.
QString UsualExtension(const QString& patterns)
{
    const QStringList all = patterns.toLower().remove('*').split(';');
    const bool isLongForm = all.first() == ".jpeg" || all.first() == ".tiff";
    const QString usual = isLongForm && all.value(1).size() == 4 ? all[1] : all.first();
    return usual == "." ? QString() : usual;
}

// That a typed name asks for. "logo.v2" is a version, though DICOM files may end so.
int TypeOfName(const QString& name)
{
    return name.endsWith(".v2", Qt::CaseInsensitive) ? int(ioUnknown) : IEFileTypeToSave(name);
}

class TSaveWindow : public QFileDialog
{
public:
    TSaveWindow(QWidget* window, const TSaveSample& sample, const QString& filter, const TSaveZidarUdDialog& caller)
        : QFileDialog(window, {}, caller.FirstFolder())
        , SidePane(new QGroupBox(tr("As Saved")))
        , fSample(sample)
        , fFilter(filter)
        , fCaller(caller)
        , fPanel(new TFormatPanel(sample, true))
    {
        setObjectName("SaveZidarUdDialog");
        setAcceptMode(AcceptSave);
        auto* layout = new QVBoxLayout(SidePane);
        layout->addWidget(fPreview, 1);
        layout->addWidget(fKeep);
        layout->addWidget(fPanel);
        layout->addWidget(fCompare);
        fKeep->setObjectName("KeepFile");
        fKeep->setChecked(true);
        fKeep->hide();
        connect(fKeep, &QCheckBox::toggled, this, &TSaveWindow::ShowWhatIsSaved);
        connect(fPanel, &TFormatPanel::OptionChosen, this, &TSaveWindow::OptionsChosen);
        fCompare->setAutoDefault(false);
        connect(fCompare, &QPushButton::clicked, this, [this] {
            if (!DoPreviews(this, fSample, { fPanel->FileType(), false }))
                return;
            OptionsChosen();
            fPanel->Reload();
        });
        fPreview->ShowText(tr("Saving on trial..."));
        connect(fPanel, &TFormatPanel::TrialDone, this, [this](const TTrialSave& trial) {
            if (trial.Result)
                fPreview->ShowPicture(ReducedImage(*trial.Result, fPreview->DeviceBox()));
            else
                fPreview->ShowText(trial.Bytes > 0 ? tr("No preview of this format.") : tr("No preview."));
        });
    }

    void FollowName(QComboBox& filters)
    {
        fFilters = &filters;
        fName = findChild<QLineEdit*>("fileNameEdit");
        connect(fName, &QLineEdit::textChanged, this, &TSaveWindow::NameChanged);
        connect(fFilters, &QComboBox::activated, this, &TSaveWindow::FilterChosen);
        NameChanged();
    }

    // Before the question whether to overwrite, which must be about the whole name.
    void accept() override
    {
        if (!Answers())
            return;
        if (WithoutSpacesAtEnd(fName->text()).isEmpty())
            fName->clear();
        if (fName->text().isEmpty() || QFileInfo(Path()).isDir())
            return QFileDialog::accept();
        fName->setText(WholeName());
        if (fName->text().contains('"') && selectedFiles() != QStringList(Path())) // Qt takes what stands between them
            return ShowWarning(this, windowTitle(), tr("A new name can't hold quotation marks."), fName->text());
        fReplaced = IEFileAt(Path());
        if (KeepsFile() || CanSave(IEFileTypeToSave(Path())))
            return QFileDialog::accept();
        ShowWarning(this, windowTitle(),
            fSample.Frames > 1
                ? tr("Several images can't be saved together in this format. To save the one that is shown, "
                     "press Copy Page, and choose Edit \u203A Paste \u203A Paste as New Image.")
                : tr("Images can't be saved in this format."),
            fName->text());
    }

    // While the question stood, another file may have got the name, or the same photo a star.
    void done(int result) override
    {
        if (result != Accepted)
            return QFileDialog::done(result);
        if (!Answers())
            return;
        const TFile now = IEFileAt(fReplaced.Path);
        if (!now.Id.Exists() || IEIsSameFile(now.Id, fReplaced.Id))
            return QFileDialog::done(result);
        fReplaced = now;
        if (Confirm(this, windowTitle(), tr("This has changed meanwhile. Replace it all the same?"), now.Path,
                tr("&Replace")))
            done(result);
    }

    bool KeepsFile() const { return !fKeep->isHidden() && fKeep->isChecked(); }

    QGroupBox* const SidePane;

private:
    bool Answers() // the volume may have fallen silent since the dialog was opened
    {
        const bool answers = VolumeAnswers(Path());
        if (!answers)
            ShowWarning(this, windowTitle(), NoAnswerText(Path()));
        return answers;
    }
    void OptionsChosen()
    {
        if (KeepsFile())
            fKeep->setChecked(false);
    }

    void ShowWhatIsSaved()
    {
        fPanel->SetLockPreview(!KeepsFile());
        if (!KeepsFile())
            return;
        fPanel->ForgetPreview();
        if (fSample.Bitmap->IsEmpty())
            fPreview->ShowText(tr("No preview."));
        else
            fPreview->ShowPicture(ReducedImage(*fSample.Bitmap, fPreview->DeviceBox()));
    }

    QString Path() const
    {
        const QString name = fName->text();
        const bool isAtHome = name == "~" || name.startsWith("~/");
        return directory().absoluteFilePath(isAtHome ? QDir::homePath() + name.mid(1) : name);
    }

    // An extension that only the caller's filter knows is the caller's to write.
    bool CanSave(int fileType) const
    {
        return fileType == ioUnknown || fSample.CanBe(fileType)
            || (!fSample.IsOfList && IEMatchesPatterns(IEExtractFileExt(fName->text()), Patterns()));
    }

    QString Patterns() const
    {
        const int at = 2 * fFilters->currentIndex() + 1;
        return fFilter.section('|', at, at);
    }

    // An extension that says nothing of the format gets the filter's behind it.
    QString WholeName() const
    {
        if (TImageFileDialog::IsNamelessOf(Path(), Patterns())) // it is to replace this file
            return fName->text();
        const QString name = WithoutSpacesAtEnd(fName->text()), usual = UsualExtension(Patterns());
        const bool isCallers = !IEFileTypeToSave("x" + usual) && IEMatchesPatterns(IEExtractFileExt(name), Patterns());
        return TypeOfName(name) || isCallers ? name : name + usual;
    }

    // Qt has just put the filter's first extension in place of whatever followed the last dot.
    void FilterChosen()
    {
        const QString extension = TypeOfName(fTyped) ? IEExtractFileExt(fTyped) : QString();
        const bool stays = extension.isEmpty() || IEMatchesPatterns(extension, Patterns());
        fName->setText(stays ? fTyped : fTyped.chopped(extension.size()) + UsualExtension(Patterns()));
        NameChanged();
    }

    void NameChanged()
    {
        QMetaObject::invokeMethod(
            this, [this] { fTyped = WithoutSpacesAtEnd(fName->text()); }, Qt::QueuedConnection);
        const QString whole = WholeName(), name = whole == fName->text() ? Path() : "x" + whole;
        const bool wasHEVC = fSample.Params->HEIF_HEVCCompression;
        IETakeVariantFromName(name, *fSample.Params);
        const bool keptFile = KeepsFile();
        fKeep->setVisible(!fCaller.FileToKeep.isEmpty() && fCaller.CanKeepAs(name));
        if (keptFile != KeepsFile())
            ShowWhatIsSaved();
        fPanel->SetFileType(IEFileTypeToSave(name));
        if (wasHEVC != fSample.Params->HEIF_HEVCCompression)
            fPanel->Reload();
        fCompare->setEnabled(!FormatOptionsOf(fPanel->FileType()).empty() && !fSample.Bitmap->IsEmpty());
    }

    const TSaveSample fSample;
    const QString fFilter;
    const TSaveZidarUdDialog& fCaller;
    TFormatPanel* const fPanel;
    TSidePicture* const fPreview = new TSidePicture;
    QCheckBox* const fKeep = new QCheckBox(
        tr("&Keep the file as it is, %1").arg(locale().formattedDataSize(QFileInfo(fCaller.FileToKeep).size(), 1)));
    QPushButton* const fCompare = new QPushButton(QIcon::fromTheme("zoom-in"), tr("C&ompare Closely..."));
    QComboBox* fFilters = nullptr;
    QLineEdit* fName = nullptr;
    QString fTyped; // the name before the present event
    TFile fReplaced; // what the user has been asked about, if it is there
};

// Who has no memory left for the preview's copy must still be able to save.
TSaveSample AffordableSampleOf(TZidarUdIO& io)
{
    try {
        return TSaveSample::Of(io);
    } catch (const std::exception&) {
        return TSaveSample::WithoutPixels(io);
    }
}

template <class THub> QString ChooseName(QWidget* window, THub& io, const QString& fileName, TIEShowFormats formats)
{
    TSaveZidarUdDialog dialog;
    dialog.FileName = fileName;
    dialog.ShowFormats = formats;
    const QStringList parts = IEBuildDialogFilter(true, formats).split('|');
    for (int i = 1; i < parts.size(); i += 2)
        if (IEMatchesPatterns(IEExtractFileExt(fileName), parts[i]))
            dialog.FilterIndex = i / 2 + 1;
    return dialog.Execute(window, io) ? dialog.FileName : QString();
}

} // namespace

bool TSaveZidarUdDialog::Execute(QWidget* window, const TSaveSample& sample)
{
    TSaveWindow dialog(window, sample, FilterText(true), *this);
    Prepare(dialog, dialog.SidePane);
    dialog.FollowName(FilterList(dialog));
    const bool isChosen = !Run(dialog).isEmpty();
    KeepsFile = isChosen && dialog.KeepsFile();
    return isChosen;
}

bool TSaveZidarUdDialog::Execute(QWidget* window, TZidarUdIO& io)
{
    const TSaveSample sample = AffordableSampleOf(io);
    if (!Execute(window, sample))
        return false;
    if (!KeepsFile)
        CopyFormatOptions(IEFileTypeToSave(FileName), sample, io.Params());
    return true;
}

bool TSaveZidarUdDialog::Execute(QWidget* window, TZidarUdMIO& io)
{
    const TSaveSample sample = TSaveSample::Of(io, 0);
    if (!Execute(window, sample))
        return false;
    if (!KeepsFile)
        CopyFormatOptions(IEFileTypeToSave(FileName), sample, io);
    return true;
}

QString ExecuteSaveDialog(QWidget* window, TZidarUdMIO& io, const QString& fileName)
{
    return ChooseName(window, io, fileName, iesfMultiImagesAndVideos);
}

QString ExecuteSaveDialog(QWidget* window, TZidarUdIO& io, const QString& fileName)
{
    return ChooseName(window, io, fileName, iesfImagesOnly);
}
