#include "tests/imaging/processing/engine/EveryOperation.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/processing/geometry/Flip.h"
#include "imaging/view/View.h"
#include "platform/Stopped.h"
#include "tests/imaging/processing/engine/FailingMemory.h"
#include "tests/support/Pictures.h"

#include <QScopedValueRollback>

#include <map>
#include <set>
#include <thread>

namespace {

const TIEBitmap& Picture(QSize size, TIEPixelFormat format, bool withAlpha)
{
    static std::map<std::tuple<int, int, int, bool>, TIEBitmap> made;
    TIEBitmap& picture = made[{ size.width(), size.height(), format, withAlpha }];
    if (picture.IsEmpty())
        picture = NoisyPicture(size.width(), size.height(), format, withAlpha);
    return picture;
}

// Where both can be seen they differ by no more than `tolerance`.
testing::AssertionResult LookAlike(const TIEBitmap& a, const TIEBitmap& b, int tolerance)
{
    if (a.Width() != b.Width() || a.Height() != b.Height())
        return testing::AssertionFailure()
            << a.Width() << " x " << a.Height() << " against " << b.Width() << " x " << b.Height();
    for (int y = 0; y < a.Height(); ++y)
        for (int x = 0; x < a.Width(); ++x) {
            const int alphas[] = { AlphaAt(a, x, y), AlphaAt(b, x, y) };
            const TRGB colors[] = { a.GetPixels(x, y), b.GetPixels(x, y) };
            const int apart = std::max({ std::abs(colors[0].r - colors[1].r), std::abs(colors[0].g - colors[1].g),
                std::abs(colors[0].b - colors[1].b) });
            if (std::abs(alphas[0] - alphas[1]) > tolerance
                || (std::min(alphas[0], alphas[1]) > tolerance && apart > tolerance))
                return testing::AssertionFailure() << "pixel " << x << ", " << y << " by " << apart << " with alpha "
                                                   << alphas[0] << ", " << alphas[1];
        }
    return testing::AssertionSuccess();
}

TIEBitmap WithHiddenColor(TIEBitmap bitmap, TColor color)
{
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x)
            if (AlphaAt(bitmap, x, y) == 0)
                bitmap.FillRect(x, y, x, y, color);
    return bitmap;
}

class TOperationTest : public testing::Test
{
public:
    explicit TOperationTest(TOperationCase operation)
        : fOperation(std::move(operation))
    { }

    void TestBody() override
    {
        for (const QSize size : { QSize(1, 1), QSize(1, 7), QSize(9, 1), QSize(13, 10) })
            for (int format = ie1g; format < IEPixelFormatCount; ++format)
                for (const bool withAlpha : { false, true })
                    for (const bool selected : { false, true }) {
                        SCOPED_TRACE(testing::Message()
                            << size.width() << " x " << size.height() << " "
                            << IEPixelFormatName(TIEPixelFormat(format)) << (withAlpha ? " with alpha" : "")
                            << (selected ? " selected" : ""));
                        Check(Picture(size, TIEPixelFormat(format), withAlpha), selected);
                        if (HasFailure())
                            return;
                    }
        for (const TIEPixelFormat format : { ie24RGB, ie8g, ie8p })
            CheckPlainRectangle(Picture({ 13, 10 }, format, format == ie24RGB));
        CheckThreads();
        CheckStop();
        if (fOperation.Reach != TReach::Nothing && !(fOperation.Traits & ByChance)) {
            CheckHiddenColors();
            CheckSides();
        }
        if (fOperation.Traits & MakesPictures)
            return;
        for (const TIEPixelFormat format : { ie1g, ie8g, ie24RGB, ie32RGB, ieCMYK })
            for (const bool withAlpha : { false, true }) {
                SCOPED_TRACE(testing::Message() << IEPixelFormatName(format) << (withAlpha ? " with alpha" : ""));
                CheckMemory(Picture({ 13, 10 }, format, withAlpha));
            }
    }

private:
    // Wherever memory is missing, the operation works all the same or says why, and has then changed nothing.
    void CheckMemory(const TIEBitmap& original) const
    {
        TIEBitmap expected;
        for (int missing = 0, asked = 1; missing <= asked && !HasFailure(); ++missing) {
            TIEView view;
            view.CurrentBitmap().AssignEx(original);
            view.SelectEllipse(2, 1, 10, 8);
            TZidarUdProc& proc = view.Proc();
            proc.SetUndoLocation(ieMemory);
            std::string reason;
            FailImageMemory(missing);
            try {
                fOperation.Run(proc);
            } catch (const EIEException& error) {
                reason = error.what();
            }
            const int count = FailImageMemory(0);
            if (missing == 0) {
                asked = count;
                expected = view.CurrentBitmap();
            } else if (reason.empty() && !(fOperation.Traits & ByChance)) {
                EXPECT_TRUE(SamePicture(view.CurrentBitmap(), expected)) << missing << " of " << asked;
            } else if (!reason.empty()) {
                EXPECT_TRUE(SamePicture(view.CurrentBitmap(), original))
                    << missing << " of " << asked << ": " << reason;
                EXPECT_EQ(proc.UndoCount(), 0);
            }
            EXPECT_EQ(proc.ProgressTask(), ietUnknown);
        }
    }

