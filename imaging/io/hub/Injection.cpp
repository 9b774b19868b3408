// New metadata in existing files.
#include "imaging/io/hub/IOWork.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "platform/SafeFile.h"

#include <QFile>

bool TZidarUdIO::Inject(const QString& inputFileName, const QString& outputFileName, const TInjector& injector)
{
    const TIEIOOperation operation(*this);
    QFile input(inputFileName);
    if (!IEOpenForReading(input, Progress()))
        return Refuse();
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
        return IECodecSlotsOf(ioJPEG).InjectEXIF(input, output, Params(), 0, progress);
    });
}

bool TZidarUdIO::InjectJpegEXIF(QIODevice& input, QIODevice& output)
{
    TProgressRec silent;
    return IECodecSlotsOf(ioJPEG).InjectEXIF(input, output, Params(), 0, silent);
}

bool TZidarUdIO::InjectJpegIPTC(const QString& inputFileName, const QString& outputFileName)
{
    return Inject(inputFileName, outputFileName, [this](QIODevice& input, QIODevice& output, TProgressRec& progress) {
        return IECodecSlotsOf(ioJPEG).InjectIPTC(input, output, Params(), 0, progress);
    });
}

bool TZidarUdIO::InjectJpegIPTC(QIODevice& input, QIODevice& output)
{
    TProgressRec silent;
    return IECodecSlotsOf(ioJPEG).InjectIPTC(input, output, Params(), 0, silent);
}

bool TZidarUdIO::InjectTIFFEXIF(const QString& inputFileName, const QString& outputFileName, int pageIndex)
{
    return Inject(
        inputFileName, outputFileName, [=, this](QIODevice& input, QIODevice& output, TProgressRec& progress) {
            return IECodecSlotsOf(ioTIFF).InjectEXIF(input, output, Params(), pageIndex, progress);
        });
}

bool TZidarUdIO::InjectTIFFEXIF(QIODevice& input, QIODevice& output, int pageIndex)
{
    TProgressRec silent;
    return IECodecSlotsOf(ioTIFF).InjectEXIF(input, output, Params(), pageIndex, silent);
}

bool TZidarUdIO::InjectDICOMTags(const QString& inputFileName, const QString& outputFileName)
{
    return Inject(inputFileName, outputFileName, [this](QIODevice& input, QIODevice& output, TProgressRec& progress) {
        return IECodecSlotsOf(ioDICOM).InjectTags(input, output, Params(), 0, progress);
    });
}

bool TZidarUdIO::InjectDICOMTags(QIODevice& input, QIODevice& output)
{
    TProgressRec silent;
    return IECodecSlotsOf(ioDICOM).InjectTags(input, output, Params(), 0, silent);
}
