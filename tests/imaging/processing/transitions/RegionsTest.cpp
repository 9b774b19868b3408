// The styles that reveal a region, against shapes written out one by one and tested by Qt's geometry.
#include "Frames.h"

#include <QPolygonF>

#include <numbers>

namespace {

using TShape = std::function<bool(QPointF)>;

TShape Polygons(const std::vector<QPolygon>& polygons)
{
    return [shapes = std::vector<QPolygonF>(polygons.begin(), polygons.end())](QPointF point) {
        return std::any_of(shapes.begin(), shapes.end(),
            [&](const QPolygonF& shape) { return shape.containsPoint(point, Qt::WindingFill); });
    };
}

TShape Triangle(QPoint a, QPoint b, QPoint c)
{
    return Polygons({ QPolygon({ a, b, c }) });
}

TShape Diamond(int left, int top, int right, int bottom, int x, int y)
{
    return Polygons({ QPolygon({ QPoint(left, y), QPoint(x, top), QPoint(right, y), QPoint(x, bottom) }) });
}

TShape Rounded(int left, int top, int right, int bottom, int width, int height)
{
    const double rx = std::min(width, right - left) / 2.0, ry = std::min(height, bottom - top) / 2.0;
    return [=](QPointF p) {
        if (p.x() < left || p.x() > right || p.y() < top || p.y() > bottom)
            return false;
        const double dx = p.x() - std::clamp(p.x(), left + rx, right - rx);
        const double dy = p.y() - std::clamp(p.y(), top + ry, bottom - ry);
        return dx == 0 || dy == 0 || std::hypot(dx / rx, dy / ry) < 1;
    };
}

TShape Either(const TShape& a, const TShape& b)
{
    return [=](QPointF p) { return a(p) || b(p); };
}

TShape Both(const TShape& a, const TShape& b)
{
    return [=](QPointF p) { return a(p) && b(p); };
}

TShape Not(const TShape& shape)
{
    return [=](QPointF p) { return !shape(p); };
}

TShape Transposed(const TShape& shape)
{
    return [=](QPointF p) { return shape(p.transposed()); };
}

TShape Turned(QPolygon points, QPoint pivot, double angle)
{
    for (QPoint& p : points) {
        const QPoint d = p - pivot;
        p = pivot
            + QPoint(int(std::lrint(d.x() * std::cos(angle) - d.y() * std::sin(angle))),
                int(std::lrint(d.x() * std::sin(angle) + d.y() * std::cos(angle))));
    }
    return Polygons({ points });
}

TShape Bars(int mode, int done, int W, int t)
{
    return [=](QPointF p) {
        const bool even = int(p.y()) / t % 2 == 0;
        if (done > W)
            return even || (mode == 1 || mode == 4 ? p.x() > 2 * W - done : p.x() < done - W);
        if (!even)
            return mode == 3 && p.x() < done;
        return mode == 2 || mode == 4 ? p.x() < done : mode != 0 && p.x() > W - done;
    };
}

int Share(int whole, int progress, int of = 100)
{
    return qRound(1.0 * whole * progress / of);
}

// The horizontal styles that have a vertical twin, and its number.
std::map<std::pair<int, int>, TShape> ShapesSideways(int P, int W, int H, int X, int Y)
{
    const int n = H / 2, slat = W / 40 + 1, band = H / 20, c = Share(H / 10, P) + Y / 2;
    const TShape fromLeft = [=](QPointF p) { return X > 0 && int(p.x()) % X < Share(X, P); };
    const TShape fromRight = [=](QPointF p) { return fromLeft({ W - p.x(), 0 }); };
    const TShape bands = [=](QPointF p) {
        const int middle = -band + 3 * band * qRound((p.y() + band) / (3 * band));
        return X > 0 && middle < H && std::abs(p.y() - middle) < Share(band, P);
    };
    QPolygon zigzag(24);
    for (int k = 0; k < 12; ++k) {
        const int level = k % 2 ? n - H / 10 : n + H / 10;
        zigzag[k] = { k * (W / 10), level - c };
        zigzag[23 - k] = { k * (W / 10), level + c };
    }
    return {
        { { 58, 69 }, Rounded(-2 * W, 0, 2 * X, H + 1, 2 * W, 2 * W) },
        { { 59, 70 }, Rounded(W - 2 * X, 0, 3 * W, H + 1, 2 * W, 2 * W) },
        { { 137, 138 }, [=](QPointF p) { return std::abs(std::fmod(p.x(), 2 * slat) - slat) < Share(slat, P); } },
        { { 139, 141 }, fromLeft },
        { { 140, 142 }, fromRight },
        { { 146, 148 }, Either(fromLeft, bands) },
        { { 147, 149 }, Either(fromRight, bands) },
        { { 154, 156 }, Triangle({ 0, n - Y }, { 2 * X, n }, { 0, n + Y }) },
        { { 155, 157 }, Triangle({ W, n - Y }, { W - 2 * X, n }, { W, n + Y }) },
        { { 162, 163 }, Polygons({ zigzag }) },
    };
}

std::map<int, TShape> BarStyles(int W, int H, int X, int Y)
{
    constexpr int Rows[][4] = { { 60, 2, 1, 0 }, { 61, 2, 2, 0 }, { 62, 2, 4, 0 }, { 63, 2, 5, 0 }, { 64, 1, 3, 0 },
        { 71, 2, 0, 1 }, { 72, 2, 0, 2 }, { 73, 2, 0, 4 }, { 74, 2, 0, 5 }, { 75, 1, 0, 3 }, { 86, 2, 1, 1 },
        { 87, 2, 1, 2 }, { 88, 2, 2, 1 }, { 89, 2, 2, 2 }, { 90, 2, 4, 4 }, { 91, 2, 4, 5 }, { 92, 2, 5, 4 },
        { 93, 2, 5, 5 }, { 94, 1, 1, 3 }, { 95, 1, 2, 3 }, { 96, 1, 3, 1 }, { 97, 1, 3, 2 }, { 98, 1, 3, 3 } };
    const int t = std::min(W, H) / 50 + 1;
    std::map<int, TShape> styles;
    for (const auto& [style, times, xMode, yMode] : Rows)
        styles[style] =
            Either(Bars(xMode, xMode ? times * X : 0, W, t), Transposed(Bars(yMode, yMode ? times * Y : 0, H, t)));
    styles[99] = Both(styles[86], styles[89]);
    return styles;
}

std::map<int, TShape> GridStyles(int P, int W, int H)
{
    const int half = std::min(W, H) / 10 + 1, cw = W / 10 + 1, ch = H / 10 + 1;
    const int hw = Share(cw, P, 50), hh = Share(ch, P, 50);
    const auto offset = [half](double v) { return std::abs(std::fmod(v, 2 * half) - half); };
    std::vector<QPolygon> triangles;
    for (int x = cw; x - cw < W; x += 2 * cw)
        for (int y = ch; y - ch < H + ch; y += 2 * ch)
            triangles.push_back(QPolygon({ QPoint(x - hw, y - hh), QPoint(x, y + hh), QPoint(x + hw, y - hh) }));
    return {
        { 118, Polygons(triangles) },
        { 143, [=](QPointF p) { return std::max(offset(p.x()), offset(p.y())) < Share(half, P); } },
        { 153, [=](QPointF p) { return std::hypot(offset(p.x()), offset(p.y())) < Share(3 * half, P, 200); } },
        { 164, [=](QPointF p) { return offset(p.x()) + offset(p.y()) < Share(half, P, 50); } },
    };
}

std::map<int, TShape> ShapeStyles(int P, int W, int H, int X, int Y)
{
    using std::numbers::pi;
    const int m = W / 2, n = H / 2, a = X / 2, b = Y / 2;
    const QPoint C(m, n);
    const auto wedges = [=](int a, int b) {
        return Either(
            Either(Triangle({ 0, n - b }, { a, n }, { 0, n + b }), Triangle({ W, n - b }, { W - a, n }, { W, n + b })),
            Either(Triangle({ m - a, 0 }, { m, b }, { m + a, 0 }), Triangle({ m - a, H }, { m, H - b }, { m + a, H })));
    };
    const auto pie = [=](double step) {
        const double r = std::ceil(std::hypot(m, n));
        QPolygon points({ C });
        for (int i = 0; i < P; ++i)
            points << C + QPoint(qRound(r * std::sin(i * step)), qRound(-r * std::cos(i * step)));
        return Polygons({ points });
    };
    const QPolygon box({ QPoint(m - a, n - b), QPoint(m + a, n - b), QPoint(m + a, n + b), QPoint(m - a, n + b) });
    const QPolygon star({ QPoint(m - 2 * X, n), box[0], QPoint(m, n - 2 * Y), box[1], QPoint(m + 2 * X, n), box[2],
        QPoint(m, n + 2 * Y), box[3] });
    return {
        { 80, Rounded(-W, -H, 3 * X / 2, 3 * Y / 2, 2 * W, 2 * H) },
        { 81, Rounded(W - 3 * X / 2, -H, 2 * W, 3 * Y / 2, 2 * W, 2 * H) },
        { 82, Rounded(-W, H - 3 * Y / 2, 3 * X / 2, 2 * H, 2 * W, 2 * H) },
        { 83, Rounded(W - 3 * X / 2, H - 3 * Y / 2, 2 * W, 2 * H, 2 * W, 2 * H) },
        { 84, Rounded(m - X, n - Y, m + X, n + Y, 9 * X / 5, 9 * Y / 5) },
        { 85, Not(Rounded(X - m, Y - n, 3 * m - X, 3 * n - Y, 9 * (W - X) / 5, 9 * (H - Y) / 5)) },
        { 110, Triangle({ 0, 0 }, { 2 * X, 0 }, { 0, 2 * Y }) },
        { 111, Triangle({ W, 0 }, { W - 2 * X, 0 }, { W, 2 * Y }) },
        { 112, Triangle({ 0, H }, { 2 * X, H }, { 0, H - 2 * Y }) },
        { 113, Triangle({ W, H }, { W - 2 * X, H }, { W, H - 2 * Y }) },
        { 114, Either(Triangle({ 0, H }, { 0, 0 }, { X, H }), Triangle({ W, H }, { W, 0 }, { W - X, 0 })) },
        { 115, Either(Triangle({ W, 0 }, { 0, 0 }, { W, Y }), Triangle({ W, H }, { 0, H }, { 0, H - Y })) },
        { 116,
            Either(Either(Triangle(C, { 0, 0 }, { X, 0 }), Triangle(C, { 0, H }, { 0, H - Y })),
                Either(Triangle(C, { W, H }, { W - X, H }), Triangle(C, { W, 0 }, { W, Y }))) },
        { 117,
            Either(Either(Triangle(C, { 0, 0 }, { 0, Y }), Triangle(C, { 0, H }, { X, H })),
                Either(Triangle(C, { W, H }, { W, H - Y }), Triangle(C, { W, 0 }, { W - X, 0 }))) },
        { 144, pie(pi / 50) },
        { 145, pie(-pi / 50) },
        { 150, Turned(box, C, P * pi / 50) },
        { 151, Turned(star, C, P * pi / 50) },
        { 152, Turned(box, { X, Y }, P * pi / 50) },
        { 158,
            Either(
                Triangle({ 0, n - Y }, { X, n }, { 0, n + Y }), Triangle({ W, n - Y }, { W - X, n }, { W, n + Y })) },
        { 159,
            Either(Triangle({ m - X, 0 }, { m, 2 * Y }, { m + X, 0 }),
                Triangle({ m - X, H }, { m, H - 2 * Y }, { m + X, H })) },
        { 160, wedges(a, b) },
        { 161, Not(wedges((W - X) / 2, (H - Y) / 2)) },
        { 165, Diamond(m - X, n - Y, m + X, n + Y, m, n) },
        { 166, Not(Diamond(X - m, Y - n, 3 * m - X, 3 * n - Y, m, n)) },
        { 167, Both(Diamond(-a, -b, 2 * m + a, 2 * n + b, m, n), Not(Diamond(a, b, 2 * m - a, 2 * n - b, m, n))) },
    };
}

// A pixel whose centre lies on the very edge may be of either picture, but is never a mixture.
testing::AssertionResult Reveals(const QImage& frame, const TShape& shape)
{
    for (int y = 0; y < frame.height(); ++y) {
        for (int x = 0; x < frame.width(); ++x) {
            const auto agrees = [&](double dx) {
                return PixelRow(frame, y)[x] == Marked(shape({ x + 0.5 + dx, y + 0.5 }), x, y);
            };
            if (!agrees(1e-6) && !agrees(-1e-6))
                return testing::AssertionFailure() << "pixel " << x << ", " << y;
        }
    }
    return testing::AssertionSuccess();
}

} // namespace

