// Where an image lies in a view: zoom, fitting and scrolling. Everything is in pixels of the screen.
#pragma once

#include <QPoint>
#include <QRect>
#include <QSize>

#include <optional>

// Where a view stands in another image as it does in one: at the same edge, or as far from it. `most` is how far each
// can be scrolled; where there was nothing to scroll it is the middle.
QPoint IESamePlace(QPoint place, QPoint most, QPoint otherMost);

// How large an image is shown. Whoever draws it counts in these whole pixels.
QSize IEShownSize(QSize image, double scale);

class TIEViewGeometry
{
public:
    enum TMode : uint8_t {
        Free, // the zoom that was set
        Shrink, // fitted when larger than the view, else 100 %
        Fill // fitted in any case
    };

    TMode Mode() const { return fMode; }
    double Zoom() const { return fZoom; } // percent
    double Scale() const { return fZoom / 100; }
    double FittedZoom(bool enlarge) const; // of an image that isn't empty, in a view that isn't
    QSize ViewSize() const { return fView; }
    QSize ImageSize() const { return fImage; }

    void SetImageSize(QSize size); // shows the same place of it
    void SetViewSize(QSize size);
    void SetMode(TMode mode); // Free: keeps the present zoom
    void ZoomAt(QPointF point, double percent); // keeps the image under the point; the mode becomes Free
    void CenterOn(QPointF imagePoint);
    void ScrollTo(QPoint place); // of the view in the zoomed image
    QPoint Place() const { return fPlace; }

    QSize ShownSize() const { return IEShownSize(fImage, Scale()); }
    QRect ShownRect() const; // in the view; an image smaller than the view is in its middle
    QPoint MaxPlace() const; // 0 where there is nothing to scroll
    QPointF ToImage(QPointF point) const;
    QPointF FromImage(QPointF point) const;

private:
    void Adapt(); // after the image, the view or the mode changed
    QPointF KeptAt(QPointF point) const; // of the image

    QSize fImage;
    QSize fView;
    TMode fMode = Free;
    double fZoom = 100;
    QPoint fPlace;

    struct TAim
    {
        QPointF Point, Image;
    };
    // Of the last change of zoom or view: at an edge, or in whole pixels, that place can't stay there, but the next
    // change may bring it back.
    std::optional<TAim> fAim;
};
