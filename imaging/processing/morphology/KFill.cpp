#include "imaging/processing/morphology/KFill.h"

#include "imaging/processing/pixels/Area.h"
#include "imaging/processing/pixels/BitRows.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <bit>
#include <utility>
#include <vector>

namespace {

constexpr int SmallestWindow = 3, LargestWindow = 6;
constexpr int WidestGapInRun = 4;

enum TFill : uint8_t { BlackFill, WhiteFill };

// Bit i of a pattern is cell i of the ring, clockwise from the top left corner; set is white.
struct TRingShape
{
    int White, Groups = 0, WhiteCorners = 0;

    TRingShape(unsigned pattern, int side)
        : White(std::popcount(pattern))
    {
        const int cells = 4 * (side - 1);
        const auto isSet = [&](int cell) { return (pattern >> (cell + cells) % cells & 1) != 0; };
        for (int cell = 0; cell < cells; ++cell) {
            const int alongSide = cell % (side - 1);
            if (!isSet(cell))
                continue;
            WhiteCorners += alongSide == 0;
            Groups += alongSide == 0 ? !isSet(cell - 1) && !isSet(cell + 1) : !isSet(cell - (alongSide == 1 ? 2 : 1));
        }
    }
};

class TWindow
{
public:
    const TIEArea Core; // around the pixel (0, 0)
    std::vector<ptrdiff_t> Ring; // in bytes from that pixel

    TWindow(int side, ptrdiff_t rowLen, bool checkConnectivity, bool strictBlackFill)
        : Core { -(side - 3) / 2, -(side - 3) / 2, side / 2, side / 2 }
        , fSide(side)
        , fCheckConnectivity(checkConnectivity)
        , fStrictBlackFill(strictBlackFill)
    {
        ptrdiff_t at = (Core.y1 - 1) * rowLen + Core.x1 - 1;
        for (const ptrdiff_t step : { ptrdiff_t(1), rowLen, ptrdiff_t(-1), -rowLen })
            for (int i = 1; i < side; ++i, at += step)
                Ring.push_back(at);
        fDecisions.resize(size_t(2) << Ring.size());
    }

    // The largest ring has a million patterns, of which an image shows few: each is decided when it is first met.
    bool Fills(TFill fill, unsigned pattern)
    {
        TDecision& decision = fDecisions[2 * pattern + fill];
        if (decision == Open)
            decision = Decide(fill, TRingShape(pattern, fSide)) ? Yes : No;
        return decision == Yes;
    }

private:
    enum TDecision : uint8_t { Open, No, Yes };

    bool Decide(TFill fill, const TRingShape& ring) const
    {
        const int cells = int(Ring.size()), limit = 3 * fSide - 4;
        const int alike = fill == WhiteFill ? ring.White : cells - ring.White;
        const bool enough = fill == BlackFill && fStrictBlackFill ? alike == cells : alike > limit;
        return (!fCheckConnectivity || ring.Groups <= 1) && (enough || (alike == limit && ring.WhiteCorners == 2));
    }

    int fSide;
    bool fCheckConnectivity, fStrictBlackFill;
    std::vector<TDecision> fDecisions;
};

// A pass fills with a marker that lies between black and white: for the rest of that pass the pixel is no candidate
// any more, yet counts with its old colour in the rings. The markers move inwards from pass to pass.
class TKFill
{
public:
    TKFill(TIEBitmap& levels, bool checkConnectivity, bool strictBlackFill, int k)
        : fLevels(levels)
        , fRuns(size_t(levels.Height()))
    {
        for (int side = SmallestWindow; side <= std::clamp(k, SmallestWindow, LargestWindow); ++side)
            fWindows.emplace_back(side, ptrdiff_t(levels.RowLen()), checkConnectivity, strictBlackFill);
    }

    void Run(int iterations)
    {
        bool filledLast = FirstPass(), filledBefore = true;
        --fWhite;
        fFill = WhiteFill;
        for (int pass = 1; pass < iterations && (filledLast || filledBefore) && fBlack + 1 < fWhite; ++pass) {
            filledBefore = std::exchange(filledLast, PassAlongRuns());
            fFill == WhiteFill ? ++fBlack : --fWhite;
            if (filledBefore)
                fFill = fFill == WhiteFill ? BlackFill : WhiteFill;
        }
    }

    bool IsWhite(uint8_t level) const { return level >= fWhite; }

private:
    struct TRun
    {
        int First, Last;
    };

    bool IsCandidate(uint8_t level) const { return fFill == BlackFill ? level > fBlack : level < fWhite; }

