// Windows that cover a monitor with its frozen picture, on which the user shows what to capture. Places are pixels of
// that picture. Escape cancels.
#pragma once

#include <QDialog>
#include <QTimer>

class QLabel;
class TDesktop;

// A click with any button ends this one.
class TCaptureOverlay : public QDialog
{
public:
    TCaptureOverlay(TDesktop& desktop, QScreen& monitor);

    const QRect Monitor;
    const QImage Frozen; // null when the desktop has refused it
    bool ShowHint = true;

    void ShowInfo(const QString& text); // in the upper right corner, until F8
    bool Execute(); // false: cancelled
    QPoint Clicked() const { return fPointer; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

    virtual void Press(QPoint /*place*/) { }
    virtual void Move(QPoint /*place*/, bool /*isDragging*/) { }
    virtual bool EndsWith(Qt::MouseButton) const { return true; }
    virtual void Nudge(QPoint /*by*/) { }

    void ShowOutline(const QPolygon& outline, QColor dark); // of marching dashes
    void ShowSize(int first, int second);

    QPoint fPointer;

private:
    double Scale() const;
    QPoint PixelAt(const QMouseEvent& event) const;
    void UpdateOutline();

    TDesktop& fDesktop;
    QLabel *fInfo, *fHint;
    QPolygon fOutline;
    QColor fDark;
    int fPhase = 0;
    bool fWasPressed = false, fHasKeys = false;
    QTimer fTimer;
};

class TCaptureObjectForm : public TCaptureOverlay
{
public:
    TCaptureObjectForm(TDesktop& desktop, QScreen& monitor);
};

// A rectangle, which Enter confirms and the arrow keys move.
class TCaptureBandForm : public TCaptureOverlay
{
public:
    using TCaptureOverlay::TCaptureOverlay;

    QRect Band() const;
    QImage RectBitmap() const { return Band().isEmpty() ? QImage() : Frozen.copy(Band()); }

protected:
    bool EndsWith(Qt::MouseButton button) const override { return button == Qt::LeftButton; }
    void Nudge(QPoint by) override { SetBand(fFrom + by, fTo + by); }
    void SetBand(QPoint from, QPoint to);

    QPoint fFrom, fTo;
    QColor fDashes = Qt::black;
};

class TCaptureRectForm : public TCaptureBandForm
{
public:
    TCaptureRectForm(TDesktop& desktop, QScreen& monitor);

private:
    void Press(QPoint place) override;
    void Move(QPoint place, bool isDragging) override;
};

// A box of a given size that follows the pointer.
class TCaptureSpecificRectForm : public TCaptureBandForm
{
public:
    TCaptureSpecificRectForm(TDesktop& desktop, QScreen& monitor);

    void SetCaptureSize(QSize size) { SetBand(fFrom, fFrom + QPoint(size.width(), size.height())); }

private:
    void Press(QPoint place) override { Nudge(place - fFrom); }
    void Move(QPoint place, bool) override { Nudge(place - fFrom); }
};

class TCaptureFreehandForm : public TCaptureOverlay
{
public:
    TCaptureFreehandForm(TDesktop& desktop, QScreen& monitor);

    QImage CutOut() const; // white outside the outline

private:
    void Press(QPoint place) override { ShowSize(place.x(), place.y()); }
    void Move(QPoint place, bool isDragging) override;
    bool EndsWith(Qt::MouseButton button) const override { return button == Qt::LeftButton; }

    QPolygon fPoints;
};
