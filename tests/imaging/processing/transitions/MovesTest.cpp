// Every moving style against its rectangles, written out one by one.
#include "Frames.h"

namespace {

struct TCopy
{
    QRect From, To;
    bool OfStart = false;
};
using TCopies = std::vector<TCopy>;

TCopy Kept(int x, int y, int width, int height)
{
    return { { x, y, width, height }, { x, y, width, height } };
}

std::map<int, TCopies> Sideways(int W, int H, int X)
{
    const QRect all(0, 0, W, H);
    const int h = X / 2, m = W / 2, d = W - X, s = std::max(0, d - W / 10);
    const auto band = [H](int x, int width) { return QRect(x, 0, width, H); };
    const TCopy left = Kept(0, 0, X, H), right = Kept(d, 0, X, H);
    const TCopy toRight = { band(0, d), band(X, d), true }, toLeft = { band(X, d), band(0, d), true };
    return {
        { 1, { { all, band(d, X) } } },
        { 2, { { all, band(0, X) } } },
        { 3, { { all, band(d, W) } } },
        { 4, { { all, band(X - W, W) } } },
        { 5, { left } },
        { 6, { right } },
        { 7, { { band(0, X), band(0, 2 * W - X) } } },
        { 8, { { band(d, X), band(X - W, 2 * W - X) } } },
        { 9, { { band(d / 2, X), band(X - W, 3 * W - 2 * X) } } },
        { 10, { { all, band(d / 2, X) } } },
        { 11, { Kept(d / 2, 0, X, H) } },
        { 12, { Kept(0, 0, h, H), Kept(W - h, 0, h, H) } },
        { 13, { { band(0, m), band(0, h) }, { band(m, m), band(W - h, h) } } },
        { 16, { left, { band(X, std::min(d, W / 10)), band(X, d) } } },
        { 17, { right, { band(s, d - s), band(0, d) } } },
        { 129, { toRight, { band(d, X), band(0, X) } } },
        { 130, { toLeft, { band(0, X), band(d, X) } } },
        { 131, { { all, band(X, d), true }, { band(d, X), band(0, X) } } },
        { 132, { { all, band(0, d), true }, { band(0, X), band(d, X) } } },
        { 173, { toRight, left } },
        { 174, { toLeft, right } },
    };
}

std::map<int, TCopies> AllMoves(int W, int H, int X, int Y)
{
    const QRect all(0, 0, W, H);
    const int a = X / 2, b = Y / 2, m = W / 2, n = H / 2, d = W - X, e = H - Y;
    std::map<int, TCopies> moves = {
        { 35, { { all, { d, e, X, Y } } } },
        { 36, { { all, { d, 0, X, Y } } } },
        { 37, { { all, { 0, 0, X, Y } } } },
        { 38, { { all, { 0, e, X, Y } } } },
        { 39, { { all, { d, e, W, H } } } },
        { 40, { { all, { d, -e, W, H } } } },
        { 41, { { all, { -d, -e, W, H } } } },
        { 42, { { all, { -d, e, W, H } } } },
        { 43, { Kept(0, 0, X, Y) } },
        { 44, { Kept(0, e, X, Y) } },
        { 45, { Kept(d, e, X, Y) } },
        { 46, { Kept(d, 0, X, Y) } },
        { 47, { { { 0, 0, X, Y }, { 0, 0, W + d, H + e } } } },
        { 48, { { { 0, e, X, Y }, { 0, -e, W + d, H + e } } } },
        { 49, { { { d, e, X, Y }, { -d, -e, W + d, H + e } } } },
        { 50, { { { d, 0, X, Y }, { -d, 0, W + d, H + e } } } },
        { 51, { { { d / 2, e / 2, X, Y }, { -d, -e, 3 * W - 2 * X, 3 * H - 2 * Y } } } },
        { 52, { { all, { d / 2, e / 2, X, Y } } } },
        { 53, { Kept(d / 2, e / 2, X, Y) } },
        { 54, { Kept(0, 0, a, H), Kept(W - a, 0, a, H), Kept(0, 0, W, b), Kept(0, H - b, W, b) } },
        { 55, { Kept(0, 0, a, b), Kept(0, H - b, a, b), Kept(W - a, H - b, a, b), Kept(W - a, 0, a, b) } },
        { 56,
            { { { 0, 0, m, n }, { 0, 0, a, b } }, { { 0, n, m, n }, { 0, H - b, a, b } },
                { { m, n, m, n }, { W - a, H - b, a, b } }, { { m, 0, m, n }, { W - a, 0, a, b } } } },
        { 57,
            { { { 0, 0, m, n }, { a - m, 0, m, n } }, { { m, 0, m, n }, { m, b - n, m, n } },
                { { m, n, m, n }, { W - a, n, m, n } }, { { 0, n, m, n }, { 0, H - b, m, n } } } },
    };
    moves.merge(Sideways(W, H, X));
    const auto turned = [](const QRect& r) { return QRect(r.y(), r.x(), r.height(), r.width()); };
    for (const auto& [style, copies] : Sideways(H, W, Y)) {
        for (const TCopy& copy : copies)
            moves[style
                + (style < 18         ? 17
                        : style < 173 ? 4
                                      : 2)]
                .push_back({ turned(copy.From), turned(copy.To), copy.OfStart });
    }
    return moves;
}

QRgb PixelAfter(const TCopies& copies, int x, int y)
{
    QRgb pixel = Marked(false, x, y);
    for (const auto& [from, to, ofStart] : copies) {
        if (!from.isEmpty() && !to.isEmpty() && to.contains(x, y))
            pixel = Marked(!ofStart, from.x() + int((x - to.x() + 0.5) * from.width() / to.width()),
                from.y() + int((y - to.y() + 0.5) * from.height() / to.height()));
    }
    return pixel;
}

} // namespace

