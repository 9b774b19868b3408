// The main window with one gray document, and a user's hands.
#pragma once

#include "editor/main/MainForm.h"
#include "tests/support/Dialogs.h"
#include "tests/support/Messages.h"

#include <QClipboard>
#include <QInputDialog>
#include <QtTest>

constexpr TColor Gray = 0x646464, Red = 0x0000FF;

struct EditorTools : testing::Test
{
    EditorTools()
    {
        form.show();
        Open(1200, 1000);
    }
    ~EditorTools() override
    {
        EXPECT_EQ(messages.Texts.join('\n').toStdString(), "");
        QGuiApplication::clipboard()->clear();
    }

    void Open(int width, int height)
    {
        TIEBitmap image(width, height);
        image.FillRect(0, 0, width - 1, height - 1, Gray);
        frame.NewDocument(std::move(image), "Photo");
    }
    TZidarUdView& View() { return frame.View(); }
    QWidget& Panel() { return Control<QWidget>(form, "RightScrollBox"); }
    void Run(const char* name) { frame.Commands().Run(name); }
    // Without an answer the box is cancelled.
    void Run(const char* name, const std::optional<QString>& answer)
    {
        WhenShown("InputBox", [answer](QDialog& box) {
            static_cast<QInputDialog&>(box).setTextValue(answer.value_or("7"));
            box.done(answer.has_value());
        });
        Run(name);
    }
    QAction& Action(const char* name)
    {
        frame.Commands().Update();
        return frame.Commands()[name];
    }
    void Drag(const QList<QPointF>& onImage)
    {
        const auto at = [this](QPointF point) { return View().FromImage(point).toPoint(); };
        QTest::mousePress(View().viewport(), Qt::LeftButton, {}, at(onImage.first()));
        for (const QPointF point : onImage)
            QTest::mouseMove(View().viewport(), at(point));
        QTest::mouseRelease(View().viewport(), Qt::LeftButton, {}, at(onImage.last()));
    }
    QRect Box() { return View().Selected() ? View().SelectionMask().Bounds() : QRect(); }
    int GreenAt(int x, int y) { return View().CurrentBitmap().GetPixels(x, y).g; }

    TMessageCatcher messages;
    TMainForm form;
    TEditorFrame& frame = form.Frame();
};
