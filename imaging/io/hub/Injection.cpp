// New metadata in existing files.
#include "imaging/codecs/jpeg/JpegSegments.h"
#include "imaging/codecs/tiff/TiffInjection.h"
#include "imaging/io/hub/IOWork.h"
#include "platform/SafeFile.h"

#include <QFile>

bool TZidarUdIO::Inject(const QString& inputFileName, const QString& outputFileName, const TInjector& injector)
{
    const TIEIOOperation operation(*this);
    QFile input(inputFileName);
    if (!input.open(QIODevice::ReadOnly))
        return Refuse(input.errorString());
    TSafeFile output(outputFileName);
    if (!output.Open())
        return Refuse(output.Error());
    const TIEIOWork work(*this, ieftBeforeOther);
    bool injected = false;
    RunCodec([&](TProgressRec& progress) { injected = injector(input, output.Device(), progress); });
    if (!injected || fAborting)
        return Refuse(QStringLiteral("The metadata can't be written into this file."));
    return output.Commit() || Refuse(output.Error());
}

bool TZidarUdIO::InjectJpegEXIF(const QString& inputFileName, const QString& outputFileName)
{
    return Inject(inputFileName, outputFileName, [this](QIODevice& input, QIODevice& output, TProgressRec& progress) {
        return IEJpegReplaceEXIF(input, output, Params(), progress);
    });
}

bool TZidarUdIO::InjectJpegEXIF(QIODevice& input, QIODevice& output)
{
    TProgressRec silent;
    return IEJpegReplaceEXIF(input, output, Params(), silent);
}

bool TZidarUdIO::InjectJpegIPTC(const QString& inputFileName, const QString& outputFileName)
{
    return Inject(inputFileName, outputFileName, [this](QIODevice& input, QIODevice& output, TProgressRec& progress) {
        return IEJpegReplaceIPTC(input, output, *Params().IPTC_Info, progress);
    });
}

bool TZidarUdIO::InjectJpegIPTC(QIODevice& input, QIODevice& output)
{
    TProgressRec silent;
    return IEJpegReplaceIPTC(input, output, *Params().IPTC_Info, silent);
}

bool TZidarUdIO::InjectTIFFEXIF(const QString& inputFileName, const QString& outputFileName, int pageIndex)
{
    return Inject(
        inputFileName, outputFileName, [=, this](QIODevice& input, QIODevice& output, TProgressRec& progress) {
            return IEInjectTIFFEXIF(input, output, Params(), pageIndex, progress);
        });
}

bool TZidarUdIO::InjectTIFFEXIF(QIODevice& input, QIODevice& output, int pageIndex)
{
    return IEInjectTIFFEXIF(input, output, Params(), pageIndex, {});
}
