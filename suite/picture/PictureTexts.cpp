#include "suite/picture/PictureTexts.h"

#include "imaging/io/params/IOParams.h"

int UsedScale(const TIOParams& params)
{
    return params.FileType == ioJPEG ? params.JPEG_ScaleUsed : params.FileType == ioRAW ? 2 : 1;
}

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

QString SizeAndScaleText(const TIOParams& params)
{
    return SizeText(params) + QStringLiteral(" - 1:%1").arg(UsedScale(params));
}
