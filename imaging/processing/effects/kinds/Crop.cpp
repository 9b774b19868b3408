#include "imaging/processing/effects/kinds/Spots.h"

#include <QPainter>
#include <QPainterPath>

QRect IECroppedRect(const TIEImageEffect& effect, QSize image)
{
    const auto across = [&](int margin) { return std::clamp(margin, 0, image.width()); };
    const auto down = [&](int margin) { return std::clamp(margin, 0, image.height()); };
    return QRect(QPoint(), image)
        .adjusted(
            across(effect.Crop_Left), down(effect.Crop_Top), -across(effect.Crop_Right), -down(effect.Crop_Bottom));
}

namespace {

bool Crop(TZidarUdProc& proc, const E& e)
{
    const QRect kept = IECroppedRect(e, SizeOf(proc));
    const bool plain = e.Crop_Shape == iesRectangle;
    if (kept.isEmpty() || (plain && !(e.Crop_Left || e.Crop_Top || e.Crop_Right || e.Crop_Bottom)))
        return false;
    if (plain)
        proc.Crop(kept, e.Crop_BackgroundColor);
    else
        proc.Crop(kept.left(), kept.top(), kept.right(), kept.bottom(), e.Crop_Shape, e.Crop_BackgroundColor);
    const auto added = [](int margin) { return IETrunc(-std::min<double>(margin, 0)); };
    proc.ImageResize(
        added(e.Crop_Left), added(e.Crop_Top), added(e.Crop_Right), added(e.Crop_Bottom), 255, e.Crop_BackgroundColor);
    return true;
}

TEffectControls CropPage()
{
    C ratio = { C::Choice, "Proportions",
        { [](const E& e) { return e.Crop_LockAspectRatio > 0 ? e.Crop_LockAspectRatio : -1; },
            TEffectValue(&E::Crop_LockAspectRatio).Set } };
    ratio.Choices = { { "Free", -1 }, { "1 : 1", 1 }, { "5 : 4", 5 / 4.0 }, { "4 : 3", 4 / 3.0 }, { "3 : 2", 3 / 2.0 },
        { "16 : 9", 16 / 9.0 }, { "4 : 5", 4 / 5.0 }, { "3 : 4", 3 / 4.0 }, { "2 : 3", 2 / 3.0 },
        { "9 : 16", 9 / 16.0 } };
    return { Pixels("Left", &E::Crop_Left, C::ImageWidths, -0.5),
        Beside(Pixels("Right", &E::Crop_Right, C::ImageWidths, -0.5)),
        Pixels("Top", &E::Crop_Top, C::ImageHeights, -0.5),
        Beside(Pixels("Bottom", &E::Crop_Bottom, C::ImageHeights, -0.5)), ratio, { C::Shape, "Shape", &E::Crop_Shape },
        Color("Background", &E::Crop_BackgroundColor),
        When([](const E& e) { return e.Crop_Shape != iesRectangle; },
            Beside(Check("Transparent", Transparent(&E::Crop_BackgroundColor)))) };
}

void SetCrop(E& e, const QRect& rect, QSize image)
{
    e.Crop_Left = rect.left();
    e.Crop_Top = rect.top();
    e.Crop_Right = image.width() - 1 - rect.right();
    e.Crop_Bottom = image.height() - 1 - rect.bottom();
}

QRect MovedInto(QRect rect, QSize image)
{
    rect.moveTo(
        std::clamp(rect.x(), 0, image.width() - rect.width()), std::clamp(rect.y(), 0, image.height() - rect.height()));
    return rect;
}

// Of two opposite margins, the one that was changed leaves at least a pixel.
void KeepApart(int& first, int& second, bool firstChanged, int side)
{
    int &changed = firstChanged ? first : second, &other = firstChanged ? second : first;
    other = std::min(other, side - 1);
    changed = std::min(changed, side - 1 - std::max(other, 0));
}

void SettleCrop(E& e, const E& before, QSize image)
{
    KeepApart(e.Crop_Left, e.Crop_Right, e.Crop_Left != before.Crop_Left, image.width());
    KeepApart(e.Crop_Top, e.Crop_Bottom, e.Crop_Top != before.Crop_Top, image.height());
    if (e.Crop_Shape == iesRectangle && e.Crop_BackgroundColor == clNone)
        e.Crop_BackgroundColor = clBlack;
    const double ratio = e.Crop_LockAspectRatio;
    const QRect rect = IECroppedRect(e, image), was = IECroppedRect(before, image);
    const bool newRatio = ratio != before.Crop_LockAspectRatio;
    if (ratio <= 0 || (!newRatio && rect.size() == was.size()))
        return;
    if (newRatio && rect.size() != e.Crop_Fitted) // the whole picture, or drawn by hand
        e.Crop_Room = rect.size();
    const QSize room = newRatio ? e.Crop_Room.boundedTo(image) : image;
    const double wanted = newRatio ? room.width() : rect.width() != was.width() ? rect.width() : rect.height() * ratio;
    const double width = std::min({ wanted, double(room.width()), room.height() * ratio });
    QRect locked(rect.topLeft(), QSize(IERound(width), IERound(width / ratio)).expandedTo({ 1, 1 }));
    if (newRatio) {
        locked.moveCenter(rect.center());
        e.Crop_Fitted = locked.size();
    }
    if (rect.left() != was.left() && rect.right() == was.right())
        locked.moveRight(rect.right());
    if (rect.top() != was.top() && rect.bottom() == was.bottom())
        locked.moveBottom(rect.bottom());
    SetCrop(e, MovedInto(locked, image), image);
}

// Edges that are hit move; else the whole frame does, or outside it a new one is drawn.
void DragCrop(E& e, QSize image, const TEffectDrag& drag)
{
    const QRect rect = IECroppedRect(e, image);
    const bool inside = rect.adjusted(-drag.Reach, -drag.Reach, drag.Reach, drag.Reach).contains(drag.From);
    const auto follow = [&](int edge, int from, int to) {
        return inside && std::abs(edge - from) <= drag.Reach ? to : edge;
    };
    const auto dragged = [&](QPoint to) {
        return QRect::span({ follow(rect.left(), drag.From.x(), to.x()), follow(rect.top(), drag.From.y(), to.y()) },
            { follow(rect.right(), drag.From.x(), to.x()), follow(rect.bottom(), drag.From.y(), to.y()) });
    };
    if (drag.From == drag.To)
        return;
    if (dragged({ -1, -1 }) != rect)
        SetCrop(e, dragged(drag.To), image);
    else if (inside && rect.size() != image)
        SetCrop(e, MovedInto(rect.translated(drag.To - drag.From), image), image);
    else
        SetCrop(e, QRect::span(drag.From, drag.To), image);
}

void PaintCrop(QPainter& painter, const E& e, QSize image)
{
    const QRectF kept = IECroppedRect(e, image);
    const double grip = 2 / painter.transform().m11();
    QPainterPath frame;
    frame.addRect(kept);
    QPainterPath outside = frame;
    outside.addRect(QRectF({}, image));
    painter.fillPath(outside, QColor(0, 0, 0, 130));
    for (const QPointF corner : { kept.topLeft(), kept.topRight(), kept.bottomLeft(), kept.bottomRight() })
        frame.addEllipse(corner, grip, grip);
    PaintMark(painter, frame);
}

} // namespace

