// The histogram of a picture.
#pragma once

#include "imaging/processing/analysis/Histogram.h"

#include <QWidget>

class QComboBox;

enum THistogramStyle : uint8_t { hsBars, hsLines, hsFilledLines };
constexpr THistogramKind AllHistogramChannels = hkGray | hkRed | hkGreen | hkBlue;

// Its colours follow the style.
class THistogramBox : public QWidget
{
    Q_OBJECT
public:
    explicit THistogramBox(QWidget* parent = nullptr);

    static TIEHistogram Count(const TIEBitmap& bitmap); // 256 levels of any format; on any thread
    void SetHistogram(TIEHistogram histogram);
    void SetBitmap(const TIEBitmap& bitmap) { SetHistogram(Count(bitmap)); }
    const TIEHistogram& Histogram() const { return fHistogram; }

    THistogramKind HistogramKind() const { return fKind; }
    void SetHistogramKind(THistogramKind kind);
    THistogramStyle HistogramStyle() const { return fStyle; }
    void SetHistogramStyle(THistogramStyle style);

    QSize sizeHint() const override { return { 400, 180 }; }
    QSize minimumSizeHint() const override { return { 140, 80 }; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QRectF PaintScales(QPainter& painter, uint32_t most) const; // answers the room that is left

    TIEHistogram fHistogram;
    THistogramKind fKind = AllHistogramChannels;
    THistogramStyle fStyle = hsLines;
};

// The box under its lists "Channel:" and "Style:".
class THistogramPane : public QWidget
{
    Q_OBJECT
public:
    explicit THistogramPane(QWidget* parent = nullptr);

    THistogramBox& Box() const { return *fBox; }
    void Reset(); // to "All" and "Lines"

private:
    THistogramBox* fBox;
    QComboBox* fChannelComboBox;
    QComboBox* fStyleComboBox;
};
