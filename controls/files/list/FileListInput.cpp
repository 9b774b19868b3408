// Mouse, keys, drag and drop, and editing names in a file list.
#include "controls/files/list/FileList.h"

#include "controls/commands/Messages.h"
#include "controls/files/disk/FileTypes.h"
#include "controls/files/list/FileListAccess.h"
#include "controls/files/list/FileListDelegate.h"
#include "controls/files/list/ListCommands.h"
#include "controls/files/transfer/FileOperations.h"
#include "platform/ComposedText.h"

#include <QApplication>
#include <QDrag>
#include <QDragMoveEvent>
#include <QHelpEvent>
#include <QMimeData>
#include <QPainter>
#include <QScrollBar>
#include <QToolTip>

namespace {

constexpr int TypingPause = 1000; // milliseconds after which typing begins a new search

bool MovesCursor(const QKeyEvent& event)
{
    return !(event.modifiers() & ~Qt::KeypadModifier) && event.key() >= Qt::Key_Home && event.key() <= Qt::Key_PageDown;
}

bool LeadsToFirst(const QKeyEvent& event)
{
    return MovesCursor(event) && event.key() != Qt::Key_End && event.key() != Qt::Key_PageDown;
}

int StepOf(const QKeyEvent& event)
{
    const int key = event.modifiers() & ~Qt::KeypadModifier ? 0 : event.key();
    return key == Qt::Key_Down || key == Qt::Key_Right ? 1 : key == Qt::Key_Up || key == Qt::Key_Left ? -1 : 0;
}

} // namespace

bool TFileList::viewportEvent(QEvent* event)
{
    switch (event->type()) {
    case QEvent::ToolTip: {
        auto* help = static_cast<QHelpEvent*>(event);
        int row = indexAt(help->pos()).row();
        QString text = row < 0 ? QString() : HintOf(row);
        if (text.isEmpty())
            QToolTip::hideText();
        else
            QToolTip::showText(help->globalPos(), text, viewport(), visualRect(IndexOf(row)));
        return true;
    }
    case QEvent::Leave:
        fHotRow = QPersistentModelIndex();
        viewport()->update();
        break;
    case QEvent::PaletteChange:
    case QEvent::StyleChange:
        ForgetFileTypeIcons();
        break;
    default:
        break;
    }
    return QAbstractItemView::viewportEvent(event);
}

// The whole name where it doesn't fit, or all facts when the option asks for them.
QString TFileList::HintOf(int row) const
{
    if (!fFiles->Entry(row).ForeignName.isEmpty())
        return PlainToolTip(
            tr("The name \"%1\" is not valid UTF-8. Rename the file to open it.").arg(fFiles->Text(row, fcName)));
    QString name = fFiles->Text(row, fcName).toHtmlEscaped();
    if (!fDetailedHint)
        return fontMetrics().horizontalAdvance(fFiles->Text(row, fcName)) > NameRect(row).width()
            ? PlainToolTip(fFiles->Text(row, fcName))
            : QString();
    QString text = QStringLiteral("<b>%1</b>").arg(name);
    for (int column = fcName + 1; column < fHeader->count(); ++column) {
        QString value = fFiles->Text(row, column).toHtmlEscaped();
        if (!value.isEmpty())
            text += QStringLiteral("<br>%1: %2").arg(fFiles->Columns()[size_t(column)].Title, value);
    }
    return text;
}

// Mouse. A drag of the name or the picture takes the files along; from anywhere else it draws a selection rectangle.

void TFileList::mousePressEvent(QMouseEvent* event)
{
    QPoint point = event->position().toPoint();
    QModelIndex index = indexAt(point);
    fBandStart = point + Offset();
    fPressed = index;
    fPressedCell = visualRect(index);
    LookElsewhere();
    if (event->button() == Qt::LeftButton && ExpandMarkRect(index.row()).contains(point)) {
        SetExpanded(index.row(), !fFiles->IsExpanded(index.row()));
        return;
    }
    setDragEnabled(index.isValid() && (selectionModel()->isSelected(index) || OnPictureOrName(index.row(), point)));
    QAbstractItemView::mousePressEvent(event);
}

