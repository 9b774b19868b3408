#include "controls/widgets/DrawnItems.h"

#include <QStylePainter>
#include <QStyledItemDelegate>

namespace {

constexpr int ItemHeight = 28;

TColor PenColor(const QPainter& painter)
{
    const QColor color = painter.pen().color();
    return IEMakeColor(color.red(), color.green(), color.blue());
}

template <typename Enum> QStringList CaptionsUpTo(Enum last, QString (*captionOf)(Enum))
{
    QStringList captions;
    for (int value = 0; value <= last; ++value)
        captions << captionOf(Enum(value));
    return captions;
}

class TItemDelegate : public QStyledItemDelegate
{
public:
    TItemDelegate(TDrawnComboBox::TDrawItem draw, QObject* parent)
        : QStyledItemDelegate(parent)
        , fDraw(std::move(draw))
    { }

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        return { QStyledItemDelegate::sizeHint(option, index).width(), ItemHeight };
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const bool isSelected = option.state & QStyle::State_Selected;
        painter->save();
        painter->setBrush(isSelected ? option.palette.highlight() : option.palette.base());
        painter->setPen(option.palette.color(isSelected ? QPalette::HighlightedText : QPalette::Text));
        fDraw(*painter, option.rect, option.state & QStyle::State_Enabled, index.row());
        painter->restore();
    }

private:
    TDrawnComboBox::TDrawItem fDraw;
};

} // namespace

TDrawnComboBox::TDrawnComboBox(const QStringList& captions, TDrawItem draw, QWidget* parent)
    : QComboBox(parent)
    , fDraw(std::move(draw))
{
    addItems(captions);
    setItemDelegate(new TItemDelegate(fDraw, this));
}

QSize TDrawnComboBox::sizeHint() const
{
    return (QComboBox::sizeHint() + QSize(2 * ItemHeight, 0)).expandedTo({ 0, ItemHeight });
}

void TDrawnComboBox::paintEvent(QPaintEvent*)
{
    QStyleOptionComboBox option;
    initStyleOption(&option);
    QStylePainter painter(this);
    painter.drawComplexControl(QStyle::CC_ComboBox, option);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(palette().color(QPalette::ButtonText));
    if (currentIndex() >= 0)
        fDraw(painter, style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this),
            isEnabled(), currentIndex());
}

TShapeComboBox::TShapeComboBox(QWidget* parent)
    : TDrawnComboBox(
        CaptionsUpTo(iesPan, IEShapeToStr),
        [](QPainter& painter, const QRect& rect, bool enabled, int index) {
            IEDrawShapeItem(painter, rect, enabled, TIEShape(index), PenColor(painter), true);
        },
        parent)
{ }

TGradientComboBox::TGradientComboBox(QWidget* parent)
    : TDrawnComboBox(
        { "None", "Horizontal", "Vertical", "Horz Center", "Vert Center", "Diagonal", "Diagonal 2", "Diag. Center",
            "Diag. Center 2", "Left", "Right", "Top", "Bottom", "Top Left", "Top Right", "Bottom Left",
            "Bottom Right" },
        [this](QPainter& painter, const QRect& rect, bool enabled, int index) {
            constexpr TColor Red = 0x3539E5, Blue = 0xFF7642;
            IEDrawGradientBar(painter, rect, enabled, TIEGDIPlusGradient(index), fFrom == clNone ? Red : fFrom,
                fTo == clNone ? Blue : fTo, itemText(index));
        },
        parent)
{ }

void TGradientComboBox::SetColors(TColor from, TColor to)
{
    fFrom = from;
    fTo = to;
    update();
}

TLineEndComboBox::TLineEndComboBox(bool atLeft, QWidget* parent)
    : TDrawnComboBox(
        CaptionsUpTo(ieesDecorative, IELineEndShapeToStr),
        [atLeft](QPainter& painter, const QRect& rect, bool enabled, int index) {
            IEDrawLineEndItem(
                painter, rect, enabled, TIELineEndShape(index), PenColor(painter), PenColor(painter), true, atLeft);
        },
        parent)
{ }
