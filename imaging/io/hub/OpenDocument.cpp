#include "imaging/io/hub/OpenDocument.h"

#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/hub/IOWork.h"
#include "imaging/io/metadata/TrueRecord.h"
#include "imaging/io/registry/FileFormats.h"

TIEOpenDocument::~TIEOpenDocument()
{
    std::atomic<bool> hasFailed = false;
    TProgressRec progress(hasFailed);
    if (Writer)
        Close(progress);
}

bool TIEOpenDocument::Close(TProgressRec& progress)
{
    const std::unique_ptr<TIEFrameWriter> writer = std::move(Writer);
    return IERunGuarded(progress, [&] { writer->Finish(progress); }) && (File.Commit() || progress.Abort(File.Error()));
}

bool TZidarUdIO::CreateDocument(std::shared_ptr<TIEOpenDocument>& document, const QString& fileName, int fileType)
{
    const TIEIOOperation operation(*this);
    document = std::make_shared<TIEOpenDocument>(fileName);
    if (!document->File.Open())
        return Progress().Abort(std::exchange(document, {})->File.Error());
    document->Record.Assign(Params());
    document->Writer = IECodecSlotsOf(fileType).MakeFrameWriter(document->File.Device(), { 0, 0, document->Record });
    return true;
}

bool TZidarUdIO::AddToDocument(TIEOpenDocument* document, int fileType)
{
    const TIEIOOperation operation(*this);
    if (!document)
        return Progress().Abort(QStringLiteral("No document has been created."));
    const TIELayerList* const layers = LayersToSave(fileType);
    if (!layers && (!IEBitmap() || CheckAttachedBitmap(false).IsEmpty()))
        return Progress().Abort(QStringLiteral("The image is empty."));
    document->Record.Assign(Params());
    return RunCodec([&](TProgressRec& progress) {
        TIEBitmap copy;
        const TIEBitmap* const image =
            layers ? nullptr : IEPrepareToWrite(*IEBitmap(), copy, fileType, Params(), AutoConvertFormat, progress);
        if (progress.Aborted())
            return;
        DoStartWork(ieftBeforeSave);
        if (layers)
            document->Writer->AddLayers(*layers, *IETrueRecord(Params(), *layers), progress);
        else
            document->Writer->AddFrame(*image, *IETrueRecord(Params(), *image), progress);
    });
}

bool TZidarUdIO::CloseDocument(std::shared_ptr<TIEOpenDocument> document)
{
    if (!document)
        return true;
    const TIEIOOperation operation(*this);
    document->Record.Assign(Params());
    TProgressRec progress = Progress();
    SetProgressTask(ietUnknown);
    return document->Close(progress);
}