TEST(Moves, CopyTheirRectangles)
{
    ForSomeFrames([](const TPicturePair& pair, int progress, int W, int H, int X, int Y) {
        const std::map<int, TCopies> moves = AllMoves(W, H, X, Y);
        ASSERT_EQ(moves.size(), 65u);
        for (const auto& move : moves) {
            const QImage expected = PictureFrom({ W, H }, [&](int x, int y) { return PixelAfter(move.second, x, y); });
            EXPECT_TRUE(pair.Frame(move.first, progress) == expected) << "style " << move.first;
        }
    });
}

TEST(Moves, TheFirstColumnFillsEverythingAtTheBeginning)
{
    EXPECT_TRUE(TPicturePair({ 100, 100 }).Frame(7, 1)
        == PictureFrom({ 100, 100 }, [](int, int y) { return Marked(true, 0, y); }));
}

TEST(Moves, ARollShowsTheNextStripMirroredAndShaded)
{
    const TPicturePair pair({ 200, 200 });
    const auto shaded = [](int x, int y, int shade) { return qRgb(255 + shade, x + shade, y + shade); };
    // The roll is 20 wide, and brightens by 64 / 10 a line.
    EXPECT_EQ(pair.Frame(14, 50).pixel(99, 100), Marked(true, 99, 100));
    EXPECT_EQ(pair.Frame(14, 50).pixel(100, 100), shaded(139, 100, -64));
    EXPECT_EQ(pair.Frame(14, 50).pixel(110, 100), shaded(129, 100, -4));
    EXPECT_EQ(pair.Frame(14, 50).pixel(120, 100), Marked(false, 120, 100));
    EXPECT_EQ(pair.Frame(15, 50).pixel(80, 100), shaded(78, 100, -64));
    EXPECT_EQ(pair.Frame(15, 50).pixel(99, 100), shaded(59, 100, -58));
    EXPECT_EQ(pair.Frame(31, 50).pixel(100, 119), shaded(100, 120, -64));
    EXPECT_EQ(pair.Frame(31, 50).pixel(100, 110), shaded(100, 129, -10));
    EXPECT_EQ(pair.Frame(32, 50).pixel(100, 98), shaded(100, 60, -58));
}
