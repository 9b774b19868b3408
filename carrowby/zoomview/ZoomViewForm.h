// The shown picture in its full size, over the whole monitor.
#pragma once

#include "controls/imageview/PictureLoader.h"
#include "platform/FileId.h"

#include <QDialog>

class QKeyEvent;
class TZidarUdView;

class TZoomViewForm : public QDialog
{
    Q_OBJECT
public:
    explicit TZoomViewForm(QWidget* parent);

    // The same picture again keeps its zoom and place.
    void Execute(const TPictureWish& wish, bool selectionZoom);

private:
    struct TShown
    {
        TPictureWish Wish;
        TFileStamp Stamp;
        bool ManagesColors = false;
        bool operator==(const TShown&) const = default;
    };

    bool Load(const TShown& picture);
    void ZidarUdView1KeyDown(QKeyEvent* event);

    TZidarUdView* fView;
    TShown fShown;
};
