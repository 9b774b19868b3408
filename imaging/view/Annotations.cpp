// Annotations to and from the layers of a view.
#include "imaging/bitmap/Exception.h"
#include "imaging/io/annotations/ImagingAnnot.h"
#include "imaging/io/annotations/ZidarUdAnnot.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/view/MarkLayers.h"
#include "imaging/view/View.h"
#include "platform/Streams.h"

namespace {

TIEView& ViewOf(TIEView* given, const TIOParams* parent, const char* role)
{
    if (!given && parent && parent->ZidarUdAnnot->AttachedView)
        given = dynamic_cast<TIEView*>(parent->ZidarUdAnnot->AttachedView());
    if (!given)
        throw EIEException(std::string(role) + " not a TZidarUdView");
    return *given;
}

template <typename Annotations> void Draw(const Annotations& annotations, TIEBitmap& dest, bool antialias)
{
    TIEView view;
    // The page; its pixels are in place already.
    IECheckMemory(view.CurrentBitmap().Allocate(dest.Width(), dest.Height(), ie1g) || dest.IsEmpty());
    view.Layer(0).Visible = false;
    annotations.CopyToTZidarUdView(&view);
    for (const auto& layer : view.Layers())
        layer->AntiAlias = antialias;
    view.LayersDrawTo(dest);
    dest.Changed();
}

} // namespace

void TIEImagingAnnot::CopyToTZidarUdView(TIEView* dest) const
{
    TIEView& view = ViewOf(dest, Parent, "Dest");
    for (const TIEImagingObject& mark : Objects)
        if (std::unique_ptr<TIELayer> layer = IELayerOfMark(mark))
            view.LayersAdd(std::move(layer), false);
    view.Update();
}

void TIEImagingAnnot::CopyFromTZidarUdView(TIEView* source)
{
    TIEView& view = ViewOf(source, Parent, "Source");
    Clear();
    for (int i = 1; i < view.LayersCount(); ++i)
        if (std::optional<TIEImagingObject> mark = IEMarkOfLayer(view.Layer(i)))
            Objects.push_back(std::move(*mark));
}

void TIEImagingAnnot::DrawToBitmap(TIEBitmap& dest, bool antialias) const
{
    Draw(*this, dest, antialias);
}

void TIEZidarUdAnnot::CopyToTZidarUdView(TIEView* dest) const
{
    TIEView& view = ViewOf(dest, Parent, "Dest");
    CheckHoldsLayers();
    TIEBlockStream stream(fData);
    if (!IsEmpty() && !view.LayersLoadFromStream(stream, true))
        throw EIEException("File stream is corrupt");
}

// Layer 0 is the image that they are stored with.
void TIEZidarUdAnnot::CopyFromTZidarUdView(TIEView* source)
{
    const TIEView& view = ViewOf(source, Parent, "Source");
    Clear();
    fDEReduObjects = false;
    TIEMemoryStream stream;
    constexpr bool SelectedOnly = false, ExcludeLayer0 = true;
    if (view.LayersCount() > 1)
        view.LayersSaveToStream(stream, -1, SelectedOnly, ExcludeLayer0);
    if (stream.size() > MaxDataSize)
        throw EIEException("Annotation block too large");
    fData = stream.data();
}

void TIEZidarUdAnnot::DrawToBitmap(TIEBitmap& dest, bool antialias) const
{
    Draw(*this, dest, antialias);
}
