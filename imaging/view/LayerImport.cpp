// Drawings as layers of a view.
#include "imaging/bitmap/Rounding.h"
#include "imaging/documents/svg/SvgParams.h"
#include "imaging/documents/svg/SvgParser.h"
#include "imaging/io/hub/IO.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/view/View.h"

namespace {

void AllocatePage(TIEBitmap& page, const TIESVGParser& parser)
{
    if (IERound(std::min(parser.SvgWidth(), parser.SvgHeight())) >= 1
        && std::max(parser.SvgWidth(), parser.SvgHeight()) <= IESVGParams().MaxLayerSize)
        IECheckMemory(page.Allocate(IERound(parser.SvgWidth()), IERound(parser.SvgHeight()), ie24RGB,
            parser.SvgBackground() == clNone ? clWhite : parser.SvgBackground()));
}

} // namespace

int TIEView::LayersImport(const QString& fileName, QIODevice* stream, bool append, bool improveLayout)
{
    TIELayerList layers;
    int added = -1;
    IO().RunWork(ieftBeforeLoad, [&](TProgressRec& progress) {
        TIESVGParser parser(progress);
        parser.ProcessDefines = true;
        added = parser.ParseSVG(fileName, stream, layers);
        if (parser.SvgViewBox().isEmpty())
            return;
        if (!append) {
            ClearAll();
            AllocatePage(CurrentBitmap(), parser);
        }
        AppendLayers(std::move(layers));
        if (improveLayout)
            SetLayersCropped(true);
        LayersChanged();
        Update();
    });
    return added;
}
