// One of the two pictures of the previews dialog. The wheel zooms, dragging scrolls, a double click goes to 100 % and
// back.
#pragma once

#include "controls/imageview/DisplayPicture.h"
#include "controls/imageview/ImageView.h"
#include "imaging/processing/effects/EffectControls.h"

#include <QWidget>

class QSinglePointEvent;

// A bitmap with its reduced copies. It may be made on any thread.
struct TShownPicture
{
    explicit TShownPicture(std::shared_ptr<const TIEBitmap> bitmap, double expectedScale = 1);

    std::shared_ptr<const TIEBitmap> Bitmap;
    TIEDisplayPicture Display;
};

// What panes have in common, whatever their pictures' sizes.
struct TPanePlace
{
    double Zoom = 0; // percent; 0: the whole picture is in sight
    QPointF Middle = { 0.5, 0.5 }; // in fractions of the picture
};

class TPreviewPane : public QWidget
{
    Q_OBJECT
public:
    explicit TPreviewPane(QWidget* parent = nullptr);
    QSize minimumSizeHint() const override { return { 120, 90 }; }

    void SetPicture(std::shared_ptr<TShownPicture> picture);
    void SetDraft(QImage draft, const QRect& place, QSize pictureSize); // covers that part until the next picture
    void SetMessage(const QString& message); // in place of both
    void SetProgress(int percent); // a line along the top; below 0: none

    void SetPlace(const TPanePlace& place);
    void ZoomTo(double percent); // as the user does; 0: the whole picture
    const TIEViewGeometry& Geometry() const { return fGeometry; }
    QRect VisibleRect() const; // of the picture

    TColor Background = clBlack;
    TIEMouseWheelParams MouseWheelParams;
    // With this the left button works on the picture, and only the others scroll.
    void SetTool(bool used);
    std::function<void(QPainter& painter)> PaintMarks; // in the picture's pixels

Q_SIGNALS:
    void PlaceChange(const TPanePlace& place); // by the user
    void Resized();
    void ToolBegin();
    void ToolDrag(const TEffectDrag& drag); // from the press on

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    QPointF OnScreen(const QSinglePointEvent& event) const;
    QPoint InPicture(const QSinglePointEvent& event) const;
    void SetPictureSize(QSize size);
    void ZoomAt(QPointF point, double percent);
    void TellPlace();
    void PaintPicture(QPainter& painter);

    TIEViewGeometry fGeometry; // in pixels of the screen
    TPanePlace fPlace;
    std::shared_ptr<TShownPicture> fPicture;
    QImage fDraft;
    QRect fDraftPlace;
    QString fMessage;
    int fProgress = -1;
    bool fTool = false;
    QPoint fToolStart;
    QPointF fScrollStart; // the mouse's place in the zoomed picture
};
