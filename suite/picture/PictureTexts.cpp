#include "suite/picture/PictureTexts.h"

#include "imaging/io/hub/IO.h"
#include "suite/picture/PictureView.h"

QString SizeText(TPictureView& view)
{
    const TIOParams& params = view.IO().Params();
    const bool isReduced = params.FileType == ioRAW || (params.FileType == ioJPEG && params.JPEG_ScaleUsed > 1);
    const QSize size = view.AsSeen(
        isReduced ? QSize(params.OriginalWidth, params.OriginalHeight) : QSize(params.Width, params.Height));
    return QStringLiteral(" -  (%1 x %2)").arg(size.width()).arg(size.height());
}

QString SizeAndScaleText(TPictureView& view)
{
    return SizeText(view) + QStringLiteral(" - 1:%1").arg(view.Reduction());
}
