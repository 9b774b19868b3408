#include "viewer/info/ImageInfoCommand.h"

#include "controls/commands/SelectedFiles.h"
#include "suite/settings/SizeTexts.h"
#include "viewer/info/ImageInfoForm.h"
#include "viewer/options/Options.h"

#include <QAction>
#include <QMainWindow>

TImageInfoCommand::TImageInfoCommand(TCommands& commands, TSelectedFiles& files, const TCondition& imageShown)
    : fCommands(commands)
    , fFiles(files)
{
    commands.Add({ "ImageInfo1", QObject::tr("Image Info"), "documentinfo", { Qt::CTRL | Qt::SHIFT | Qt::Key_I },
        [this] { ImageInfo1Click(); }, [this, imageShown] { return imageShown() || IsShown(); },
        [this] { return IsShown(); }, [this] { return IsShown() || !IsDockable() || !IsExpanded(); },
        QObject::tr("Show Image Info") });
}

bool TImageInfoCommand::IsShown() const
{
    return fForm && fForm->IsShown();
}

bool TImageInfoCommand::IsDocked() const
{
    return IsShown() && !fForm->isFloating();
}

bool TImageInfoCommand::IsDockable() const
{
    return Options().General.ImageInfoandMultipageViewDockable;
}

bool TImageInfoCommand::IsExpanded() const
{
    return fCommands.Has("ExpandedView1") && fCommands["ExpandedView1"].isChecked();
}

void TImageInfoCommand::Close()
{
    if (IsShown())
        fForm->close();
}

void TImageInfoCommand::ImageInfo1Click()
{
    if (IsShown())
        return Close();
    if (!fForm) {
        fForm = new TImageInfoForm(dynamic_cast<QMainWindow&>(fCommands.Window()));
        QObject::connect(fForm, &TToolWindow::Closed, &fCommands, &TCommands::UpdateSoon);
        QObject::connect(fForm, &TToolWindow::topLevelChanged, &fCommands, &TCommands::UpdateSoon);
        QObject::connect(fForm, &TImageInfoForm::FileWritten, &fCommands,
            [this](const QString& path) { fFiles.FilesChanged({ path }); });
    }
    fForm->Show(IsDockable(), Qt::RightDockWidgetArea);
    LoadandShowImageInfo();
}

void TImageInfoCommand::LoadandShowImageInfo()
{
    if (IsShown() && fFiles.IsImageSelected())
        fForm->LoadandShowImageInfo(fFiles.SelectedPath(), FormatFileSize(sfAuto, 2, fFiles.SelectionSize()));
}
