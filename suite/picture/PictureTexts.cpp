#include "suite/picture/PictureTexts.h"

#include "controls/imageview/ImageView.h"
#include "imaging/io/hub/IO.h"

namespace {

int UsedScale(const TIOParams& params) // 1, 2, 4 or 8: how much smaller it was loaded
{
    return params.FileType == ioJPEG ? params.JPEG_ScaleUsed : params.FileType == ioRAW ? 2 : 1;
}

} // namespace

QSize StoredSize(const TIOParams& params)
{
    return UsedScale(params) > 1 ? QSize(params.OriginalWidth, params.OriginalHeight)
                                 : QSize(params.Width, params.Height);
}

QString SizeText(const TIOParams& params)
{
    const QSize size = StoredSize(params);
    return QStringLiteral(" -  (%1 x %2)").arg(size.width()).arg(size.height());
}

QString SizeAndScaleText(TZidarUdView& view)
{
    const TIOParams& params = view.IO().Params();
    return SizeText(params) + QStringLiteral(" - 1:%1").arg(view.IsPhotoRead() ? 1 : UsedScale(params));
}