bool TFileList::OnPictureOrName(int row, QPoint point) const
{
    if (!ShowsColumns(fLayout.Style))
        return true;
    QRect cell = fLayout.CellRect(row).translated(-Offset());
    QRect name = NameRect(row);
    name.setWidth(std::min(name.width(), fontMetrics().horizontalAdvance(fFiles->Text(row, fcName)) + 4));
    return fLayout.Picture.translated(cell.topLeft() + QPoint(NameLeft() + IndentOf(row), 0)).contains(point)
        || name.contains(point);
}

void TFileList::mouseMoveEvent(QMouseEvent* event)
{
    // The hand is never quite still in a click.
    if (event->buttons() == Qt::LeftButton && state() == NoState
        && (event->pos() + Offset() - fBandStart).manhattanLength() < QApplication::startDragDistance())
        return;
    QAbstractItemView::mouseMoveEvent(event);
    // The base class selects only while the mouse is over an item.
    if (event->buttons() == Qt::LeftButton && !dragEnabled() && !IsEditing() && !indexAt(event->pos()).isValid()) {
        setState(DragSelectingState);
        setSelection(QRect(fBandStart - Offset(), event->pos()), selectionCommand({}, event));
    }
    if (state() == DragSelectingState) {
        QPoint point = event->position().toPoint() + Offset();
        fBand = QRect(std::min(fBandStart.x(), point.x()), std::min(fBandStart.y(), point.y()),
            std::abs(point.x() - fBandStart.x()) + 1, std::abs(point.y() - fBandStart.y()) + 1);
        viewport()->update();
    } else if (fHotTrack) {
        fHotRow = indexAt(event->position().toPoint());
        viewport()->update();
    }
}

// A click is for the item that was pressed, also when the rows have moved since.
void TFileList::mouseReleaseEvent(QMouseEvent* event)
{
    const bool hasMoved =
        state() == NoState && fPressedCell.contains(event->pos()) && visualRect(fPressed) != fPressedCell;
    const QPointF place = fPressed.isValid() ? visualRect(fPressed).center() : QPointF(-Offset() - QPoint(1, 1));
    QMouseEvent moved(event->type(), hasMoved ? place : event->position(), event->globalPosition(), event->button(),
        event->buttons(), event->modifiers(), event->pointingDevice());
    QAbstractItemView::mouseReleaseEvent(&moved);
    fBand = QRect();
    viewport()->update();
}

void TFileList::mouseDoubleClickEvent(QMouseEvent* event)
{
    QModelIndex index = indexAt(event->position().toPoint());
    if (ExpandMarkRect(index.row()).contains(event->position().toPoint()))
        mousePressEvent(event);
    else if (event->button() == Qt::LeftButton && index.isValid() && event->modifiers() == Qt::NoModifier
        && fPressed == index) // else another item has come under the mouse, which is only selected
        Open(index.row(), &TFileList::ItemDblClick);
    else
        QAbstractItemView::mouseDoubleClickEvent(event);
}

void TFileList::Open(int row, void (TFileList::*signal)(const QString&))
{
    QString path = PathAt(row);
    if (fFiles->Entry(row).IsFolder && fBrowser)
        fBrowser->BrowseTo(path);
    else
        Q_EMIT(this->*signal)(path);
}

