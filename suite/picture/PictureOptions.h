// The options that every view of pictures has alike, each its own set.
#pragma once

#include "controls/imageview/PictureLoader.h"
#include "imaging/bitmap/ResampleFilter.h"
#include "suite/options/Options.h"

class TOptionsWindow;
class TZidarUdView;

enum TMouseInteractOption : uint8_t { miopScroll, miopQuickZoom, miopSelectionZoom };
enum TMouseWheelOption : uint8_t { mwopZoom, mwopNextPreviousImage };

struct TPictureOptions : TOptionGroup
{
    using TOptionGroup::TOptionGroup;

    TListOption ZoomFilter { this, "ZoomFilter", tr("Zoom Filter:"), rfFastLinear,
        { "None", "Triangle", "Hermite", "Bell", "BSpline", "Lanczos3", "Mitchell", "Nearest", "Linear", "FastLinear",
            "BiLinear", "BiCubic", "ProjectBW", "ProjectWB" } };
    TCheckOption DelayedFiltering { this, "DelayedFiltering", tr("Delayed Filtering"), true };
    TCheckOption SmoothScroll { this, "SmoothScroll", tr("Smooth Scroll"), false };
    TCheckOption RotatebyEXIFOrientation { this, "RotatebyEXIFOrientation", tr("Rotate by EXIF Orientation"), true };
    TListOption JpegScale { this, "JpegScale", tr("Size:"), ioJPEG_AUTOCALC,
        { tr("Auto (calculates image size)"), tr("Full (full size image)"), tr("Half (1/2 of the full size)"),
            tr("Quarter (1/4 of the full size)"), tr("Eighth (1/8 of the full size)") } };
    TCheckOption AutoFitSmallImages { this, "AutoFitSmallImages", tr("Auto Fit Small Images"), false };
    TListOption QuickZoomLevel { this, "QuickZoomLevel", tr("Quick Zoom At:"), 9,
        { "5", "10", "20", "30", "40", "50", "75", "100", "150", "200", "300", "400", "500", "600", "700", "800",
            "1600" } };
    TCheckOption CenterImagewithQuickZoom { this, "CenterImagewithQuickZoom", tr("Center Image with Quick Zoom"),
        false };
    TListOption MouseWheel { this, "MouseWheel", tr("Mouse Wheel:"), mwopZoom,
        { tr("Zoom"), tr("Next / Previous Image") } };
    TListOption MouseInteract { this, "MouseInteract", tr("Mouse Interact:"), miopScroll,
        { tr("Scroll"), tr("Quick Zoom"), tr("Selection Zoom") } };

    int QuickZoomPercent() const { return QuickZoomLevel.Items[QuickZoomLevel].toInt(); }
    TPictureWish WishFor(const QString& path, QSize screenPixels) const;
    void ApplyTo(TZidarUdView& view) const; // what the view does by itself
    void AddGroupsTo(TOptionsWindow& window); // on its newest page
};
