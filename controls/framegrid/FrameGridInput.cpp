// Selecting frames, by the program and by the user, and playing them.
#include "controls/framegrid/FrameGrid.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScrollBar>

namespace {

constexpr int ShortestDelay = 10; // milliseconds

constexpr std::pair<Qt::Key, TIESeek> SeekKeys[] = { { Qt::Key_Left, iskLeft }, { Qt::Key_Right, iskRight },
    { Qt::Key_Up, iskUp }, { Qt::Key_Down, iskDown }, { Qt::Key_Home, iskFirst }, { Qt::Key_End, iskLast },
    { Qt::Key_PageUp, iskPagUp }, { Qt::Key_PageDown, iskPagDown } };

void Reveal(QScrollBar& bar, int start, int length)
{
    bar.setValue(std::min(start, std::max(bar.value(), start + length - bar.pageStep())));
}

} // namespace

void TZidarUdMView::Select(int current, std::vector<uint64_t> chosen)
{
    const bool isOther = fCurrent != IdOf(current) || fChosen != chosen;
    fCurrent = IdOf(current);
    fChosen = std::move(chosen);
    fChosenSet = QSet<uint64_t>(fChosen.begin(), fChosen.end());
    AttachEngine();
    if (!fPlaying)
        SetVisibleFrame(current);
    ScrollTo(current);
    viewport()->update();
    if (isOther)
        Q_EMIT SelectionChanged();
}

void TZidarUdMView::SetSelectedImage(int index)
{
    if (index != -1 && !Has(index))
        return;
    fAnchor = IdOf(index);
    Select(index, fAnchor ? std::vector { fAnchor } : std::vector<uint64_t>());
}

std::vector<int> TZidarUdMView::MultiSelectedImages() const
{
    QHash<uint64_t, int> places;
    for (int index = 0; index < ImageCount(); ++index)
        places.insert(IdOf(index), index);
    std::vector<int> indexes;
    for (const uint64_t id : fChosen)
        if (places.contains(id))
            indexes.push_back(places[id]);
    return indexes;
}

bool TZidarUdMView::IsSelected(int index) const
{
    return fChosenSet.contains(IdOf(index));
}

void TZidarUdMView::SelectAll()
{
    if (!EnableMultiSelect)
        return;
    std::vector<uint64_t> all;
    for (int index = 0; index < ImageCount(); ++index)
        all.push_back(IdOf(index));
    Select(std::max(SelectedImage(), 0), std::move(all));
}

int TZidarUdMView::IndexAfter(TIESeek where) const
{
    const int now = SelectedImage(), last = ImageCount() - 1;
    if (where == iskLast || last < 0)
        return last;
    if (where == iskFirst || now < 0)
        return 0;
    const bool isGrid = DisplayMode() == mdGrid;
    const int row = isGrid && fGridWidth != 0 ? fLayout.Columns : 1;
    const int inView =
        fGridWidth == 0 ? viewport()->width() / fLayout.Pitch.width() : viewport()->height() / fLayout.Pitch.height();
    const int page = isGrid ? row * std::max(inView, 1) : 1;
    if ((where == iskUp && now < row) || (where == iskDown && now / row == last / row))
        return now;
    const int steps[] = { -1, 1, -row, row, 0, 0, page, -page };
    return std::clamp(now + steps[where], 0, last);
}

void TZidarUdMView::SelectSeek(TIESeek where)
{
    SetSelectedImage(IndexAfter(where));
}

void TZidarUdMView::ScrollTo(int index)
{
    if (!Has(index) || DisplayMode() != mdGrid)
        return;
    Reveal(*horizontalScrollBar(), index % fLayout.Columns * fLayout.Pitch.width(), fLayout.Pitch.width());
    Reveal(*verticalScrollBar(), index / fLayout.Columns * fLayout.Pitch.height(), fLayout.Pitch.height());
}

// ---- The user

void TZidarUdMView::Choose(int index, Qt::KeyboardModifiers modifiers)
{
    const int anchor = IndexOf(fAnchor);
    std::vector<uint64_t> chosen;
    if (EnableMultiSelect && modifiers & Qt::ShiftModifier && anchor >= 0) {
        for (int step = 0; step <= std::abs(index - anchor); ++step)
            chosen.push_back(IdOf(index < anchor ? anchor - step : anchor + step));
        Select(index, chosen);
    } else if (EnableMultiSelect && modifiers & Qt::ControlModifier) {
        chosen = fChosen;
        fAnchor = IdOf(index);
        if (!std::erase(chosen, fAnchor))
            chosen.push_back(fAnchor);
        Select(chosen.empty() ? -1 : IndexOf(chosen.back()), chosen);
    } else {
        SetSelectedImage(index);
    }
    if (IsSelected(index))
        Q_EMIT ImageSelect(index);
}

void TZidarUdMView::mousePressEvent(QMouseEvent* event)
{
    const int index = ImageAtPos(event->pos());
    if (index >= 0 && (event->button() == Qt::LeftButton || (event->button() == Qt::RightButton && !IsSelected(index))))
        Choose(index, event->modifiers());
}

void TZidarUdMView::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (const int index = ImageAtPos(event->pos()); index >= 0 && event->button() == Qt::LeftButton)
        Q_EMIT ImageDblClick(index);
}

void TZidarUdMView::wheelEvent(QWheelEvent* event)
{
    if (verticalScrollBar()->maximum() == 0)
        QApplication::sendEvent(horizontalScrollBar(), event);
    else
        QAbstractScrollArea::wheelEvent(event);
}

void TZidarUdMView::keyPressEvent(QKeyEvent* event)
{
    const auto* seek = std::ranges::find(SeekKeys, event->key(), &std::pair<Qt::Key, TIESeek>::first);
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (seek != std::end(SeekKeys)) {
        if (const int index = IndexAfter(seek->second); index != SelectedImage())
            Choose(index, event->modifiers() & Qt::ShiftModifier);
    } else if (EnableMultiSelect && event->matches(QKeySequence::SelectAll)) {
        SelectAll();
    } else {
        event->ignore(); // the window has its uses for keys too
        if (isEnter && fCurrent)
            Q_EMIT ImageDblClick(SelectedImage());
        else if (event->text().size() == 1 && event->text().front().isPrint())
            Q_EMIT KeyPress(event->text().front());
    }
}

// ---- One frame at a time

void TZidarUdMView::SetDisplayMode(TIEMDisplayMode mode)
{
    fDisplayMode = mode;
    Arrange();
    ScrollTo(SelectedImage());
}

void TZidarUdMView::SetVisibleFrame(int index)
{
    if (!Has(index))
        return;
    fVisibleFrame = index;
    if (fPlaying) {
        fPlayTimer.start(std::max(ImageDelayTime(index), ShortestDelay));
        Q_EMIT PlayFrame(index);
    }
    viewport()->update();
}

void TZidarUdMView::SetPlaying(bool playing)
{
    if (playing == fPlaying || (playing && ImageCount() == 0))
        return;
    fPlaying = playing;
    fPlayTimer.stop();
    SetDisplayMode(fDisplayMode);
    SetVisibleFrame(std::max(SelectedImage(), 0));
}

void TZidarUdMView::PlayNext()
{
    if (ImageCount() == 0)
        return SetPlaying(false);
    const int next = (VisibleFrame() + 1) % ImageCount();
    if (fThumbnails.Busy() && !fThumbnails.Find(IdOf(next)) && isVisible())
        fPlayTimer.start(ShortestDelay); // rather late than blank
    else
        SetVisibleFrame(next);
}
