#include "controls/widgets/EntryList.h"
#include "editor/frames/FrameMask.h"
#include "tests/editor/MainFormFixture.h"

#include <QAbstractButton>
#include <QSpinBox>
#include <QTabWidget>

namespace {

class Dialogs : public TMainFormTest
{
protected:
    void Accept(const char* command, const char* dialogName, const std::function<void(QDialog&)>& fill = {})
    {
        WhenShown(dialogName, [&](QDialog& dialog) {
            if (fill)
                fill(dialog);
            dialog.accept();
        });
        Run(command);
    }
    QSize Size() const { return { Image().Width(), Image().Height() }; }
};

TEST_F(Dialogs, CancelChangesNothingAndOkIsOneStep)
{
    const struct
    {
        const char *Command, *Dialog;
        std::function<void(QDialog&)> Fill = {};
    } cases[] = {
        { "Rotate1", "Rotate", [](QDialog& d) { Control<QDoubleSpinBox>(d, "AngleEdit").setValue(1.5); } },
        { "Resample1", "Resize/resample", [](QDialog& d) { Control<QSpinBox>(d, "WidthEdit").setValue(30); } },
        { "Resize1", "Resize/resample", [](QDialog& d) { Control<QSpinBox>(d, "WidthEdit").setValue(90); } },
        { "Merge1", "Merge...", [](QDialog& d) { Control<TEntryList>(d, "SourceImageListBox").Choose(1); } },
        { "MatchColor1", "Match Color", [](QDialog& d) { Pick(d, "SourceComboBox", "Other"); } },
        { "Curves1", "Curves", [](QDialog& d) { Pick(d, "PresetComboBox", "Darker"); } },
        { "AutoEnhance1", "Auto Image Enhance" },
        { "SoftShadows1", "Soft Shadows" },
        { "ConverttoBW1", "Convert to Black/White" },
    };
    const TIEBitmap picture = NoisyPicture(60, 40);
    TIEBitmap other = NoisyPicture(60, 40, ie8g);
    const TMDIChild& source = Frame.NewDocument(other, "Other");
    Frame.NewDocument(picture);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Command);
        WhenShown(
            c.Dialog, c.Fill ? c.Fill : [](QDialog&) {});
        Run(c.Command);
        EXPECT_TRUE(SamePicture(Image(), picture));
        Accept(c.Command, c.Dialog, c.Fill);
        EXPECT_FALSE(SamePicture(Image(), picture));
        EXPECT_EQ(Document().Proc().UndoCount(), 1);
        Run("Undo1");
        EXPECT_EQ(LargestDifference(Image(), picture), 0);
        EXPECT_TRUE(SamePicture(source.View().CurrentBitmap(), other));
    }
    EXPECT_EQ(Messages.Texts, QStringList());
}

