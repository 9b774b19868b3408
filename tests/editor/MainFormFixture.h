// The whole main window, a folder for its files, and a user who answers its questions.
#pragma once

#include "editor/files/Saving.h"
#include "editor/main/MainForm.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Dialogs.h"
#include "tests/support/Messages.h"
#include "tests/support/Pictures.h"

#include <QFileDialog>
#include <QLineEdit>

class TMainFormTest : public testing::Test
{
protected:
    TMainFormTest()
    {
        SetPictureDefaults();
        Form.show();
    }

    void Run(const char* command) { Frame.Commands().Run(command); }
    TMDIChild& Document() const { return Frame.Document(); }
    const TIEBitmap& Image() const { return Frame.View().CurrentBitmap(); }

    QString Write(const QString& name, TIEBitmap picture, const std::function<void(TIOParams&)>& describe = {}) const
    {
        TZidarUdIO io(picture);
        if (describe)
            describe(io.Params());
        EXPECT_TRUE(io.SaveToFile(Folder.Path(name)));
        return Folder.Path(name);
    }

    // In the next file dialog, which doesn't ask before it overwrites. An empty name cancels it.
    void WillChoose(const QString& name, const char* dialogName = "SaveZidarUdDialog") const
    {
        WhenShown(dialogName, [name, path = Folder.Path(name)](QDialog& dialog) {
            static_cast<QFileDialog&>(dialog).setOption(QFileDialog::DontConfirmOverwrite);
            Control<QLineEdit>(dialog, "fileNameEdit").setText(path);
            if (!name.isEmpty())
                dialog.accept();
        });
    }

    void SaveAs(const QString& name)
    {
        WillChoose(name);
        Run("FileSaveAsItem");
    }

    TTestFolder Folder;
    TMessageCatcher Messages;
    TMainForm Form;
    TEditorFrame& Frame = Form.Frame();
};