void TFileList::setSelection(const QRect& area, QItemSelectionModel::SelectionFlags command)
{
    QItemSelection selection;
    const auto add = [&](int first, int last, const auto& isMeant) {
        for (int row = first; row <= last; ++row) {
            int end = row;
            while (end <= last && isMeant(end))
                ++end;
            if (end > row)
                selection.append(QItemSelectionRange(IndexOf(row), IndexOf(end - 1)));
            row = end;
        }
    };
    if (state() == DragSelectingState) {
        QPoint from = QPoint(std::min(area.left(), area.right()), std::min(area.top(), area.bottom())) + Offset();
        QPoint to = QPoint(std::max(area.left(), area.right()), std::max(area.top(), area.bottom())) + Offset();
        QRect band(from, to);
        auto [first, last] = fLayout.RowsIn(band);
        add(first, last, [&](int row) { return fLayout.CellRect(row).intersects(band); });
    } else {
        int to = fLayout.RowAt(area.bottomRight() + Offset());
        if (to < 0)
            return selectionModel()->select(selection, command);
        const bool isRange = command & QItemSelectionModel::Current;
        if (!isRange || !fAlone.isValid()) // Qt tells of the range's first item too, but some versions the wrong one
            fAlone = IndexOf(to);
        int from = fAlone.row();
        // What has arrived within a range that goes on stays out: it could be deleted before anybody has seen it.
        const auto isSelected = [this](int row) { return selectionModel()->isSelected(IndexOf(row)); };
        const bool goesOn = fRangeStart == IndexOf(from) && isSelected(from) && isSelected(fRangeEnd.row());
        const int first = std::min(from, fRangeEnd.row()), last = std::max(from, fRangeEnd.row());
        add(std::min(from, to), std::max(from, to),
            [&](int row) { return !goesOn || row < first || row > last || isSelected(row); });
        fRangeStart = IndexOf(from);
        fRangeEnd = IndexOf(to);
    }
    selectionModel()->select(selection, command);
}

// Where the list runs sideways, so does the wheel.
void TFileList::wheelEvent(QWheelEvent* event)
{
    LookElsewhere();
    if (fLayout.Sideways && event->angleDelta().x() == 0)
        QCoreApplication::sendEvent(horizontalScrollBar(), event);
    else
        QAbstractItemView::wheelEvent(event);
}

// What was still to be brought into sight no longer is.
void TFileList::LookElsewhere()
{
    fToCenter.clear();
    fShowCurrent = false;
}

// Keys

void TFileList::keyPressEvent(QKeyEvent* event)
{
    int row = currentIndex().row();
    LookElsewhere();
    if (event == QKeySequence::Copy) {
        CopySelected(*this);
    } else if ((event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) && !IsEditing()) {
        if (row >= 0 && selectionModel()->isSelected(currentIndex()))
            Open(row, &TFileList::ItemEnter);
    } else if (const int step = StepOf(*event); step != 0 && fHasLostCurrent) {
        SelectRow(Next(step));
    } else if (row == 0 && SelectedCount() == 0 && LeadsToFirst(*event)) {
        SelectRow(0); // it has the cursor already, so that moving would pass it over
    } else if (ShowsColumns(fLayout.Style) && (event->key() == Qt::Key_Left || event->key() == Qt::Key_Right)) {
        if (!ExpandByKey(event->key() == Qt::Key_Right))
            horizontalScrollBar()->triggerAction(event->key() == Qt::Key_Left ? QAbstractSlider::SliderSingleStepSub
                                                                              : QAbstractSlider::SliderSingleStepAdd);
    } else if (event->key() == Qt::Key_Backspace && fBrowser) {
        fBrowser->GoUp();
    } else {
        QAbstractItemView::keyPressEvent(event);
        if (row >= 0 && currentIndex().row() == row && MovesCursor(*event))
            SelectRow(row); // of many that are selected it leaves one, also where the way ends
    }
}

