// What an operation that fails leaves behind.
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/view/View.h"
#include "tests/support/MemoryLimit.h"
#include "tests/support/Pictures.h"

#include <QScopeGuard>
#include <QScopedValueRollback>

namespace {

void FailHalfWay(TZidarUdProc& proc)
{
    const auto work = [](TIEBitmap& bitmap, const TIEArea&) {
        bitmap.Fill(clWhite);
        throw EIEException("failed");
    };
    EXPECT_THROW(proc.ProcessSelection("Fail", { ieopUnknown, iehpInStep }, { ie24RGB }, work), EIEException);
}

} // namespace

TEST(Frame, AFailureLeavesImageListsAndTask)
{
    for (const bool autoUndo : { true, false }) {
        TIEView view;
        view.CurrentBitmap().AssignEx(NoisyPicture(9, 7, ie48RGB, true));
        TZidarUdProc& proc = view.Proc();
        proc.UndoLimit = 2;
        proc.Negative();
        proc.GammaCorrect(2);
        proc.Undo();
        const TIEBitmap before = view.CurrentBitmap();
        proc.AutoUndo = autoUndo;
        FailHalfWay(proc);
        EXPECT_TRUE(SamePicture(view.CurrentBitmap(), before));
        EXPECT_EQ(std::tuple(proc.UndoCount(), proc.RedoCount(), proc.UndoCaption(0)), std::tuple(1, 1, "Negative"));
        EXPECT_EQ(view.ProgressTask, ietUnknown);
    }
    QImage image(4, 4, QImage::Format_BGR888);
    image.fill(Qt::red);
    TZidarUdProc proc(image);
    proc.AutoUndo = true;
    FailHalfWay(proc);
    EXPECT_EQ(image.pixelColor(1, 1), Qt::red);
}

TEST(Frame, WithoutMemoryForTheUndoCopyNothingHappens)
{
    const QScopedValueRollback threads(IEGlobalSettings().ImageProcMaxThreads, 1);
    TIEView view;
    EXPECT_TRUE(view.CurrentBitmap().Allocate(4000, 3000, ie8g));
    TZidarUdProc& proc = view.Proc();
    proc.SetUndoLocation(ieMemory);
    proc.Negative();
    {
        const auto limit = LimitMemory(size_t(8) << 20);
        EXPECT_THROW(proc.Clear(), EIEException);
        proc.AutoUndo = false;
        EXPECT_THROW(proc.ConvertToSepia(), EIEException); // nor for the conversion
    }
    EXPECT_EQ(view.CurrentBitmap().Scanline(2999)[3999], 255);
    EXPECT_EQ(proc.UndoCaption(0), "Negative");
    EXPECT_EQ(view.ProgressTask, ietUnknown);
}

TEST(Frame, UndoCopiesMoveToFilesWhereThereIsRoom)
{
    const QString usual = IEGlobalSettings().TemporaryFolder;
    for (const auto& [folder, location] : { std::pair(usual, ieFile), { "/dev/null/none", ieMemory } }) {
        const QScopedValueRollback temporary(IEGlobalSettings().TemporaryFolder, folder);
        TIEView view;
        EXPECT_TRUE(view.CurrentBitmap().Allocate(2500, 2000, ie8g));
        view.Proc().OnUndoRedo = [expected = location](bool, TIEUndoSource, const TIEUndoObject& object, int) {
            EXPECT_EQ(object.Bitmap->Location(), expected);
            return false;
        };
        view.Proc().Negative();
        view.Proc().Undo();
        EXPECT_EQ(view.CurrentBitmap().Scanline(1999)[2499], 0);
    }
}

TEST(Frame, UndoAndRedoCopyNoPixels)
{
    TIEView view;
    view.Proc().SetUndoLocation(ieMemory);
    ASSERT_TRUE(view.CurrentBitmap().Allocate(300, 200, ie8g));
    view.Proc().Negative();
    const uint8_t* const edited = view.CurrentBitmap().Scanline(0);
    view.Proc().Undo();
    EXPECT_EQ(view.CurrentBitmap().Scanline(199)[299], 0);
    view.Proc().Redo();
    EXPECT_EQ(view.CurrentBitmap().Scanline(0), edited);
    EXPECT_EQ(edited[0], 255);
}

TEST(Frame, AViewOfOneChannelKeepsItsSize)
{
    TIEView view;
    view.SetVisibleChannel(ievcRed);
    EXPECT_TRUE(view.CurrentBitmap().Allocate(8, 6));
    view.SelectPolygon({ { 0, 0 }, { 5, 0 }, { 0, 5 } });
    EXPECT_THROW(view.Proc().CropSel(), EIEException);
    int x1, y1, x2, y2;
    std::span<const QPoint> polygon;
    const TIEMask* mask = nullptr;
    EXPECT_TRUE(view.Proc().GetReSel(x1, y1, x2, y2, polygon, mask));
    EXPECT_EQ(polygon.size(), 3);
}

TEST(Frame, AFillFindsRoomInAFullPaletteWhereColorsVanish)
{
    std::vector<TRGB> browns;
    for (int i = 0; i < 256; ++i)
        browns.push_back({ 0, uint8_t(i / 2), uint8_t(i) });
    using TFill = void (*)(TZidarUdProc&);
    for (const TFill fill :
        { TFill([](TZidarUdProc& proc) { proc.Fill(clWhite); }), TFill([](TZidarUdProc& proc) { proc.ClearSel(); }) })
        for (const int edge : { 3, 15 }) {
            TIEView view;
            TIEBitmap& bitmap = view.CurrentBitmap();
            ASSERT_TRUE(bitmap.Allocate(16, 16, ie8p));
            bitmap.SetPalette(browns);
            for (int i = 0; i < 256; ++i)
                bitmap.Scanline(i / 16)[i % 16] = uint8_t(i);
            view.SetBackground(clWhite);
            view.SelectEllipse(0, 0, edge, edge);
            fill(view.Proc());
            for (int i = 0; i < 256; ++i) {
                const TRGB expected =
                    view.SelectionMask().GetPixel(i % 16, i / 16) ? TRGB { 255, 255, 255 } : browns[size_t(i)];
                EXPECT_EQ(bitmap.GetPixels(i % 16, i / 16), expected) << i;
            }
        }
}
