#include "viewer/info/ImageInfoCommand.h"

#include "controls/commands/SelectedFiles.h"
#include "suite/settings/SizeTexts.h"
#include "viewer/info/ImageInfoForm.h"

TImageInfoCommand::TImageInfoCommand(TCommands& commands, const TSelectedFiles& files, const TCondition& imageShown)
    : fCommands(commands)
    , fFiles(files)
{
    commands.Add({ "ImageInfo1", QObject::tr("Image Info"), "documentinfo", { Qt::CTRL | Qt::SHIFT | Qt::Key_I },
        [this] { ImageInfo1Click(); }, [this, imageShown] { return imageShown() || IsShown(); },
        [this] { return IsShown(); }, Always, QObject::tr("Show Image Info") });
}

bool TImageInfoCommand::IsShown() const
{
    return fForm && fForm->isVisible();
}

void TImageInfoCommand::Close()
{
    if (IsShown())
        fForm->close();
}

void TImageInfoCommand::ImageInfo1Click()
{
    if (!fForm) {
        fForm = new TImageInfoForm(&fCommands.Window());
        fForm->setAttribute(Qt::WA_ShowWithoutActivating); // the keys go on stepping
        QObject::connect(fForm, &QDialog::finished, &fCommands, &TCommands::UpdateSoon);
    }
    fForm->setVisible(!IsShown());
    LoadandShowImageInfo();
}

void TImageInfoCommand::LoadandShowImageInfo()
{
    if (IsShown() && fFiles.IsImageSelected())
        fForm->LoadandShowImageInfo(fFiles.SelectedPath(), FormatFileSize(sfAuto, 2, fFiles.SelectionSize()));
}
