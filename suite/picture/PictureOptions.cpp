#include "suite/picture/PictureOptions.h"

void TPictureOptions::ApplyTo(TZidarUdView& view) const
{
    constexpr int Smoothness = 10;
    const bool selectionZoom = MouseInteract == miopSelectionZoom;
    const uint32_t interact = (selectionZoom ? miSelectZoom : miScroll) | (SmoothScroll ? miMovingScroll : 0u);
    if (view.ZoomFilter() != ZoomFilter)
        view.SetZoomFilter(ZoomFilter);
    view.SetDelayZoomFilter(DelayedFiltering);
    view.SmoothScrollValue = SmoothScroll ? Smoothness : 0;
    if (view.MouseInteractGeneral() != interact)
        view.SetMouseInteractGeneral(interact);
    if (selectionZoom)
        view.Deselect();
    view.MouseWheelParams.Action = iemwNone; // the commands decide
}
