// All of a view's image in small, with a frame around the part that the view shows. Dragging moves that part, the
// wheel zooms it.
#pragma once

#include "controls/imageview/ImageView.h"

#include <QPointer>

class TIENavigator : public QWidget
{
public:
    explicit TIENavigator(QWidget* parent = nullptr);

    TZidarUdView* View() const { return fView; }
    void SetView(TZidarUdView* view); // or none
    void SetSelectionColors(TColor first, TColor second);
    QRectF Frame() const; // in this widget
    QSize sizeHint() const override { return { 260, 190 }; }
    QSize minimumSizeHint() const override { return { 80, 60 }; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    bool HasImage() const { return fView && !fView->IsEmpty(); }
    QTransform FromPage() const;
    void Forget();

    QPointer<TZidarUdView> fView;
    TIESelectionOutline fOutline;
    QImage fPicture;
    double fPictureScale = 0; // 0: to be drawn anew
    QTimer fFollow; // a brush doesn't wait for the small picture
    QPointF fGrabbed; // from the pointer to the frame's middle
};