    // Selected without a view, a rectangle means what it means on one.
    void CheckPlainRectangle(const TIEBitmap& original) const
    {
        TIEView view;
        view.SetBackground(clBlack);
        view.CurrentBitmap().AssignEx(original);
        view.Select(3, 2, 9, 7);
        const TIEMask mask = view.SelectionMask();
        TIEBitmap bitmap = original;
        TZidarUdProc proc(bitmap);
        proc.SetSelected(true);
        proc.SetSelectedRect(3, 2, 10, 8);
        fOperation.Run(proc);
        if (fOperation.Reach == TReach::Selection || fOperation.Reach == TReach::SelectionBox)
            CheckOutside(original, bitmap, mask);
        fOperation.Run(view.Proc());
        if (!(fOperation.Traits & ByChance)) {
            EXPECT_TRUE(SamePicture(bitmap, view.CurrentBitmap()))
                << "a plain rectangle on " << IEPixelFormatName(original.PixelFormat());
        }
    }

    void Check(const TIEBitmap& original, bool selected) const
    {
        TIEView view;
        view.CurrentBitmap().AssignEx(original);
        const int width = original.Width(), height = original.Height();
        if (selected && width > 1 && height > 1)
            view.SelectEllipse(2, 1, width - 2, height - 3);
        else if (selected)
            view.Select(width / 3, height / 3, width / 2, height / 2);
        const TIEMask mask = view.SelectionMask();
        TZidarUdProc& proc = view.Proc();
        proc.UndoLimit = 5;
        proc.SetUndoLocation(ieMemory);
        fOperation.Run(proc);

        EXPECT_EQ(proc.ProgressTask(), ietUnknown);
        if (fOperation.Reach == TReach::Nothing) {
            EXPECT_EQ(proc.UndoCount(), 0);
            EXPECT_TRUE(SamePicture(view.CurrentBitmap(), original));
            return;
        }
        if (selected && fOperation.Reach != TReach::WholeImage)
            CheckOutside(original, view.CurrentBitmap(), mask);
        if (fOperation.Traits & WithoutUndo)
            return;
        ASSERT_LE(proc.UndoCount(), fOperation.Traits & TwoUndoEntries ? 2 : 1);
        proc.UndoAt(proc.UndoCount() - 1);
        EXPECT_TRUE(SamePicture(view.CurrentBitmap(), original)) << "after undo";
    }

    void CheckOutside(TIEBitmap original, const TIEBitmap& result, const TIEMask& mask) const
    {
        ASSERT_EQ(QSize(result.Width(), result.Height()), QSize(original.Width(), original.Height()));
        original.SetPixelFormat(result.PixelFormat());
        for (int y = 0; y < result.Height(); ++y)
            for (int x = 0; x < result.Width(); ++x) {
                const bool inside =
                    fOperation.Reach == TReach::Selection ? mask.IsPointInside(x, y) : mask.Bounds().contains(x, y);
                ASSERT_TRUE(inside || SamePixel(original, result, x, y)) << "outside the selection: " << x << ", " << y;
            }
    }

