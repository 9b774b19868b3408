#include "controls/commands/Messages.h"
#include "controls/dialogs/files/ImageFileDialogs.h"
#include "controls/dialogs/files/SidePicture.h"
#include "controls/files/thumbnails/ThumbnailSource.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/FrameCount.h"
#include "platform/BackgroundWork.h"
#include "platform/Volumes.h"

#include <QAbstractItemView>
#include <QFileDialog>
#include <QGroupBox>
#include <QTimer>
#include <QVBoxLayout>

namespace {

constexpr int PreviewDelay = 40; // milliseconds: files that a held key passes aren't read

struct TFilePreview
{
    QImage Image;
    QStringList Lines;
};

QString NoFileText()
{
    return QObject::tr("Choose a file to see it here.");
}

TFilePreview ReadPreview(const QString& path, QSize box, TWorker& worker)
{
    const QFileInfo file(path);
    if (!file.isFile())
        return { {}, { NoFileText() } };
    const TThumbnail thumbnail = ReadThumbnail({ .Path = path, .Size = box }, worker.StopFlag());
    if (thumbnail.Image.isNull())
        return { {}, { thumbnail.Error.isEmpty() ? QObject::tr("No preview of this file.") : thumbnail.Error } };

    QStringList lines;
    if (const QSize size = thumbnail.Facts.Size; !size.isEmpty())
        lines += QObject::tr("%1 x %2 pixels").arg(size.width()).arg(size.height());
    if (const int frames = worker.Stopped() ? 0 : IEGetFileFramesCount(path); frames > 1)
        lines += QObject::tr("%1 images").arg(frames);
    const QString bytes = QLocale().formattedDataSize(file.size(), 1);
    const TIEFileFormatInfo* format = IEFileFormatInfoOf(IEFileTypeOfFile(path, ieftContentFirst));
    lines << (format ? format->FullName + ", " + bytes : bytes) << thumbnail.Error;
    lines.removeAll(QString());
    return { thumbnail.Image, lines };
}

class TOpenWindow : public QFileDialog
{
public:
    using QFileDialog::QFileDialog;

    void accept() override
    {
        const QString folder = directory().absolutePath();
        if (VolumeAnswers(folder)) // it may have fallen silent since the dialog was opened
            QFileDialog::accept();
        else
            ShowWarning(this, windowTitle(), NoAnswerText(folder));
    }
};

} // namespace

bool TOpenZidarUdDialog::Execute(QWidget* window)
{
    TOpenWindow dialog(window, QString(), FirstFolder());
    dialog.setObjectName("OpenZidarUdDialog");
    dialog.setFileMode(MultiSelect ? QFileDialog::ExistingFiles : QFileDialog::ExistingFile);
    auto* group = new QGroupBox(QObject::tr("Preview"));
    auto* pane = new TSidePicture;
    (new QVBoxLayout(group))->addWidget(pane);
    pane->ShowText(NoFileText());

    TBackgroundWork reading;
    reading.OnFailure = [pane](const QString& reason) { pane->ShowText(reason); };
    QString marked;
    QTimer soon;
    soon.setSingleShot(true);
    soon.callOnTimeout([&] {
        pane->ShowText(QObject::tr("Reading..."));
        reading.Start([marked, box = pane->DeviceBox()](TWorker& worker) { return ReadPreview(marked, box, worker); },
            [pane](const TFilePreview& preview) { pane->ShowPicture(preview.Image, preview.Lines); });
    });
    const auto show = [&](const QString& path) {
        marked = path;
        reading.Abandon();
        soon.start(PreviewDelay);
    };
    QObject::connect(&dialog, &QFileDialog::directoryEntered, &soon, show);
    const auto showMarked = [&](const QString& path) {
        const auto* const marked = dialog.findChild<QAbstractItemView*>("listView")->selectionModel();
        if (marked->isSelected(marked->currentIndex())) // else the marked one has just gone
            show(path);
    };
    QObject::connect(
        &dialog, &QFileDialog::currentChanged, &soon, showMarked, Qt::QueuedConnection); // a click marks last
    Prepare(dialog, group);
    Files = Run(dialog);
    return !Files.isEmpty();
}

QStringList ExecuteOpenDialog(QWidget* window, TZidarUdMIO&, const QString& initialDir, bool multiSelect)
{
    TOpenZidarUdDialog dialog;
    dialog.InitialDir = initialDir;
    dialog.ShowFormats = iesfMultiImagesAndVideos;
    dialog.MultiSelect = multiSelect;
    return dialog.Execute(window) ? dialog.Files : QStringList();
}

QString ExecuteOpenDialog(QWidget* window, TZidarUdIO&, const QString& initialDir)
{
    TOpenZidarUdDialog dialog;
    dialog.InitialDir = initialDir;
    return dialog.Execute(window) ? dialog.FileName : QString();
}
