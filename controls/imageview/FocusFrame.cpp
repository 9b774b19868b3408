#include "controls/imageview/FocusFrame.h"

#include "controls/imageview/ImageView.h"

#include <QApplication>
#include <QPainter>

void ShowFocusOf(TZidarUdView& view, bool onlyByKeyboard)
{
    QObject::connect(&view, &TZidarUdView::DrawBackBuffer, &view, [&view, onlyByKeyboard](QPainter& painter) {
        if (!view.hasFocus() || (onlyByKeyboard && !view.window()->testAttribute(Qt::WA_KeyboardFocusChange)))
            return;
        painter.setPen(QPen(view.palette().highlight(), 2));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(view.viewport()->rect().adjusted(1, 1, -1, -1));
    });
    QObject::connect(qApp, &QApplication::focusChanged, &view, [&view](const QWidget* before, const QWidget* now) {
        if (before == &view || now == &view)
            view.viewport()->update();
    });
}
