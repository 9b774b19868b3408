#include "suite/marks/MarkPainting.h"

#include "controls/files/list/FileList.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/TrimmedBlanks.h"
#include "suite/marks/Marks.h"
#include "suite/options/Options.h"
#include "suite/picture/PictureView.h"

#include <QPainter>

namespace {

constexpr int Edge = 16; // of each sign
constexpr QRgb Outline = 0xFF303030;

// Each sign fills (0, 0) to (Edge, Edge), and has an outline that sets it off from any picture.
void PaintSign(QPainter& painter, QPoint corner, const QColor& color, const std::function<void()>& paint)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(corner);
    painter.setPen(QColor(Outline));
    painter.setBrush(color);
    paint();
    painter.restore();
}

bool IsRating(int rating)
{
    return rating >= 1 && rating <= 5;
}

void PaintRating(QPainter& painter, QPoint corner, int rating)
{
    if (!IsRating(rating))
        return;
    PaintSign(painter, corner, QColor(0xFFD54A), [&] {
        painter.drawRoundedRect(QRectF(0.5, 0.5, Edge - 1, Edge - 1), 3, 3);
        QFont font = painter.font();
        font.setPixelSize(12);
        font.setBold(true);
        painter.setFont(font);
        painter.drawText(QRect(0, 0, Edge, Edge), Qt::AlignCenter, QString::number(rating));
    });
}

void PaintLabel(QPainter& painter, QPoint corner, const QString& comment)
{
    const QColor color = ColorOfLabel(comment);
    if (!color.isValid())
        return;
    PaintSign(painter, corner, color, [&] {
        painter.drawPolygon(QPolygonF({ { 1.5, 0.5 }, { 8.5, 0.5 }, { 15.5, 8 }, { 8.5, 15.5 }, { 1.5, 8 } }));
        painter.setPen(Qt::NoPen);
        painter.setBrush(Qt::white);
        painter.drawEllipse(QPointF(5.2, 4.2), 1.5, 1.5);
    });
}

void PaintPlay(QPainter& painter)
{
    PaintSign(painter, {}, QColor(0x2F7FE0), [&] {
        painter.drawEllipse(QRectF(0.5, 0.5, Edge - 1, Edge - 1));
        painter.setPen(Qt::NoPen);
        painter.setBrush(Qt::white);
        painter.drawPolygon(QPolygonF({ { 6, 4 }, { 12.5, 8 }, { 6, 12 } }));
    });
}

void RepaintForMarks(QAbstractScrollArea& view, const TCheckOption& show)
{
    const auto repaint = [&view] { view.viewport()->update(); };
    show.Watch(&view, repaint);
    QObject::connect(&ChosenMarks(), &TChosenMarks::Changed, &view, repaint);
}

} // namespace

QColor ColorOfLabel(QStringView comment)
{
    constexpr std::pair<const char*, QRgb> Labels[] = { { "Later", 0xB4B4B4 }, { "ToDo", 0x3D8EF0 },
        { "Personal", 0xF48FD0 }, { "Work", 0xFF9420 }, { "Important", 0xE82828 } };
    for (const auto& [label, color] : Labels)
        if (TrimmedBlanks(comment) == QLatin1String(label))
            return QColor(color);
    return {};
}

void PaintMarks(QPainter& painter, QPoint corner, int rating, const QString& comment)
{
    PaintRating(painter, corner, rating);
    PaintLabel(painter, corner + QPoint(Edge, 0), comment);
}

QIcon MarkIcon(int rating, const QString& label)
{
    constexpr int Scale = 2;
    QPixmap picture(Edge * Scale, Edge * Scale);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.scale(Scale, Scale);
    PaintRating(painter, {}, rating);
    PaintLabel(painter, {}, label);
    painter.end();
    return picture;
}

void ShowMarksOn(TPictureView& view, const TCheckOption& show, const std::function<bool()>& isVideo)
{
    QObject::connect(&view, &TZidarUdView::DrawBackBuffer, &view, [&view, &show, isVideo](QPainter& painter) {
        if (const TIOParams& params = view.IO().Params(); show && !view.IsEmpty() && params.FileType == ioJPEG) {
            const TMarks read = { params.EXIF_XPRating, params.EXIF_UserComment };
            const TMarks marks = ChosenMarks().Of(view.File(), view.Stamp().Time / 1'000'000, read);
            PaintMarks(painter, {}, marks.Rating, marks.Label);
        }
        if (isVideo && isVideo())
            PaintPlay(painter);
    });
    RepaintForMarks(view, show);
}

void ShowMarksOn(TFileList& thumbnails, const TCheckOption& show)
{
    const auto marksOf = [&thumbnails, &show](const TFileEntry& file) {
        const TThumbnailMaker::TWish wish { file.Path(), file.Modified, file.Size, file.Picture(), file.Altered };
        const bool hasMarks = show && IEFileTypeOfExtension(file.Name) == ioJPEG;
        const TThumbnail* made = hasMarks ? thumbnails.Thumbnails().Find(wish) : nullptr;
        return made ? ChosenMarks().Of(file.File(), file.Modified, { made->Facts.Rating, made->Facts.Label })
                    : TMarks();
    };
    thumbnails.OnItemThumbnailDraw = [marksOf](QPainter& painter, const TFileEntry& file, QRect place) {
        const TMarks marks = marksOf(file);
        PaintMarks(painter, place.topLeft(), marks.Rating, marks.Label);
    };
    thumbnails.OnItemTold = [marksOf](const TFileEntry& file) {
        const TMarks marks = marksOf(file);
        const QString rating = IsRating(marks.Rating) ? QObject::tr(", rating %1").arg(marks.Rating) : QString();
        return ColorOfLabel(marks.Label).isValid() ? rating + ", " + marks.Label : rating;
    };
    RepaintForMarks(thumbnails, show);
}
