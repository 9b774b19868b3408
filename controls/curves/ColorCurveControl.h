// The tone curves of an image over its histogram. The left mouse button adds and moves points, the right one removes
// them. By keyboard, + and - choose a point, the arrows move it, and Insert and Delete add one behind it and remove it.
#pragma once

#include "imaging/drawing/Shapes.h"
#include "imaging/processing/tone/ColorCurve.h"
#include "platform/ColorText.h"

#include <QPointer>
#include <QWidget>

class TZidarUdView;

// Values of these two are added up.
enum TIECurveDisplayOption : uint8_t {
    coBorder = 1,
    coFrame = 2,
    coHistogram = 4,
    coDiagonal = 8,
    coGuidelines = 16,
    coCursorSight = 32
};
enum TIECurveEditingOption : uint8_t {
    cePointAddition = 1,
    cePointRemoval = 2,
    cePointAdjustment = 4, // up and down
    cePointMovement = 8 // sideways
};
enum TIECurveEditType : uint8_t { ctPointSelected, ctPointAdded, ctPointRemoved, ctPointMoved };
enum TIEErrorAction : uint8_t { ieeaSilent, ieeaBeep, ieeaVerbose };

class TIEColorCurve : public QWidget
{
    Q_OBJECT
public:
    explicit TIEColorCurve(QWidget* parent = nullptr);
    QSize sizeHint() const override { return { 272, 272 }; }

    // ---- The curves. Points are added to and deleted from the channel that is shown.
    const TIEColorCurves& Curves() const { return fCurves; }
    void SetCurves(const TIEColorCurves& curves);
    TIECurveChannel Channel() const { return fChannel; }
    void SetChannel(TIECurveChannel channel);
    QPoint GetCurvePoint(TIECurveChannel channel, int index) const { return fCurves.GetCurvePoint(channel, index); }
    int GetCurvePointCount(TIECurveChannel channel) const { return fCurves.GetCurvePointCount(channel); }
    bool CurveSpecified() const { return fCurves.CurveSpecified(); }
    bool CurveChanged() const { return fChanged; } // since the source was given

    void ResetChannelCurve(TIECurveChannel channel);
    void ResetAllCurves() { SetCurves({}); }
    int AddCurvePoint(QPoint point); // answers its index; -1 when refused
    void DeleteCurvePoint(int index);

    // Failures raise EIEException and leave the curves as they were.
    void ReadCurveFromStr(const QString& text);
    QString WriteCurveToStr() const { return fCurves.WriteCurveToStr(); }
    void LoadCurveFromFile(const QString& acvFileName);
    void SaveCurveToFile(const QString& acvFileName) const { fCurves.SaveCurveToFile(acvFileName); }

    // ---- The image
    void AssignSource(const TIEBitmap& source); // is copied
    void Clear() { AssignSource({}); }
    void ApplyCurve(TIEBitmap& bitmap) const; // an empty one first becomes the source
    TZidarUdView* PreviewZidarUdView() const;
    void SetPreviewZidarUdView(TZidarUdView* view); // shows the source with the curves
    bool PreviewFullSize() const { return fPreviewFullSize; }
    void SetPreviewFullSize(bool fullSize); // else no larger than the view

    // ---- The look. What is set without a function shows after Update.
    void Update();
    uint8_t DisplayOptions() const { return fDisplayOptions; }
    void SetDisplayOptions(uint8_t options);
    int Margin() const { return fMargin; }
    void SetMargin(int margin);
    bool ParentColor = true; // the margin isn't filled
    TColor Color = clBtnFace, BackgroundColor = clWhite, BorderColor = clWindowText, FrameColor = 0x808080;
    TColor GuidelineColor = 0xEEEEEE, SightColor = 0xC0C0C0, CurveColor = clBlack, PointColor = clBlack;
    TColor PointFill = clWhite; // clNone: hollow
    int PointSize = 8;
    TIEShape PointShape = iesRectangle;
    int HistogramHeight = 90; // percent
    bool CutHistogramPeaks = false;

    uint8_t EditingOptions = cePointAddition | cePointRemoval | cePointAdjustment | cePointMovement;
    TIEErrorAction ErrorAction = ieeaBeep; // how a refused edit is told

    QPointF PlaceOf(QPoint point) const; // of a point of the curve in the control
    QPoint PointAt(QPointF place) const;

Q_SIGNALS:
    void Change();
    void CurveEdit(TIECurveEditType type, int index);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void SelectPoint(int index);
    void MoveSelectedPoint(QPoint to);
    void RemoveSelectedPoint();

    QRectF Plot() const;
    void CurvesChanged();
    void Refuse(const QString& text);
    void MakePreview();
    void ShowPreview();
    void PaintBackground(QPainter& painter) const;
    void PaintCurve(QPainter& painter) const;

    TIEColorCurves fCurves;
    TIECurveChannel fChannel = ieccRGB;
    int fSelectedPoint = -1;
    bool fChanged = false;
    uint8_t fDisplayOptions = coFrame | coHistogram | coDiagonal | coGuidelines | coCursorSight;
    int fMargin = 8;
    QPointF fMousePos = { -1, -1 };

    TIEBitmap fBitmap, fPreviewBitmap;
    TIECurveHistograms fHistograms = {};
    QPointer<QWidget> fPreviewZidarUdView;
    bool fPreviewFullSize = false;
};
