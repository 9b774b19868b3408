#include "viewer/info/ImageInfoCommand.h"

#include "controls/commands/SelectedFiles.h"
#include "platform/Volumes.h"
#include "suite/settings/SizeTexts.h"
#include "viewer/info/ImageInfoForm.h"
#include "viewer/options/Options.h"

#include <QFileInfo>
#include <QMainWindow>

TImageInfoCommand::TImageInfoCommand(
    TCommands& commands, TSelectedFiles& files, const TCondition& imageShown, TCondition visible)
    : fCommands(commands)
    , fFiles(files)
{
    commands.Add({ "ImageInfo1", QObject::tr("Image Info"), "documentinfo", { Qt::CTRL | Qt::SHIFT | Qt::Key_I },
        [this] { ImageInfo1Click(); }, [this, imageShown] { return imageShown() || IsShown(); },
        [this] { return IsShown(); }, std::move(visible), QObject::tr("Show Image Info") });
}

bool TImageInfoCommand::IsShown() const
{
    return fForm && fForm->IsShown();
}

bool TImageInfoCommand::IsEdited() const
{
    return IsShown() && fForm->IsEdited();
}

bool TImageInfoCommand::Close()
{
    return !IsShown() || fForm->close();
}

void TImageInfoCommand::ImageInfo1Click()
{
    if (IsShown()) {
        fForm->close();
        return;
    }
    if (!fForm) {
        fForm = new TImageInfoForm(dynamic_cast<QMainWindow&>(fCommands.Window()));
        QObject::connect(fForm, &TToolWindow::Closed, &fCommands, &TCommands::UpdateSoon);
        QObject::connect(fForm, &TImageInfoForm::FileWritten, &fCommands,
            [this](const QString& path) { fFiles.FilesChanged({ path }); });
        QObject::connect(fForm, &TImageInfoForm::WantsBack, &fCommands, [this](const QString& path) {
            const QFileInfo file(path);
            if (file.exists()) // else the person has been told
                Select(path);
            fForm->LoadandShowImageInfo(path, FormatFileSize(sfAuto, 2, file.size()));
        });
    }
    OnOpening();
    const bool dockable = Options().General.ImageInfoandMultipageViewDockable;
    fForm->Show(dockable, dockable ? Qt::RightDockWidgetArea : FloatingSide());
    LoadandShowImageInfo();
}

void TImageInfoCommand::LoadandShowImageInfo()
{
    if (!IsShown() || !fFiles.IsImageSelected() || !VolumeAnswers(fFiles.SelectedPath()))
        return;
    const qint64 size = fFiles.SelectionSize();
    const bool missing = size == 0 && !QFileInfo::exists(fFiles.SelectedPath());
    fForm->LoadandShowImageInfo(fFiles.SelectedPath(), missing ? QString() : FormatFileSize(sfAuto, 2, size));
}
