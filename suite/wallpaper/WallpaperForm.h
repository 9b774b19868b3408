// Shows which picture is to become the wallpaper and how, and does it when the user agrees.
#pragma once

#include "controls/commands/Commands.h"

#include <QDialog>

class TSelectedFiles;
class TStatusPanel;

class TWallpaperForm1 : public QDialog
{
    Q_OBJECT
public:
    explicit TWallpaperForm1(QWidget* parent);

    // "Tiled", "Centered", "Stretched", "Fitted", "Filled"; and without a picture "Smart with Centered", which takes
    // the copy that is there, and "Clear Wallpaper".
    void Prepare(const QString& picture, const QString& mode);
    void SetWallpaperButtonClick(); // also while it isn't shown

private:
    bool CopyPicture();

    QString fPicture, fMode;
    TStatusPanel *fPictureValueLabel, *fInValueLabel, *fModeValueLabel;
};

TWallpaperForm1& GetWallpaperForm(QWidget& window); // made on first use
void ShowWallpaperDialog(QWidget& window, const QString& picture, const QString& mode);

// The menu "SetWallpaper1", with "Tiled1" to "Filled1" for the selected picture.
void AddWallpaperCommands(TCommands& commands, const TSelectedFiles& files, const TCondition& enabled);
