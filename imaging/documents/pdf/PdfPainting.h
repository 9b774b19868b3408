// Lets a painter draw on the current page of a PDF document, in points: outlines and text, in plain colours.
#pragma once

#include <QPaintDevice>

#include <memory>

class TIEPDFBuilder;

class TIEPDFPaintDevice : public QPaintDevice
{
public:
    TIEPDFPaintDevice(TIEPDFBuilder& builder, QSize pageSize);
    ~TIEPDFPaintDevice() override;

    QPaintEngine* paintEngine() const override { return fEngine.get(); }

protected:
    int metric(PaintDeviceMetric metric) const override;

private:
    std::unique_ptr<QPaintEngine> fEngine;
    QSize fPageSize;
};