QModelIndex TFileList::moveCursor(CursorAction action, Qt::KeyboardModifiers)
{
    int last = Count() - 1;
    int row = currentIndex().row();
    if (last < 0)
        return {};
    if (row < 0)
        return IndexOf(action == MoveEnd ? last : 0);
    int along = 1; // to the next item on the same line
    int across = fLayout.PerLine; // to the same place on the next line
    bool film = fLayout.Style == elsFilmStrip;
    int right = fLayout.Sideways && !film ? across : along;
    int down = fLayout.Sideways || ShowsColumns(fLayout.Style) ? along : across;
    int lines = fLayout.Sideways ? viewport()->width() / fLayout.Stride.width()
                                 : viewport()->height() / fLayout.Stride.height();
    int page = std::max(1, lines - (ShowsColumns(fLayout.Style) ? 1 : 0)) * across;

    auto step = [&](int by) {
        int to = row + by;
        if (to < 0)
            return std::abs(by) == page ? row % across : row;
        if (to <= last)
            return to;
        // Down into a last line that is shorter ends on its last item.
        return row / across < last / across ? last : row;
    };
    switch (action) {
    case MoveUp:
        return IndexOf(step(-down));
    case MoveDown:
        return IndexOf(step(down));
    case MoveLeft:
        return ShowsColumns(fLayout.Style) ? IndexOf(row) : IndexOf(step(-right));
    case MoveRight:
        return ShowsColumns(fLayout.Style) ? IndexOf(row) : IndexOf(step(right));
    case MovePageUp:
        return IndexOf(step(-page));
    case MovePageDown:
        return IndexOf(step(page));
    case MoveHome:
        return IndexOf(0);
    case MoveEnd:
        return IndexOf(last);
    case MoveNext:
        return IndexOf(std::min(row + 1, last));
    case MovePrevious:
        return IndexOf(std::max(row - 1, 0));
    }
    return IndexOf(row);
}

// Selects the next file whose name begins with what is typed. One letter over and over goes through all that begin
// with it.
void TFileList::keyboardSearch(const QString& typed)
{
    if (Count() == 0 || typed.isEmpty())
        return;
    bool fresh = !fTypedAt.isValid() || fTypedAt.elapsed() > TypingPause;
    fTypedAt.start();
    fTyped = fresh ? typed : fTyped + typed;
    bool onSelected = selectionModel()->isSelected(currentIndex());
    int current = std::max(0, currentIndex().row());
    int row = RowBeginningWith(fTyped, current + (fresh && onSelected ? 1 : 0));
    if (row < 0 && fTyped.count(fTyped[0], Qt::CaseInsensitive) == fTyped.size())
        row = RowBeginningWith(fTyped.left(1), current + 1);
    SelectRow(row);
}

int TFileList::RowBeginningWith(const QString& text, int from) const
{
    for (int i = 0; i < Count(); ++i) {
        int row = (from + i) % Count();
        if (Composed(fFiles->Entry(row).Name).startsWith(text, Qt::CaseInsensitive))
            return row;
    }
    return -1;
}

// Editing

bool TFileList::edit(const QModelIndex& index, EditTrigger trigger, QEvent* event)
{
    bool wasEditing = IsEditing();
    bool editing = QAbstractItemView::edit(index, trigger, event);
    if (editing && !wasEditing && state() == EditingState) {
        TNameDelegate::SelectBaseName(indexWidget(index), fFiles->Entry(index.row()).IsFolder);
        fEdited = index;
        Q_EMIT Editing();
    }
    return editing;
}

void TFileList::closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint)
{
    fEdited = QPersistentModelIndex(); // first: Tab goes on with the next name in there
    QAbstractItemView::closeEditor(editor, hint);
    if (hint == QAbstractItemDelegate::RevertModelCache)
        Q_EMIT EditCancelled();
    else
        Q_EMIT Edited();
}

// The file whose name was being typed has gone: the rest of the name is no command, until the hands rest.
bool TFileList::TypesIntoNothing()
{
    if (!fEditedAndGone.isValid())
        return false;
    if (fEditedAndGone.restart() < TypingPause)
        return true;
    fEditedAndGone.invalidate();
    return false;
}

