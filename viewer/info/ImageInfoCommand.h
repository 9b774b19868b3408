// "Image Info" of a window: shows or hides the information window, which follows the selected file.
#pragma once

#include "controls/commands/Commands.h"

class TImageInfoForm;
class TSelectedFiles;

class TImageInfoCommand
{
public:
    TImageInfoCommand(TCommands& commands, const TSelectedFiles& files, const TCondition& imageShown);

    bool IsShown() const;
    void Close();
    void LoadandShowImageInfo(); // of another file than an image, the window tells nothing new

private:
    void ImageInfo1Click();

    TCommands& fCommands;
    const TSelectedFiles& fFiles;
    TImageInfoForm* fForm = nullptr;
};