TEST(Regions, HaveTheirShapes)
{
    ForSomeFrames([](const TPicturePair& pair, int P, int W, int H, int X, int Y) {
        std::map<int, TShape> styles = ShapeStyles(P, W, H, X, Y);
        styles.merge(BarStyles(W, H, X, Y));
        styles.merge(GridStyles(P, W, H));
        for (const auto& [twins, shape] : ShapesSideways(P, W, H, X, Y))
            styles[twins.first] = shape;
        for (const auto& [twins, shape] : ShapesSideways(P, H, W, Y, X))
            styles[twins.second] = Transposed(shape);
        for (const auto& [style, shape] : styles)
            EXPECT_TRUE(Reveals(pair.Frame(style, P), shape)) << "style " << style;
    });
}

TEST(Regions, BarsGrowInTwoRounds)
{
    const QImage frame = TPicturePair({ 500, 500 }).Frame(60, 25);
    EXPECT_TRUE(Reveals(frame, [](QPointF p) { return int(p.y()) % 22 <= 10 && p.x() > 250; }));
}

TEST(Regions, RaggedEdgesStayNearTheProgress)
{
    // How far a place lies along the way of a mode: from the far edge, the near one, the middle, the sides.
    const auto way = [](int mode, double v) {
        const double ways[] = { 1000, 200 - v, v, 2 * std::abs(v - 100), 200 - 2 * std::abs(v - 100) };
        return ways[mode];
    };
    constexpr int Rows[][3] = { { 65, 1, 0 }, { 66, 2, 0 }, { 67, 3, 0 }, { 68, 4, 0 }, { 76, 0, 1 }, { 77, 0, 2 },
        { 78, 0, 3 }, { 79, 0, 4 }, { 100, 1, 1 }, { 101, 1, 2 }, { 102, 2, 1 }, { 103, 2, 2 }, { 104, 1, 3 },
        { 105, 2, 3 }, { 106, 3, 1 }, { 107, 3, 2 }, { 108, 3, 3 }, { 109, 4, 4 }, { 124, 1, 0 }, { 125, 2, 0 },
        { 126, 0, 1 }, { 127, 0, 2 } };
    const TPicturePair pair({ 200, 200 });
    for (const auto& [style, xMode, yMode] : Rows) {
        for (int progress : { 1, 50, 99 }) {
            const QImage frame = pair.Frame(style, progress);
            int wrong = 0, ahead = 0;
            for (int y = 0; y < 200; ++y) {
                for (int x = 0; x < 200; ++x) {
                    const double lead = std::min(way(xMode, x + 0.5), way(yMode, y + 0.5)) - 2 * progress;
                    wrong += IsNew(frame, x, y) ? lead > 20 : lead < (style < 124 ? -20 : 0);
                    ahead += IsNew(frame, x, y) && lead > 0;
                }
            }
            EXPECT_EQ(wrong, 0) << "style " << style << " at " << progress;
            EXPECT_TRUE(ahead > 0 || progress == 99) << "style " << style << " at " << progress;
        }
    }
}

TEST(Regions, TheSeedTurnsShapesTheOtherWay)
{
    const TPicturePair pair({ 80, 60 });
    const QImage clockwise = pair.Frame(150, 40, 2), other = pair.Frame(150, 40, 3);
    EXPECT_TRUE(clockwise != other);
    EXPECT_TRUE(clockwise == pair.Frame(150, 40, 4));
}
