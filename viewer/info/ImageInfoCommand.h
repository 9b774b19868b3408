// "Image Info" of a main window: shows or hides the information window, which follows the selected file.
#pragma once

#include "controls/commands/Commands.h"

class TImageInfoForm;
class TSelectedFiles;

class TImageInfoCommand
{
public:
    TImageInfoCommand(
        TCommands& commands, TSelectedFiles& files, const TCondition& imageShown, TCondition visible = Always);

    bool IsShown() const;
    bool IsEdited() const;
    [[nodiscard]] bool Close(); // false: the user goes on with unsaved edits
    void LoadandShowImageInfo(); // of another file than an image, the window tells nothing new

    std::function<void()> OnOpening = [] {};
    std::function<void(const QString& path)> Select = [](const QString&) {}; // a picture that the person goes back to
    std::function<Qt::DockWidgetArea()> FloatingSide = [] { return Qt::LeftDockWidgetArea; };

private:
    void ImageInfo1Click();

    TCommands& fCommands;
    TSelectedFiles& fFiles;
    TImageInfoForm* fForm = nullptr;
};