TEST_F(Dialogs, APreviewThatTakesMinutesHoldsNothing)
{
    Frame.NewDocument(NoisyPicture(1200, 900));
    QElapsedTimer clock;
    clock.start();
    WhenShown("Auto Image Enhance", [](QDialog& dialog) {
        Control<QTabWidget>(dialog, "PageControl1").setCurrentIndex(0);
        Control<QSpinBox>(dialog, "SubsampledSizeEdit").setValue(999);
        for (int i = 0; i < 3; ++i) {
            Control<QAbstractButton>(dialog, "Preview1Button").click();
            WaitFor([] { return false; }, 50);
        }
    });
    Run("AutoEnhance1");
    EXPECT_LT(clock.elapsed(), 60'000);
}

TEST_F(Dialogs, ANewResolutionIsOneStepAndResamplesOnce)
{
    Frame.NewDocument(NoisyPicture(60, 40)).IO().Params().UpdateDpi(100, 100);
    Accept("Resample1", "Resize/resample", [](QDialog& dialog) {
        Control<QSpinBox>(dialog, "WidthEdit").setValue(30);
        Control<QSpinBox>(dialog, "DPIEdit").setValue(300);
    });
    EXPECT_EQ(Size(), QSize(30, 20));
    EXPECT_EQ(Document().IO().Params().DpiY, 300);
    Run("Undo1");
    EXPECT_TRUE(SamePicture(Image(), NoisyPicture(60, 40)));
    EXPECT_FALSE(Document().Proc().CanUndo());
    EXPECT_EQ(Document().IO().Params().DpiY, 100);
    Run("Redo1");
    EXPECT_EQ(Document().IO().Params().DpiY, 300);
    Document().CountAsSaved();
    Accept("Resample1", "Resize/resample", [](QDialog& dialog) { Control<QSpinBox>(dialog, "DPIEdit").setValue(150); });
    EXPECT_EQ(Size(), QSize(30, 20));
    EXPECT_TRUE(Document().HasUnsavedWork());
    Run("Undo1");
    EXPECT_EQ(Document().IO().Params().DpiY, 300);
    EXPECT_FALSE(Document().HasUnsavedWork());
}

TEST_F(Dialogs, AComparisonIsNoLongerItsFile)
{
    Frame.OpenImageFile(Write("a.jpg", NoisyPicture(60, 40)));
    Frame.OpenImageFile(Write("b.jpg", NoisyPicture(60, 40)));
    QTimer::singleShot(0, [] { qobject_cast<QDialog*>(QApplication::activeModalWidget())->accept(); });
    Run("VisualCompare1");
    EXPECT_EQ(Frame.MDIChildren().size(), 1);
    EXPECT_EQ(Document().ShortName(), "New");
    EXPECT_FALSE(Document().IsJpegFile());
}

TEST_F(Dialogs, WhatIsStoppedLeavesNoFirstHalf)
{
    TMDIChild& other = Frame.OpenImageFile(Write("b.png", NoisyPicture(60, 40)));
    TMDIChild& document = Frame.OpenImageFile(Write("a.png", NoisyPicture(60, 40)));
    const auto stopAtEnd = [&](int percent) { return percent < 90; };
    const auto isAsBefore = [&] { return SamePicture(Image(), NoisyPicture(60, 40)) && !document.HasUnsavedWork(); };
    document.OnProgress = stopAtEnd;
    QTimer::singleShot(0, [] { qobject_cast<QDialog*>(QApplication::activeModalWidget())->accept(); });
    Run("VisualCompare1");
    EXPECT_TRUE(isAsBefore());
    EXPECT_EQ(Frame.MDIChildren(), QList({ &other, &document }));

    document.View().LayersAdd();
    document.CountAsSaved();
    const int layers = document.View().LayersCount(), entries = document.Proc().UndoCount();
    Accept("AutoEnhance1", "Auto Image Enhance");
    EXPECT_TRUE(isAsBefore());
    EXPECT_EQ(document.View().LayersCount(), layers);
    EXPECT_EQ(document.Proc().UndoCount(), entries);
    document.OnProgress = {};
    Accept("AutoEnhance1", "Auto Image Enhance");
    EXPECT_EQ(document.View().LayersCount(), 1);
    EXPECT_EQ(document.Proc().UndoCount(), entries + 1);
    Run("Undo1");
    EXPECT_TRUE(isAsBefore());
    EXPECT_EQ(document.View().LayersCount(), layers);
}

TEST_F(Dialogs, PreviewsDoNotStack)
{
    Frame.NewDocument(NoisyPicture(60, 40));
    WhenShown("Auto Image Enhance", [](QDialog& dialog) {
        const TIEBitmap& shown = dialog.findChild<TZidarUdView*>()->CurrentBitmap();
        const auto preview = [&](int page) {
            const TIEBitmap before = shown;
            Control<QTabWidget>(dialog, "PageControl1").setCurrentIndex(page - 1);
            Control<QAbstractButton>(dialog, qPrintable(QStringLiteral("Preview%1Button").arg(page))).click();
            EXPECT_TRUE(WaitFor([&] { return !SamePicture(shown, before); }));
            return shown;
        };
        const TIEBitmap first = preview(2);
        preview(3);
        EXPECT_TRUE(SamePicture(preview(2), first));
    });
    Run("AutoEnhance1");
}

TEST(FrameMask, WhatIsTransparentInItIsWhite)
{
    constexpr TRGB Photo { 10, 20, 30 }, White { 255, 255, 255 };
    TIEBitmap mask = PictureOf(8, 8, [](int, int) { return TRGB(); });
    mask.AlphaFillRect(0, 0, 3, 7, 0);
    TIEBitmap picture = PictureOf(8, 8, [&](int, int) { return Photo; });
    ApplyFrameMask(picture, mask, rfNone, false, clWhite);
    EXPECT_EQ(picture.GetPixels(1, 4), White);
    EXPECT_EQ(picture.GetPixels(6, 4), Photo);
}

TEST_F(Dialogs, ChannelsAreSwappedAndSplit)
{
    TIEBitmap picture = PictureOf(4, 4, [](int, int) { return TRGB { 10, 20, 30 }; });
    picture.AlphaFillRect(2, 2, 3, 3, 0);
    Frame.NewDocument(std::move(picture));
    Run("SwapChannelBtoR");
    EXPECT_EQ(Image().GetPixels(1, 1), (TRGB { 30, 20, 10 }));
    Run("GetRGBchannels1");
    EXPECT_EQ(Frame.MDIChildren().size(), 4);
    EXPECT_EQ(Document().Name(), "Blue");
    EXPECT_EQ(Image().GetPixels(1, 1).b, 30);
    EXPECT_EQ(AlphaAt(Image(), 2, 2), 0); // or the colour that is hidden there would show
}

} // namespace
