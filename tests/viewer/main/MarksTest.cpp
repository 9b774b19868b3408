#include "controls/widgets/ProgressWindow.h"
#include "tests/viewer/Fixture.h"
#include "viewer/fullview/BigPicture.h"

namespace {

using Marks = TViewerTest;

bool HasColor(QWidget& widget, QRgb color)
{
    const QImage image = widget.grab().toImage().convertToFormat(QImage::Format_RGB32);
    const std::span pixels(reinterpret_cast<const QRgb*>(image.constBits()), size_t(image.width() * image.height()));
    return std::ranges::count(pixels, color) > 0;
}

TEST_F(Marks, WhatIsWrittenShowsInPreviewFullViewAndThumbnails)
{
    constexpr QRgb Work = 0xFFFF9420, ToDo = 0xFF3D8EF0;
    const QString path = Pictures.WritePicture("a.jpg", { 400, 300 }, Qt::darkGreen);
    Start();
    List().SelectPath(path);
    ASSERT_TRUE(Shows(path));
    Press(Qt::Key_4, Qt::ControlModifier | Qt::AltModifier);
    EXPECT_EQ(Form->statusBar()->currentMessage(), "Label \"Work\": a.jpg");
    ASSERT_TRUE(WaitFor([] { return !QuietWorkRunning(); }));
    EXPECT_FALSE(HasColor(PreviewPicture(), Work));
    Trigger("ShowRatingColorLabels1");
    EXPECT_TRUE(WaitFor([&] { return HasColor(PreviewPicture(), Work); }));

    Panes().SetThumbview(true);
    EXPECT_TRUE(WaitFor([&] { return HasColor(List(), Work); }));
    Form->OpenInFullView();
    GetBigPicture().Commands().Run("ToDo1");
    EXPECT_TRUE(WaitFor([&] { return HasColor(GetBigPicture().Picture(), ToDo); }));
    GetBigPicture().close();
    EXPECT_TRUE(WaitFor([&] { return HasColor(List(), ToDo) && !HasColor(List(), Work); }));
}

} // namespace