const TIEEffectKind TCropEffect::Kind = {
    .Operation = peCrop,
    .Code = "CRP",
    .Name = "Crop",
    .Fields = [](E& e) -> TIEEffectFields {
        return {
            { "Crop_Left", &e.Crop_Left, 10004 },
            { "Crop_Top", &e.Crop_Top, 10004 },
            { "Crop_Right", &e.Crop_Right, 10004 },
            { "Crop_Bottom", &e.Crop_Bottom, 10004 },
            { "Crop_BackgroundColor", TIEColorPlace { &e.Crop_BackgroundColor }, 10004 },
            { "Crop_LockAspectRatio", &e.Crop_LockAspectRatio, TIEEffectField::NeverStored },
            { "Crop_Shape", &e.Crop_Shape, 13100, iesRectangle },
        };
    },
    .Apply = Crop,
    .Page = CropPage,
    .Offer = TIEEffectKind::Effects,
    .LogText = [](const E&) -> QString { return "Crop {Crop_Left},{Crop_Top},{Crop_Right},{Crop_Bottom}"; },
    .UnusedKeys = [](const E& e) { return e.Crop_Shape == iesRectangle ? 1 : 0; },
    .ChangesOutline = [](const E&) { return true; },
    .ChangesProportions = true,
    .NeedsAllChannels = true,
    .PictureMove = [](const E& e, QSize, QSize) { return QTransform::fromTranslate(-e.Crop_Left, -e.Crop_Top); },
    .Reduce =
        [](E& e, const TIEReduction& reduce) {
            return reduce(e.Crop_Left, e.Crop_Top, e.Crop_Right, e.Crop_Bottom), true;
        },
    .Settle = SettleCrop,
    .Hint = [](const E&) { return "Drag a frame on the source. Negative margins add a border."; },
    .HasTool = [](const E&) { return true; },
    .Drag = [](E& e, const TIEBitmap& source, const TEffectDrag& drag) { DragCrop(e, SizeOf(source), drag); },
    .PaintMarks = PaintCrop,
};
