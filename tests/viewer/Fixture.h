// The main window with an empty home folder, on a folder of its own.
#pragma once

#include "controls/files/tree/FolderTree.h"
#include "platform/SettingsFolders.h"
#include "suite/picture/PictureView.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Messages.h"
#include "viewer/browsing/BrowsingPanes.h"
#include "viewer/browsing/Preview.h"
#include "viewer/main/MainForm.h"
#include "viewer/options/Options.h"

#include <QLabel>
#include <QStandardPaths>
#include <QStatusBar>
#include <QtTest>

class TViewerTest : public testing::Test
{
protected:
    TViewerTest()
    {
        TPictureView::Moment = 60000; // also on a busy machine, a small picture stands at once
        QStandardPaths::setTestModeEnabled(false);
        qputenv("XDG_CONFIG_HOME", Home.Path("config").toUtf8());
        qputenv("XDG_DATA_HOME", Home.MakeFolder("data").toUtf8());
        CreateSettingsFolders();
        Options().ReadFromAppStorage();
        Options().General.LaunchAsMaximized = false;
    }

    void Start() { Start({ Pictures.Path() }); }
    void Start(const QStringList& arguments)
    {
        Form = std::make_unique<TMainForm1>();
        Form->Start(arguments);
        Panes().Browser().Files().FinishReading();
        ASSERT_TRUE(QTest::qWaitForWindowActive(Form.get()));
    }
    TBrowsingPanes& Panes() { return Form->Panes(); }
    TFileList& List() { return Panes().ActiveList(); }
    TPictureView& PreviewPicture() { return Form->Preview().Picture(); }
    bool Shows(const QString& path)
    {
        return WaitFor([&] { return PreviewPicture().Path() == path && !PreviewPicture().IsEmpty(); });
    }
    QString Status(int panel)
    {
        return Form->statusBar()->findChildren<QLabel*>(Qt::FindDirectChildrenOnly)[panel]->text();
    }
    void Trigger(const char* command) { Form->Commands().Run(command); }
    void Press(Qt::Key key, Qt::KeyboardModifiers modifiers = {})
    {
        QCoreApplication::processEvents();
        QTest::keyClick(Form->windowHandle(), key, modifiers);
    }

    TTestFolder Home, Pictures;
    std::unique_ptr<TMainForm1> Form;
};
