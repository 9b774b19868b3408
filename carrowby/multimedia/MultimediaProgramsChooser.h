// The window in which the user says which program plays the multimedia files of each extension.
#pragma once

#include "suite/launch/ProgramsChooser.h"

// In the order of the grid's rows, which the file relies on; so ".m2v" stays in it twice.
inline const QStringList MultimediaExtensions = { ".mpg", ".mpeg", ".m2v", ".avi", ".flac", ".flv", ".mid", ".midi",
    ".mp1", ".mp2", ".mp3", ".mp4", ".ogg", ".wav", ".wma", ".wmv", ".asf", ".pls", ".aac", ".ape", ".divx", ".m1v",
    ".m2v", ".mov", ".mpc", ".xvid", ".zpl", ".m3u", ".xspf" };

class TMultimediaProgramsChooserForm : public TProgramsChooserForm
{
    Q_OBJECT
public:
    explicit TMultimediaProgramsChooserForm(QWidget* parent);

private:
    void ChangetoAllButtonClick();
};

TMultimediaProgramsChooserForm& GetMultimediaProgramsChooserForm(QWidget& window); // made on first use
