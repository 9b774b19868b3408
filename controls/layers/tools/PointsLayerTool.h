// Layers that are made of points. A click sets one, and so does the end of a drag; Shift keeps to steps of the angle.
// Backspace takes the last point back, Esc all of them.
#pragma once

#include "controls/layers/tools/NewLayerTool.h"

class TIEPointsLayerTool : public TIENewLayerTool
{
public:
    TIEPointsLayerTool(TZidarUdView& view, TIELayerKind kind, size_t count)
        : TIENewLayerTool(view)
        , fKind(kind)
        , fCount(count)
    { }

    void Hover(const TIEPointer& at) override;
    bool DoubleClick(const TIEPointer& at) override;
    bool WantsKey(const QKeyEvent& event) const override;
    void Key(const QKeyEvent& event) override;

protected:
    virtual void Shape(TIEDPointArray points) = 0; // the draft; there are at least two
    void Begin(const TIEPointer& at) override;
    void Draw(const TIEPointer& at) override;
    void End(const TIEPointer& at) override;
    void AddPoint(const TIEPointer& at);
    void Finish();

    TIEDPointArray fPoints;

private:
    QPointF Next(const TIEPointer& at) const;

    TIELayerKind fKind;
    size_t fCount; // 0: any, from two on
};

class TIELineLayerTool : public TIEPointsLayerTool
{
public:
    explicit TIELineLayerTool(TZidarUdView& view)
        : TIEPointsLayerTool(view, ielkLine, 2)
    { }

private:
    void Shape(TIEDPointArray points) override;
};

// The end of one leg, the vertex, the end of the other.
class TIEAngleLayerTool : public TIEPointsLayerTool
{
public:
    explicit TIEAngleLayerTool(TZidarUdView& view)
        : TIEPointsLayerTool(view, ielkAngle, 3)
    { }

private:
    void Shape(TIEDPointArray points) override;
};

// A double click or Enter ends it, a click on its first point closes it.
class TIEPolylineLayerTool : public TIEPointsLayerTool
{
public:
    explicit TIEPolylineLayerTool(TZidarUdView& view)
        : TIEPointsLayerTool(view, ielkPolyline, 0)
    { }
    void Paint(QPainter& painter) const override;

private:
    uint32_t Allowed() const override;
    void Shape(TIEDPointArray points) override;
    void Draw(const TIEPointer& at) override;
    void End(const TIEPointer& at) override;
    bool IsFreehand() const;
    bool Closes(const TIEPointer& at) const;
};
