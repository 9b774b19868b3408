// "Image Info" of a main window: shows or hides the information window, which follows the selected file.
#pragma once

#include "controls/commands/Commands.h"

class TImageInfoForm;
class TSelectedFiles;

class TImageInfoCommand
{
public:
    TImageInfoCommand(TCommands& commands, TSelectedFiles& files, const TCondition& imageShown);

    bool IsShown() const;
    bool IsDocked() const;
    void Close();
    void LoadandShowImageInfo(); // of another file than an image, the window tells nothing new

private:
    bool IsDockable() const;
    bool IsExpanded() const; // the window then has no room at its side
    void ImageInfo1Click();

    TCommands& fCommands;
    TSelectedFiles& fFiles;
    TImageInfoForm* fForm = nullptr;
};
