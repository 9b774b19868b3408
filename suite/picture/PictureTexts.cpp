#include "suite/picture/PictureTexts.h"

#include "controls/imageview/ImageView.h"
#include "imaging/io/hub/IO.h"

QSize StoredSize(const TIOParams& params)
{
    const bool isReduced = params.FileType == ioRAW || (params.FileType == ioJPEG && params.JPEG_ScaleUsed > 1);
    return isReduced ? QSize(params.OriginalWidth, params.OriginalHeight) : QSize(params.Width, params.Height);
}

QString SizeText(const TIOParams& params)
{
    const QSize size = StoredSize(params);
    return QStringLiteral(" -  (%1 x %2)").arg(size.width()).arg(size.height());
}

QString SizeAndScaleText(TZidarUdView& view)
{
    return SizeText(view.IO().Params()) + QStringLiteral(" - 1:%1").arg(view.Reduction());
}
