#include "imaging/documents/svg/SvgWriter.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/documents/svg/SvgLayerMarkup.h"
#include "imaging/documents/svg/SvgMarkup.h"
#include "imaging/documents/svg/SvgParams.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/layers/LayerMerging.h"

namespace {

void WriteDocument(
    QIODevice& stream, const QRect& area, QStringList elements, const QString& title, const TProgressRec& progress)
{
    elements.removeAll(QString());
    if (elements.isEmpty()) {
        progress.Abort(QStringLiteral("There is nothing visible to save."));
        return;
    }
    QStringList lines = { QString::asprintf(
        R"(<svg width="%dpx" height="%dpx" viewBox="%d %d %d %d" version="1.1" )"
        R"(xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink">)",
        area.width(), area.height(), area.x(), area.y(), area.width(), area.height()) };
    if (!IESVGParams().Attribution.isEmpty())
        lines += QStringLiteral("<!-- %1 -->").arg(IESVGParams().Attribution);
    if (!title.isEmpty())
        lines += IESVGTitleTag(title);
    for (const QString& line : lines << elements << QStringLiteral("</svg>")) {
        const QByteArray bytes = line.toUtf8() + "\r\n";
        if (!IECheckedWrite(stream, bytes.constData(), bytes.size(), progress))
            return;
    }
}

bool IsEmptyBackground(const TIELayer& lowest)
{
    return lowest.Bitmap() && lowest.Bitmap()->Width() <= 1 && lowest.Bitmap()->Height() <= 1;
}

} // namespace

void WriteSVGStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    const QRect area(0, 0, bitmap.Width(), bitmap.Height());
    WriteDocument(
        stream, area, { IESVGImage(bitmap, params.SVG_ImageCompression, area, {}, {}) }, params.SVG_Title, progress);
}

void WriteSVGLayers(
    QIODevice& stream, const TIEBitmap& merged, TIOParams& params, TProgressRec& progress, const TIELayerList& layers)
{
    const TIEImageLayer* const only = layers.size() == 1 ? IEAsImageLayer(*layers.front()) : nullptr;
    if (only && only->IsPlain()) // the hub has prepared it
        return WriteSVGStream(stream, merged, params, progress);
    QStringList elements;
    for (size_t i = IsEmptyBackground(*layers.front()) ? 1 : 0; i < layers.size(); ++i) {
        if (!progress.Report(IERound(100.0 * double(i) / double(layers.size()))))
            return;
        if (layers[i]->Visible && !layers[i]->IsMask)
            elements += IESVGOfLayer(layers, i, params.SVG_ImageCompression);
    }
    WriteDocument(stream, IELayersRect(layers), elements, params.SVG_Title, progress);
}
