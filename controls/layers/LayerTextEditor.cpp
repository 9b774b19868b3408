#include "controls/layers/LayerTextEditor.h"

#include "controls/commands/Messages.h"
#include "controls/imageview/ImageView.h"
#include "controls/layers/LayerEditing.h"

#include <QApplication>
#include <QKeyEvent>

namespace {

bool Ends(const QKeyEvent& event)
{
    return (event.key() == Qt::Key_Return && (event.modifiers() & Qt::ControlModifier)) || event.key() == Qt::Key_Enter
        || event.key() == Qt::Key_Escape;
}

// As in the window, which would else end the typing. Some desktops have only another key for it.
bool Redoes(const QKeyEvent& event)
{
    return event.keyCombination() == (Qt::CTRL | Qt::Key_Y);
}

bool IsModifier(int key)
{
    return (key >= Qt::Key_Shift && key <= Qt::Key_ScrollLock) || key == Qt::Key_AltGr || key == Qt::Key_unknown
        || key == 0; // the change to another alphabet
}

// Nothing that was typed may be cut off.
void GrowToText(TIETextLayer& layer)
{
    TIECanvas measure;
    measure.Font = layer.Font;
    const QRectF box(0, 0, layer.WordWrap ? layer.ResizedWidth : 0, 0);
    const QSize needed = measure.AdvancedDrawText(layer.Text, box, layer.Frame(), true);
    if (layer.TextOverflow == ietoTruncate)
        layer.SetRect({ layer.Rect().topLeft(), layer.Rect().size().expandedTo(needed) });
}

} // namespace

TIELayerTextEditor::TIELayerTextEditor(TZidarUdView& view, int index)
    : TTextBox(view.viewport())
    , fView(view)
    , fId(view.LayerId(index))
    , fChange(view)
{
    constexpr Qt::Alignment Alignments[] = { Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter, Qt::AlignJustify };
    TIETextLayer& layer = *Layer();
    setAcceptRichText(false);
    setFrameShape(NoFrame);
    setContextMenuPolicy(Qt::PreventContextMenu);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    document()->setDocumentMargin(0);
    document()->setDefaultTextOption(QTextOption(Alignments[layer.Alignment]));
    setLineWrapMode(layer.WordWrap && !layer.AutoSize ? WidgetWidth : NoWrap); // after that option, which has its own
    QPalette colors = palette();
    colors.setColor(QPalette::Base, Qt::transparent);
    colors.setColor(QPalette::Text, IEQColor(layer.Font.Color));
    setPalette(colors);
    setPlainText(std::exchange(layer.Text, {})); // the layer goes on showing its shape
    layer.AutoSize = false;
    selectAll();
    view.LayersChanged();
    Place();
    show();
    setFocus();
    connect(this, &QTextEdit::textChanged, this, &TIELayerTextEditor::Place);
    connect(&view, &TZidarUdView::ViewChange, this, &TIELayerTextEditor::Place);
    qApp->installEventFilter(this);
}

TIELayerTextEditor* TIELayerTextEditor::OpenIn(const TZidarUdView& view)
{
    const auto editors = view.viewport()->findChildren<TIELayerTextEditor*>();
    const auto open = std::ranges::find(editors, false, &TIELayerTextEditor::fFinished);
    return open == editors.end() ? nullptr : *open;
}

TIETextLayer* TIELayerTextEditor::Layer() const
{
    const int index = fView.LayerIndexOf(fId);
    return index < 0 ? nullptr : dynamic_cast<TIETextLayer*>(&fView.Layer(index));
}

// Upright, also over a layer that is turned.
void TIELayerTextEditor::Place()
{
    constexpr int Readable = 9, Largest = 2000;
    const TIETextLayer* const layer = Layer();
    if (!layer || fFinished)
        return;
    TFont shown = layer->Font;
    const int height = std::clamp(qRound(std::abs(shown.Height) * fView.PageToView().m11()), Readable, Largest);
    shown.Height = shown.Height < 0 ? -height : height;
    setFont(shown.ToQFont());
    const QSizeF margin = layer->InnerFrame().Margin;
    const QRectF inner = layer->Rect().adjusted(margin.width(), margin.height(), -margin.width(), -margin.height());
    QRect box = fView.PageToView().mapRect(inner).toAlignedRect();
    box.setWidth(std::max({ box.width(), height, lineWrapMode() == NoWrap ? int(document()->idealWidth()) + 4 : 0 }));
    setGeometry(box);
    const int needed = qCeil(document()->size().height()), spare = std::max(box.height() - needed, 0);
    const int down = layer->Layout == ielCenter ? spare / 2 : layer->Layout == ielBottom ? spare : 0;
    setGeometry(box.x(), box.y() + down, box.width(), needed + spare - down);
}

void TIELayerTextEditor::Finish(bool keep)
{
    if (std::exchange(fFinished, true))
        return;
    qApp->removeEventFilter(this);
    if (hasFocus())
        fView.setFocus();
    hide();
    deleteLater();
    fChange.Revert();
    if (TIETextLayer* layer = Layer(); layer && keep && document()->isModified()) {
        layer->Text = toPlainText();
        layer->RichText.clear();
        GrowToText(*layer);
    }
    RunGuarded(&fView, tr("Edit Text"), [this] {
        if (fChange.Commit(tr("Edit Text")))
            Q_EMIT Edited(fView.LayerIndexOf(fId));
    });
}

bool TIELayerTextEditor::event(QEvent* event)
{
    const bool known = QTextEdit::event(event);
    if (event->type() != QEvent::ShortcutOverride)
        return known;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    const bool isCommand = (key.modifiers() & (Qt::ControlModifier | Qt::AltModifier))
        || (key.key() >= Qt::Key_F1 && key.key() <= Qt::Key_F35);
    if (!isCommand || Ends(key) || Redoes(key))
        event->accept();
    else if (!event->isAccepted() && !IsModifier(key.key()))
        Finish(true);
    return true;
}

// The text that a new layer comes with is replaced as a whole, also by those who obey its "Double-click".
bool TIELayerTextEditor::viewportEvent(QEvent* event)
{
    const bool isClick = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
    if (!isClick || toPlainText() != TIELayerEditing::Of(fView).Options.DefaultLayerText)
        return QTextEdit::viewportEvent(event);
    selectAll();
    return true;
}

// Buttons of tool bars and menus take no focus.
bool TIELayerTextEditor::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::MouseButtonPress && watched->isWidgetType() && watched != this
        && !isAncestorOf(static_cast<QWidget*>(watched))) {
        Finish(true);
        return watched == fView.viewport(); // that click only ends the typing
    }
    return false;
}

void TIELayerTextEditor::keyPressEvent(QKeyEvent* event)
{
    if (Ends(*event))
        Finish(true); // undo brings back what was there before
    else if (Redoes(*event))
        redo();
    else
        QTextEdit::keyPressEvent(event);
    event->accept();
}

void TIELayerTextEditor::focusOutEvent(QFocusEvent* event)
{
    QTextEdit::focusOutEvent(event);
    // A click moves the focus before it arrives, and a window that closes hides itself first.
    if (event->reason() != Qt::MouseFocusReason)
        QMetaObject::invokeMethod(
            this, [this] { Finish(true); }, Qt::QueuedConnection);
}
