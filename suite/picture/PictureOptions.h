// The options that the preview and the full view have alike, each its own set.
#pragma once

#include "controls/imageview/ImageView.h"
#include "controls/imageview/PictureLoader.h"

enum TMouseInteractOption : uint8_t { miopScroll, miopQuickZoom, miopSelectionZoom };
enum TMouseWheelOption : uint8_t { mwopZoom, mwopNextPreviousImage };

struct TPictureOptions
{
    TResampleFilter ZoomFilter = rfFastLinear;
    bool DelayedFiltering = true;
    bool SmoothScroll = false;
    bool RotatebyEXIFOrientation = false;
    TIOJPEGScale JpegScale = ioJPEG_AUTOCALC;
    bool AutoFitSmallImages = false;
    int QuickZoomLevel = 200; // percent
    bool CenterImagewithQuickZoom = false;
    TMouseWheelOption MouseWheel = mwopZoom;
    TMouseInteractOption MouseInteract = miopScroll;

    void ApplyTo(TZidarUdView& view) const; // what the view does by itself
    TPictureWish WishFor(const QString& path, QSize screenPixels) const
    {
        return { path, screenPixels, JpegScale, RotatebyEXIFOrientation };
    }
};
