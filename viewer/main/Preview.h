// The picture beside the file list, with its tool bar.
#pragma once

#include "suite/picture/ZoomCommands.h"

#include <QElapsedTimer>
#include <QTimer>
#include <QWidget>

class QSlider;
class QToolBar;

class TPreview : public QWidget
{
    Q_OBJECT
public:
    explicit TPreview(QWidget* parent = nullptr);

    TPictureOptions Options;
    void ApplyOptions();

    void Load(const QString& path); // blank when it is no picture
    void Blank();
    bool IsEmpty() const;
    QString Path() const { return fPath; } // of the picture that is shown
    void DecodeAhead(const QStringList& paths); // the likeliest first

    QString PictureText() const; // " -  (4000 x 3000) - 1:4 @ 66  %"
    QString LoadTime() const { return fLoadTime; }

    TZidarUdView& Image1() { return *fImage1; }
    TZoomCommands& Zoom() { return *fZoom; }
    QToolBar& ToolBar4() { return *fToolBar; }
    QSlider& GaugeBar1() { return *fSlider; }

    void RotateCW() { Rotate(270); }
    void RotateCCW() { Rotate(90); }
    void RotatebyEXIFOrientation();

    bool eventFilter(QObject* object, QEvent* event) override;

Q_SIGNALS:
    void StatusChanged(); // picture, zoom or load time

private:
    TPictureWish WishFor(const QString& path) const;
    void Turn(const std::function<void()>& turn);
    void Rotate(int degrees);
    void ShowTime(const QElapsedTimer& clock);

    QToolBar* fToolBar;
    TZidarUdView* fImage1;
    QSlider* fSlider;
    TZoomCommands* fZoom;
    QString fPath;
    QSize fLoadedFor; // in pixels of the screen
    QTimer fGrown;
    QString fError;
    QString fLoadTime;
};
