// Of the Edit menu: "CutItem", "CopyItem", "PastetoRect1", "PasteasNewImage1" (both in the menu "Paste2"), "Clear1",
// "Crop1" and "CropVisibleArea1"; for the left bar "CropSelectedAreaButton".
#pragma once

#include "editor/document/Frame.h"

class TClipboardCommands : public QObject
{
    Q_OBJECT
public:
    explicit TClipboardCommands(TEditorFrame& frame); // the frame owns it

private:
    void CutItemClick();
    void CopyItemClick();
    void PastetoRect1Click();
    void PasteasNewImage1Click();
    void Clear1Click();
    void Crop1Click();
    void CropVisibleArea1Click();
    void UpdatePasteCommands();
    void TellOfNoImage();
    void Edit(const QString& caption, const std::function<void(TZidarUdView&)>& edit);

    TEditorFrame& fFrame;
    bool fClipboardHasImage = false; // asking takes a round trip to its owner
};

QRect VisibleBitmapRect(const TZidarUdView& view);
