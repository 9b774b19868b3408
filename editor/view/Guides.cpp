#include "editor/view/Guides.h"

#include "editor/tools/InputBox.h"

#include <QMainWindow>
#include <QPainter>

TGuides::TGuides(TEditorFrame& frame)
    : QObject(&frame)
    , fFrame(frame)
{
    frame.Commands().Add({
        { "HorizontalGuide1", tr("Horizontal Guide"), "", {},
            [this] { Toggle(guideposH, tr("Insert Position to Guide (default 350 pixels):")); }, frame.HasDocument,
            [this] { return guideposH.has_value(); } },
        { "VerticalGuide1", tr("Vertical Guide"), "", {},
            [this] { Toggle(guideposV, tr("Insert Position of Guide (default 350 pixels):")); }, frame.HasDocument,
            [this] { return guideposV.has_value(); } },
    });
    connect(&frame, &TEditorFrame::DocumentCreated, this, [this](TMDIChild& document) {
        TZidarUdView* const view = &document.View();
        connect(this, &TGuides::Changed, view->viewport(), qOverload<>(&QWidget::update));
        connect(view, &TZidarUdView::DrawBackBuffer, this,
            [this, view](QPainter& painter) { Paint(painter, view->viewport()->size()); });
    });
}

bool TGuides::BlocksCapture(const TEditorFrame& frame)
{
    const auto* const guides = frame.findChild<TGuides*>({}, Qt::FindDirectChildrenOnly);
    return guides && guides->fBlocksCapture;
}

void TGuides::Toggle(std::optional<int>& guide, const QString& prompt)
{
    constexpr int DefaultPosition = 350;
    const std::optional<int> next =
        guide ? std::nullopt : AskNumber(fFrame.Window(), tr("Position of Guide"), prompt, DefaultPosition);
    if (next == guide)
        return;
    guide = next;
    fBlocksCapture = guide.has_value();
    Q_EMIT Changed();
}

void TGuides::Paint(QPainter& painter, QSize view) const
{
    painter.save();
    painter.setCompositionMode(QPainter::CompositionMode_Difference); // inverts what is below
    if (guideposH)
        painter.fillRect(QRectF(0, *guideposH, view.width(), 1), Qt::white);
    if (guideposV)
        painter.fillRect(QRectF(*guideposV, 0, 1, view.height()), Qt::white);
    painter.restore();
}