bool TFileList::event(QEvent* event)
{
    const bool isKey = event->type() == QEvent::ShortcutOverride || event->type() == QEvent::KeyPress;
    if (isKey && TypesIntoNothing()) {
        event->accept(); // neither a command nor a step, as Tab would be
        return true;
    }
    const bool handled = QAbstractItemView::event(event);
    if (event->type() == QEvent::FocusIn)
        QMetaObject::invokeMethod(
            this, [this] { TellFocusedFile(*this); }, Qt::QueuedConnection); // after the list
    return handled;
}

// Drag and drop

void TFileList::startDrag(Qt::DropActions actions)
{
    MovedFiles().BeginCommand();
    QModelIndexList indexes = selectedIndexes();
    if (indexes.isEmpty())
        return;
    auto* drag = new QDrag(this);
    drag->setMimeData(fFiles->mimeData(indexes));
    drag->setPixmap(DragPicture(int(indexes.size())));
    drag->setHotSpot({ -8, -8 });
    const QStringList paths = SelectedPaths();
    // Whoever takes the files moves them himself; the list sees it from the folder.
    if (DragFiles(*drag, actions) == Qt::MoveAction)
        GoOnAfter(paths);
}

QPixmap TFileList::DragPicture(int count) const
{
    constexpr int Size = 64;
    int row = std::max(0, currentIndex().row());
    QPixmap picture(QSize(Size, Size) * devicePixelRatioF());
    picture.setDevicePixelRatio(devicePixelRatioF());
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    PaintPicture(painter, row, QRect(0, 0, Size, Size));
    if (count > 1) {
        QString text = QString::number(count);
        QRect badge(0, 0, fontMetrics().horizontalAdvance(text) + 12, fontMetrics().height() + 4);
        badge.moveBottomRight({ Size - 1, Size - 1 });
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(palette().highlight());
        painter.drawRoundedRect(badge, 6, 6);
        painter.setPen(palette().highlightedText().color());
        painter.drawText(badge, Qt::AlignCenter, text);
    }
    return picture;
}

// The folder that looks as if it would take the files, whatever lies under the mouse by now. Empty when it has gone.
QString TFileList::DropFolder() const
{
    if (fDropsIntoRow)
        return PathAt(fDropRow.row());
    return fFiles ? fFiles->Folder() : QString();
}

void TFileList::SetDropTarget(const QDropEvent& event)
{
    const QPoint point = event.position().toPoint(), place = point + Offset();
    if (std::exchange(fDropPlace, place) == place) // and a key was pressed: other rows may have come
        return;
    const QModelIndex index = indexAt(point);
    fDropsIntoRow = index.isValid() && fFiles->Entry(index.row()).IsFolder;
    fDropRow = fDropsIntoRow ? index : QModelIndex();
    viewport()->update();
}

void TFileList::dragEnterEvent(QDragEnterEvent* event)
{
    fDropPlace.reset();
    SetDropTarget(*event);
    if (event->mimeData()->hasUrls())
        event->acceptProposedAction();
}

void TFileList::dragMoveEvent(QDragMoveEvent* event)
{
    QAbstractItemView::dragMoveEvent(event); // scrolls at the edges
    SetDropTarget(*event);
    bool useful = event->mimeData()->hasUrls() && !DropFolder().isEmpty() && (event->source() != this || fDropsIntoRow)
        && !(event->source() == this && selectionModel()->isSelected(fDropRow));
    if (useful)
        event->acceptProposedAction();
    else
        event->ignore();
}

void TFileList::dragLeaveEvent(QDragLeaveEvent* event)
{
    QAbstractItemView::dragLeaveEvent(event);
    fDropRow = QPersistentModelIndex();
    viewport()->update();
}

void TFileList::dropEvent(QDropEvent* event)
{
    const QString folder = DropFolder();
    fDropRow = QPersistentModelIndex();
    viewport()->update();
    AcceptFiles(viewport(), *event, folder);
    setState(NoState);
}
