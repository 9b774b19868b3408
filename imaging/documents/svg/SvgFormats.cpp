#include "imaging/bitmap/Rounding.h"
#include "imaging/documents/svg/SvgParser.h"
#include "imaging/documents/svg/SvgWriter.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"

namespace {

void Import(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, const TIEImportSize& size,
    bool paramsOnly)
{
    TIESVGParser parser(progress);
    parser.ProcessDefines = true;
    const bool isRead = parser.ParseSVG(params.Filename, &stream, bitmap, size.Width, size.Height, size.MaintainAR,
        params.NativePixelFormat, paramsOnly);
    if (!isRead && bitmap.IsEmpty())
        return;
    params.Width = params.OriginalWidth = IERound(parser.SvgWidth());
    params.Height = params.OriginalHeight = IERound(parser.SvgHeight());
    params.SetBitDepthFromPixelFormat(ie32RGB);
    params.SVG_TagCount = parser.SvgTagCount();
    params.SVG_Title = parser.SvgTitle();
    params.ImageCount = 1;
    params.UpdateDpi(dpiResetToDefault);
}

void ReadSVGStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const bool isScaled = params.AutoScaleImport || params.Filename.isEmpty(); // a stream always is
    const auto side = [&](int wanted) { return isScaled && wanted > 0 ? wanted : -1; };
    Import(stream, bitmap, params, progress, { side(params.LoadToWidth), side(params.LoadToHeight) }, paramsOnly);
}

bool IsSVGStream(QIODevice& stream)
{
    constexpr qint64 PlaceOfRoot = 500; // behind comments and the document type
    return stream.peek(PlaceOfRoot).contains("<svg");
}

} // namespace

void IERegisterSvgFormats(TIEFileFormats& formats)
{
    TIECodecSlots& slots = formats.SetCodec(ioSVG, ReadSVGStream, WriteSVGStream, IsSVGStream);
    slots.Import = [](QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress,
                       const TIEImportSize& size) { Import(stream, bitmap, params, progress, size, false); };
    slots.WriteLayers = WriteSVGLayers;
}
