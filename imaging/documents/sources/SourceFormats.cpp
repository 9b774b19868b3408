// The formats whose frames come from modules. None is loaded until a file needs it.
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/sources/ArchiveSource.h"
#include "imaging/io/sources/PdfSource.h"
#include "imaging/io/sources/VideoSource.h"

namespace {

// Leaves the format's writer alone.
template <typename TSource> void ReadWith(TIEFileFormatInfo& format)
{
    format.ReadFunction = [](QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress,
                              bool paramsOnly) {
        TSource().Read(stream, paramsOnly ? nullptr : &bitmap, params, progress);
    };
    format.CountFunction = [](QIODevice& stream) {
        TProgressRec progress;
        return TSource().Count(stream, progress);
    };
    format.Slots.MakeFrameReader = [] { return std::make_unique<TSource>(); };
}

} // namespace

void IERegisterSourceFormats(TIEFileFormats& formats)
{
    ReadWith<TIEPDFSource>(*formats.Find(ioPDF));
    formats.Find(ioPDF)->Slots.CanReadNow = [] { return IEIOSettings().ActivePDFEngine != ieenNone; };
    formats.Find(ioPDF)->CountFunction = [](QIODevice& stream) { return IEPDFPageCount(stream); };
    ReadWith<TIEArchiveSource>(*formats.Find(ioZIP));
    formats.Find(ioZIP)->TryFunction = [](QIODevice& stream) { return stream.peek(2) == "PK"; };
    for (const int fileType : { ioAVI, ioWMV, ioMPEG })
        ReadWith<TIEVideoSource>(*formats.FindWithVideos(fileType));
}
