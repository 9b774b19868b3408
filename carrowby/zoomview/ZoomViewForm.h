// The shown picture in its full size, over the whole monitor.
#pragma once

#include <QDialog>

class QKeyEvent;
class TZidarUdView;

class TZoomViewForm : public QDialog
{
    Q_OBJECT
public:
    explicit TZoomViewForm(QWidget* parent);

    // The same picture again keeps its zoom and place.
    void Execute(const QString& path, bool upright, bool selectionZoom);

private:
    bool Load(const QString& path, bool upright);
    void ZidarUdView1KeyDown(QKeyEvent* event);

    TZidarUdView* fView;
    QString fZoomImageName;
};
