#include "suite/picture/PictureOptions.h"

#include "controls/imageview/ImageView.h"
#include "suite/options/OptionsWindow.h"

TPictureWish TPictureOptions::WishFor(const QString& path, QSize screenPixels) const
{
    return { .Path = path,
        .Size = screenPixels,
        .JpegScale = TIOJPEGScale(JpegScale.Value()),
        .Upright = RotatebyEXIFOrientation,
        .InShape = true };
}

void TPictureOptions::ApplyTo(TZidarUdView& view) const
{
    constexpr int Smoothness = 10;
    const bool selectionZoom = MouseInteract == miopSelectionZoom;
    const uint32_t interact = (selectionZoom ? miSelectZoom : miScroll) | (SmoothScroll ? miMovingScroll : 0u);
    if (view.ZoomFilter() != ZoomFilter)
        view.SetZoomFilter(TResampleFilter(ZoomFilter.Value()));
    view.SetDelayZoomFilter(DelayedFiltering);
    view.SmoothScrollValue = SmoothScroll ? Smoothness : 0;
    if (view.MouseInteractGeneral() != interact)
        view.SetMouseInteractGeneral(interact);
    if (selectionZoom)
        view.Deselect();
    view.MouseWheelParams.Action = iemwNone; // the commands decide
}

void TPictureOptions::AddGroupsTo(TOptionsWindow& window)
{
    window.AddGroup(tr("Picture"))
        .Add(JpegScale, ZoomFilter, DelayedFiltering, RotatebyEXIFOrientation, AutoFitSmallImages);
    window.AddGroup(tr("Mouse")).Add(MouseWheel, MouseInteract, QuickZoomLevel, CenterImagewithQuickZoom, SmoothScroll);
}