    // Whoever wants it to end is heard, and finds the picture as it was. Some only pass once over the pixels, which is
    // over before that.
    void CheckStop() const
    {
        static const std::set<std::string_view> Brief = { "AlphaFill", "AlphaGradient", "AutoCrop", "AutoCrop2",
            "AutoCropInner", "CalcDensityHistogram", "CalcOrientation", "Clear", "ClearHiddenText", "ClearSel",
            "CompareHistogramWith", "ConvertTo24Bit", "ConvertToBW_FloydSteinberg", "Crop", "CropSel", "CropSelToAlpha",
            "CropShape", "CropShapeFilled", "CropTransparentBorder", "Deinterlace", "FillTranslucent", "Flip",
            "GradientFill", "GradientFillFromCorner", "ImageResize", "ImageResizeByMargins", "JoinBitmaps", "MakeTile",
            "Negative", "PaintPenMarker", "RoundImage", "TextOutEx", "WriteHiddenText" };
        if (Brief.contains(fOperation.Name))
            return;
        const TIEBitmap& original = Picture({ 300, 200 }, ie24RGB, true);
        TIEView view;
        view.CurrentBitmap().AssignEx(original);
        const TIEWorkListener stop([](int) { throw TStopped(); });
        EXPECT_THROW(fOperation.Run(view.Proc()), TStopped);
        EXPECT_TRUE(SamePicture(view.CurrentBitmap(), original)) << "after a stop";
        EXPECT_EQ(view.Proc().ProgressTask(), ietUnknown);
    }

    TIEBitmap ResultOn(TIEBitmap bitmap) const
    {
        TZidarUdProc proc(bitmap);
        fOperation.Run(proc);
        return bitmap;
    }

    // A cut-out on transparent black and the same on transparent white stay alike.
    void CheckHiddenColors() const
    {
        if (fOperation.Traits & Uncovers)
            return;
        for (const TIEPixelFormat format : { ie24RGB, ie32RGB, ie8g }) {
            const TIEBitmap& picture = Picture({ 23, 18 }, format, true);
            const auto resultOn = [&](TColor hidden) { return ResultOn(WithHiddenColor(picture, hidden)); };
            EXPECT_TRUE(LookAlike(resultOn(clBlack), resultOn(clWhite), 0))
                << "hidden colours of " << IEPixelFormatName(format);
        }
    }

    // Of a mirrored picture it makes the mirrored result.
    void CheckSides() const
    {
        if (fOperation.Traits & Directed)
            return;
        for (const bool withAlpha : { false, true })
            for (const TFlipDir direction : { fdHorizontal, fdVertical }) {
                const TIEBitmap& picture = Picture({ 23, 18 }, ie24RGB, withAlpha);
                TIEBitmap mirrored = picture, expected = ResultOn(picture);
                IEFlipBitmap(mirrored, direction);
                IEFlipBitmap(expected, direction);
                EXPECT_TRUE(LookAlike(ResultOn(mirrored), expected, 1))
                    << (direction == fdHorizontal ? "left and right" : "top and bottom")
                    << (withAlpha ? " with alpha" : "");
            }
    }

    TIEBitmap RunWithThreads(const TIEBitmap& original, int threads) const
    {
        const QScopedValueRollback most(IEGlobalSettings().ImageProcMaxThreads, threads);
        const QScopedValueRollback least(IEGlobalSettings().ImageProcThreadsMinSize, int64_t(1));
        TIEBitmap bitmap = original;
        TZidarUdProc proc(bitmap);
        proc.OnProgress = [caller = std::this_thread::get_id()](int percent) {
            EXPECT_EQ(std::this_thread::get_id(), caller);
            EXPECT_TRUE(percent >= 0 && percent <= 100) << percent;
        };
        fOperation.Run(proc);
        return bitmap;
    }

    void CheckThreads() const
    {
        bool changed = false;
        for (const QSize size : { QSize(41, 37), QSize(12, 5), QSize(12, 2) }) {
            const TIEBitmap& original = Picture(size, ie24RGB, size.height() == 5);
            const TIEBitmap alone = RunWithThreads(original, 1), shared = RunWithThreads(original, 4);
            changed = changed || !SamePicture(alone, original);
            if (!(fOperation.Traits & ByChance)) {
                EXPECT_TRUE(SamePicture(alone, shared)) << "with threads, " << size.height() << " rows";
            }
        }
        EXPECT_TRUE(changed || fOperation.Reach == TReach::Nothing || fOperation.Traits & MayChangeNothing)
            << "the operation did nothing";
    }

    TOperationCase fOperation;
};

} // namespace

TEveryOperation::TEveryOperation(std::initializer_list<TOperationCase> cases)
{
    for (const TOperationCase& operation : cases)
        testing::RegisterTest("EveryOperation", operation.Name, nullptr, nullptr, __FILE__, __LINE__,
            [operation]() -> testing::Test* { return new TOperationTest(operation); });
}