    bool CoreFits(const TIEArea& core, int x, int y) const
    {
        if (x + core.x1 < 1 || y + core.y1 < 1 || x + core.x2 >= fLevels.Width() || y + core.y2 >= fLevels.Height())
            return false;
        for (int row = y + core.y1; row < y + core.y2; ++row)
            for (int column = x + core.x1; column < x + core.x2; ++column)
                if (!IsCandidate(fLevels.Scanline(row)[column]))
                    return false;
        return true;
    }

    bool FillCore(TWindow& window, int x, int y)
    {
        const uint8_t* centre = fLevels.Scanline(y) + x;
        const int whiteFrom = fFill == BlackFill ? fBlack : fWhite + 1;
        unsigned pattern = 0;
        for (size_t cell = 0; cell < window.Ring.size(); ++cell)
            pattern |= unsigned(centre[window.Ring[cell]] >= whiteFrom) << cell;
        if (!window.Fills(fFill, pattern))
            return false;
        const TIEArea& core = window.Core;
        for (int row = y + core.y1; row < y + core.y2; ++row)
            std::fill_n(fLevels.Scanline(row) + x + core.x1, core.Width(), fFill == BlackFill ? fBlack : fWhite);
        return true;
    }

    bool FillCandidate(int x, int y)
    {
        size_t size = fWindows.size() - 1;
        while (size > 0 && !CoreFits(fWindows[size].Core, x, y))
            --size;
        return FillCore(fWindows[size], x, y) || (size > 0 && FillCore(fWindows[size - 1], x, y));
    }

    // Fills with black, and notes where white is: later passes look only there.
    bool FirstPass()
    {
        bool filled = false;
        const int lastColumn = fLevels.Width() - 2;
        for (int y = 1; y < fLevels.Height() - 1; ++y) {
            TIEWorkListener::Ask();
            std::vector<TRun>& runs = fRuns[size_t(y)];
            for (int x = 1; x <= lastColumn; ++x) {
                if (!IsCandidate(fLevels.Scanline(y)[x]))
                    continue;
                if (runs.empty() || x - runs.back().Last - 1 > WidestGapInRun)
                    runs.push_back({ x, x });
                runs.back().Last = x;
                filled |= FillCandidate(x, y);
            }
            if (!runs.empty())
                runs.back().Last = lastColumn;
        }
        return filled;
    }

    bool PassAlongRuns()
    {
        bool filled = false;
        const int reach = int(fWindows.size());
        for (int y = 1; y < fLevels.Height() - 1; ++y) {
            TIEWorkListener::Ask();
            int x = 1;
            for (const TRun& run : fRuns[size_t(y)])
                for (x = std::max(x, run.First - reach); x <= std::min(run.Last + reach, fLevels.Width() - 2); ++x)
                    filled |= IsCandidate(fLevels.Scanline(y)[x]) && FillCandidate(x, y);
        }
        return filled;
    }

    TIEBitmap& fLevels;
    std::vector<TWindow> fWindows; // the smallest first
    std::vector<std::vector<TRun>> fRuns; // of each row
    TFill fFill = BlackFill;
    uint8_t fBlack = 1, fWhite = 254;
};

} // namespace

void IEKFill(TIEBitmap& bitmap, bool checkConnectivity, bool strictBlackFill, int iterations, int k, bool invertImage)
{
    const TIEArea interior { 1, 1, bitmap.Width() - 1, bitmap.Height() - 1 };
    if (!bitmap.CheckFormat_Exception({ ie1g, ie8g }) || interior.IsEmpty())
        return;
    const bool bits = bitmap.PixelFormat() == ie1g;
    const uint8_t inversion = invertImage ? 255 : 0;
    TIEBitmap levels = IEWorkBitmap(bitmap.Width(), bitmap.Height(), ie8g);
    IEForRows(interior, {}, [&](int y) {
        const uint8_t* row = bitmap.Scanline(y);
        for (int x = interior.x1; x < interior.x2; ++x) {
            const int level = bits ? 255 * IEGetBit(row, size_t(x)) : row[x];
            levels.Scanline(y)[x] = (level ^ inversion) > 128 ? 255 : 0;
        }
    });
    TKFill filter(levels, checkConnectivity, strictBlackFill, k);
    filter.Run(iterations);
    IEForRows(interior, {}, [&](int y) {
        for (int x = interior.x1; x < interior.x2; ++x) {
            const bool white = filter.IsWhite(levels.Scanline(y)[x]) != invertImage;
            if (bits)
                IESetBit(bitmap.Scanline(y), size_t(x), white);
            else
                bitmap.Scanline(y)[x] = white ? 255 : 0;
        }
    });
}
