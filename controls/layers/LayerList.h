// The layers of a view, the topmost first: thumbnail, name, size and place, and buttons for visibility and lock. Its
// selection is the view's; dragging a row changes the order, a double click opens the properties.
#pragma once

#include <QListWidget>
#include <QPointer>
#include <QTimer>

class TZidarUdView;

class TIELayerMView : public QListWidget
{
public:
    enum TButton : uint8_t { Eye, Lock };

    explicit TIELayerMView(QWidget* parent = nullptr);

    void AttachTo(TZidarUdView* view); // nullptr: none
    QRect ButtonRect(int layer, TButton button) const;
    void MoveSelected(int beforeRow);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    int Mirrored(int rowOrLayer) const { return count() - 1 - rowOrLayer; }
    bool IsInStep() const;
    bool PressButton(QPoint at);
    void FollowView();
    void DrawThumbnails();
    void SelectInView();

    QPointer<TZidarUdView> fView;
    QTimer fThumbnails; // they wait for a pause in the work
    bool fIsFollowing = false;
    bool fIsOnButton = false;
};
