// New metadata in existing files.
#include "imaging/io/hub/IOWork.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/streams/Rewrite.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "platform/SafeFile.h"

#include <QFile>

namespace {

auto Injector(
    int fileType, decltype(TIECodecSlots::InjectEXIF) TIECodecSlots::*slot, const TIOParams& params, int page = 0)
{
    return [=, &params](QIODevice& input, QIODevice& output, TProgressRec& progress) {
        return (IECodecSlotsOf(fileType).*slot)(input, output, params, page, progress);
    };
}

} // namespace

bool TZidarUdIO::Inject(const QString& inputFileName, const QString& outputFileName, const TInjector& injector)
{
    const TIEIOOperation operation(*this);
    QFile input(inputFileName);
    TSafeFile output(outputFileName);
    const bool isOwn = inputFileName == outputFileName;
    if (!isOwn && !IEOpenForReading(input, Progress()))
        return Refuse();
    if (!output.Open() || (isOwn && !output.ReadOld(input)))
        return Refuse(output.Error());
    const TIEIOWork work(*this, ieftBeforeOther);
    bool injected = false;
    RunCodec([&](TProgressRec& progress) { injected = injector(input, output.Device(), progress); });
    if (!injected)
        Progress().Abort(QStringLiteral("The metadata can't be written into this file."));
    return Commit(output, !fAborting);
}

// One stream may be both. No events are fired.
bool TZidarUdIO::Inject(QIODevice& input, QIODevice& output, const TInjector& injector)
{
    const TIEIOOperation operation(*this);
    TProgressRec silent = Progress().Silent();
    if (&input != &output) {
        const bool isInjected = injector(input, output, silent);
        TellIfUnread(input);
        return isInjected;
    }
    return IERewriteStream(input, silent, [&](QIODevice& from, QIODevice& to) { return injector(from, to, silent); });
}

bool TZidarUdIO::InjectJpegEXIF(const QString& inputFileName, const QString& outputFileName)
{
    return Inject(inputFileName, outputFileName, Injector(ioJPEG, &TIECodecSlots::InjectEXIF, Params()));
}

bool TZidarUdIO::InjectJpegEXIF(QIODevice& input, QIODevice& output)
{
    return Inject(input, output, Injector(ioJPEG, &TIECodecSlots::InjectEXIF, Params()));
}

bool TZidarUdIO::InjectJpegIPTC(const QString& inputFileName, const QString& outputFileName)
{
    return Inject(inputFileName, outputFileName, Injector(ioJPEG, &TIECodecSlots::InjectIPTC, Params()));
}

bool TZidarUdIO::InjectJpegIPTC(QIODevice& input, QIODevice& output)
{
    return Inject(input, output, Injector(ioJPEG, &TIECodecSlots::InjectIPTC, Params()));
}

bool TZidarUdIO::InjectTIFFEXIF(const QString& inputFileName, const QString& outputFileName, int pageIndex)
{
    return Inject(inputFileName, outputFileName, Injector(ioTIFF, &TIECodecSlots::InjectEXIF, Params(), pageIndex));
}

bool TZidarUdIO::InjectTIFFEXIF(QIODevice& input, QIODevice& output, int pageIndex)
{
    return Inject(input, output, Injector(ioTIFF, &TIECodecSlots::InjectEXIF, Params(), pageIndex));
}

bool TZidarUdIO::InjectDICOMTags(const QString& inputFileName, const QString& outputFileName)
{
    return Inject(inputFileName, outputFileName, Injector(ioDICOM, &TIECodecSlots::InjectTags, Params()));
}

bool TZidarUdIO::InjectDICOMTags(QIODevice& input, QIODevice& output)
{
    return Inject(input, output, Injector(ioDICOM, &TIECodecSlots::InjectTags, Params()));
}
