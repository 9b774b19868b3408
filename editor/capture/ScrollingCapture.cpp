#include "editor/capture/ScrollingCapture.h"

#include "editor/capture/Stitching.h"
#include "platform/Failure.h"
#include "platform/TextFile.h"

#include <QApplication>
#include <QStyle>

namespace {

constexpr int64_t MostPixels = 69120000;

struct TModeRules
{
    TDesktopInput Input;
    int Steps, StepLimit, SettleDelay;
};
constexpr TModeRules Modes[] = { { diWheel, 2, 200, 20 }, { diArrow, 1, 500, 20 }, { diPage, 1, 500, 20 },
    { diWheel, 1, 500, 100 } };

int InsetOf(const QString& field)
{
    bool isNumber = false;
    const int inset = field.toShort(&isNumber);
    if (field == u"s")
        return QApplication::style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    if (!isNumber)
        Fail(QStringLiteral("\"%1\" is not a valid integer value").arg(field));
    return inset;
}

// Rows become columns, so that scrolling right looks like scrolling down.
QImage Along(Qt::Orientation orientation, const QImage& image)
{
    return orientation == Qt::Vertical ? image : image.transformed(QTransform(0, 1, 1, 0, 0, 0));
}

struct TTooLarge
{ };

class TScroller
{
public:
    TScroller(TDesktop& desktop, const QRect& area, TScrollMode mode, bool stopOnNoChange)
        : fDesktop(desktop)
        , fArea(area)
        , fRules(Modes[mode])
        , fPatience(stopOnNoChange ? 1 : 2)
    { }

    // Null when the window hasn't scrolled.
    QImage Capture()
    {
        const QImage sideways = Settled();
        const QImage down = Rewind(Qt::Horizontal);
        const QImage first = Rewind(Qt::Vertical);
        QImage all;
        try {
            all = Sweep(Qt::Vertical, [this] { return WholeRow(); });
        } catch (TTooLarge) {
            all = first;
        }
        Rewind(Qt::Horizontal);
        GoBackTo(Qt::Vertical, down);
        GoBackTo(Qt::Horizontal, sideways);
        return fHasScrolled ? all : QImage();
    }

private:
    // Once it stands still, with the pointer out of the way.
    QImage Settled()
    {
        constexpr int MostLooks = 25;
        fDesktop.MovePointer(WholeDesktop().bottomRight() + QPoint(10, 10));
        QImage picture, before;
        for (int look = 0; look < MostLooks && (picture.isNull() || picture != before); ++look) {
            Pause(fRules.SettleDelay);
            before = std::exchange(picture, fDesktop.Grab(fArea));
        }
        return picture;
    }
    // False at the end, where nothing changes; a slow program gets a second look.
    bool Step(Qt::Orientation orientation, int steps)
    {
        const QImage before = fPicture;
        fDesktop.MovePointer(fArea.center());
        fDesktop.Scroll(fRules.Input, orientation, steps * fRules.Steps);
        for (int look = 0; look < fPatience && (fPicture = Settled()) == before; ++look) { }
        return fPicture != before;
    }
    QImage Rewind(Qt::Orientation orientation)
    {
        constexpr int StepsAtOnce = 100, MostRounds = 20;
        fPicture = Settled();
        for (int round = 0; round < MostRounds && Step(orientation, -StepsAtOnce); ++round) { }
        return fPicture;
    }
    void GoBackTo(Qt::Orientation orientation, const QImage& picture)
    {
        const auto isThere = [&] {
            return fPicture == picture || FindSeam(Along(orientation, picture), Along(orientation, fPicture));
        };
        Rewind(orientation);
        for (int step = 0; step < fRules.StepLimit && !isThere() && Step(orientation, 1); ++step) { }
    }
    QImage Sweep(Qt::Orientation orientation, const std::function<QImage()>& look)
    {
        const int stallLimit = &fRules == Modes ? 50 : 200; // keys may move a cursor for long before anything scrolls
        const bool byPages = fRules.Input == diPage && orientation == Qt::Vertical; // sideways there are only arrows
        TStitcher stitcher(Along(orientation, look()));
        for (int step = 1, stalled = 0; step < fRules.StepLimit && stalled < stallLimit && Step(orientation, 1);
             ++step) {
            stalled = stitcher.Add(Along(orientation, look()), byPages) ? 0 : stalled + 1;
            fHasScrolled |= stitcher.HasGrown();
            if (int64_t(stitcher.Size().width()) * stitcher.Size().height() > MostPixels)
                throw TTooLarge();
        }
        return Along(orientation, stitcher.Result());
    }
    QImage WholeRow()
    {
        if (!fMayBeWide)
            return fPicture;
        const QImage row = Sweep(Qt::Horizontal, [this] { return fPicture; });
        fMayBeWide = row.width() > fArea.width();
        Rewind(Qt::Horizontal);
        return row;
    }

    TDesktop& fDesktop;
    const QRect fArea;
    const TModeRules& fRules;
    const int fPatience;
    QImage fPicture; // as the window looks now
    bool fMayBeWide = true, fHasScrolled = false;
};

} // namespace

TWindowException CalcWindowExceptions(const QString& className, const QString& exceptions)
{
    const QStringList lines = IESplitLines(exceptions);
    for (int index = 0; index < lines.size(); ++index) {
        const QStringList fields = lines[index].split(u';');
        if (fields.size() < 5 || fields[0] != className)
            continue;
        const QString extras = fields.mid(5).join(u';');
        return { index, { InsetOf(fields[1]), InsetOf(fields[2]), InsetOf(fields[3]), InsetOf(fields[4]) },
            extras.contains(u"sendkeys")      ? std::optional(smSendKeys)
                : extras.contains(u"bylines") ? std::optional(smByLines)
                                              : std::nullopt,
            extras.contains(u"blankstop") };
    }
    return {};
}

QImage CaptureScrolling(TDesktop& desktop, const QRect& area, TScrollMode mode, bool stopOnNoChange)
{
    for (unsigned pass = 0; pass < std::size(Modes); ++pass) {
        const auto next = TScrollMode((unsigned(mode) + pass) % std::size(Modes));
        if (const QImage all = TScroller(desktop, area, next, stopOnNoChange).Capture(); !all.isNull())
            return all;
    }
    return desktop.Grab(area);
}
