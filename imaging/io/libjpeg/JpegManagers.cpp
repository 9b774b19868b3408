#include "imaging/io/libjpeg/JpegManagers.h"

#include <QIODevice>

#include <jerror.h>

namespace {

// A scan of a few bytes goes through the whole image. Encoders write about ten.
bool HasTooManyScans(const jpeg_decompress_struct& info)
{
    constexpr int UsualScans = 20, MaxScans = 200;
    constexpr double MaxBlocks = 3e7; // of all scans
    const double blocks = double(info.image_width) * info.image_height / DCTSIZE2;
    return info.input_scan_number > MaxScans
        || (info.input_scan_number > UsualScans && info.input_scan_number * blocks > MaxBlocks);
}

QString ProcessName(int frameMarker)
{
    const bool isLossless = (frameMarker & 3) == 3;
    return QLatin1String(isLossless ? "lossless JPEG" : "hierarchical JPEG");
}

bool Fail(const TJpegErrorManager& errors, bool isReading)
{
    const TProgressRec& work = errors.Work;
    switch (errors.msg_code) {
    case JERR_SOF_UNSUPPORTED:
        return work.AbortUnsupported(ProcessName(errors.msg_parm.i[0]));
    case JERR_BAD_PRECISION:
        return work.AbortUnsupported(QStringLiteral("JPEG with %1 bits a sample").arg(errors.msg_parm.i[0]));
    case JERR_IMAGE_TOO_BIG:
        return work.AbortUnsupported("JPEG of more than 65,500 pixels a side");
    case JERR_OUT_OF_MEMORY:
    case JERR_NO_BACKING_STORE:
        return work.AbortNoMemory();
    default:
        return isReading ? work.AbortDamaged("its JPEG data can't be decoded")
                         : work.Abort(QStringLiteral("The JPEG encoder failed."));
    }
}

[[noreturn]] void ErrorExit(j_common_ptr info)
{
    TJpegErrorManager& errors = TJpegErrorManager::Of(info);
    errors.LastCode = errors.msg_code;
    Fail(errors, info->is_decompressor);
    std::longjmp(errors.Return, 1);
}

// For each marker that it saves the library walks through all before it, of which a small file can have 700,000. It
// traces each, and then finds only the last one.
void KeepOnlyLastMarker(jpeg_decompress_struct& info, jpeg_marker_struct*& first)
{
    if (!first)
        first = info.marker_list;
    while (info.marker_list && info.marker_list->next)
        info.marker_list = info.marker_list->next;
}

void EmitMessage(j_common_ptr info, int level)
{
    TJpegErrorManager& errors = TJpegErrorManager::Of(info);
    if (level >= 0) { // a trace
        if (errors.IsReadingHeader)
            KeepOnlyLastMarker(*reinterpret_cast<j_decompress_ptr>(info), errors.FirstMarker);
        return;
    }
    ++errors.num_warnings;
    errors.LastCode = errors.msg_code;
}

void ResetErrors(j_common_ptr info)
{
    TJpegErrorManager& errors = TJpegErrorManager::Of(info);
    errors.num_warnings = 0;
    errors.msg_code = 0;
    errors.LastCode = 0;
}

// A stream that fails counts as one that ends.
size_t ReadStream(QIODevice& stream, JOCTET* to, size_t size) noexcept
{
    try {
        const qint64 read = stream.read(reinterpret_cast<char*>(to), qint64(size));
        return read > 0 ? size_t(read) : 0;
    } catch (...) {
        return 0;
    }
}

bool WriteStream(QIODevice& stream, const JOCTET* from, size_t size) noexcept
{
    try {
        return stream.write(reinterpret_cast<const char*>(from), qint64(size)) == qint64(size);
    } catch (...) {
        return false;
    }
}

TJpegSource& SourceOf(j_decompress_ptr info)
{
    return *static_cast<TJpegSource*>(info->src);
}

void InitSource(j_decompress_ptr info)
{
    SourceOf(info).StartOfFile = true;
}

boolean FillInputBuffer(j_decompress_ptr info)
{
    static const JOCTET EndOfImage[] = { 0xFF, JPEG_EOI };
    TJpegSource& source = SourceOf(info);
    const size_t read = source.Ended ? 0 : ReadStream(*source.Stream, source.Buffer, sizeof source.Buffer);
    if (read == 0) {
        // The library makes the best of a file that was cut off, once it sees an end.
        source.Ended = true;
        if (source.StartOfFile)
            TJpegErrorManager::Of(reinterpret_cast<j_common_ptr>(info)).Work.AbortDamaged("it is empty");
        source.next_input_byte = EndOfImage;
        source.bytes_in_buffer = sizeof EndOfImage;
    } else {
        source.next_input_byte = source.Buffer;
        source.bytes_in_buffer = read;
    }
    source.StartOfFile = false;
    return TRUE;
}

void SkipInputData(j_decompress_ptr info, long count)
{
    TJpegSource& source = SourceOf(info);
    while (count > long(source.bytes_in_buffer)) {
        count -= long(source.bytes_in_buffer);
        FillInputBuffer(info);
        if (source.Ended)
            return;
    }
    if (count > 0) {
        source.next_input_byte += count;
        source.bytes_in_buffer -= size_t(count);
    }
}

void TermSource(j_decompress_ptr) { }

TJpegDestination& DestinationOf(j_compress_ptr info)
{
    return *static_cast<TJpegDestination*>(info->dest);
}

void InitDestination(j_compress_ptr info)
{
    TJpegDestination& destination = DestinationOf(info);
    destination.next_output_byte = destination.Buffer;
    destination.free_in_buffer = sizeof destination.Buffer;
}

void Flush(j_compress_ptr info, size_t size)
{
    TJpegDestination& destination = DestinationOf(info);
    if (size && !WriteStream(*destination.Stream, destination.Buffer, size))
        IEAbortWriting(*destination.Stream, TJpegErrorManager::Of(reinterpret_cast<j_common_ptr>(info)).Work);
    InitDestination(info);
}

boolean EmptyOutputBuffer(j_compress_ptr info)
{
    Flush(info, sizeof DestinationOf(info).Buffer);
    return TRUE;
}

void TermDestination(j_compress_ptr info)
{
    Flush(info, sizeof DestinationOf(info).Buffer - DestinationOf(info).free_in_buffer);
}

void Watch(j_common_ptr info)
{
    TJpegErrorManager& errors = TJpegErrorManager::Of(info);
    if (errors.Work.Aborted()) {
        errors.msg_code = IEJpegCancelled;
        ErrorExit(info);
    }
    if (info->is_decompressor && HasTooManyScans(*reinterpret_cast<j_decompress_ptr>(info))) {
        errors.msg_code = JERR_BAD_PROGRESSION;
        ErrorExit(info);
    }
}

} // namespace

TJpegErrorManager::TJpegErrorManager()
    : jpeg_error_mgr()
{
    jpeg_std_error(this);
    error_exit = ErrorExit;
    emit_message = EmitMessage;
    output_message = [](j_common_ptr) {};
    format_message = [](j_common_ptr, char*) {};
    reset_error_mgr = ResetErrors;
}

void TJpegSource::Attach(jpeg_decompress_struct& info, QIODevice& stream)
{
    init_source = InitSource;
    fill_input_buffer = FillInputBuffer;
    skip_input_data = SkipInputData;
    resync_to_restart = jpeg_resync_to_restart;
    term_source = TermSource;
    next_input_byte = nullptr;
    bytes_in_buffer = 0;
    Stream = &stream;
    Ended = false;
    info.src = this;
}

void TJpegDestination::Attach(jpeg_compress_struct& info, QIODevice& stream)
{
    init_destination = InitDestination;
    empty_output_buffer = EmptyOutputBuffer;
    term_destination = TermDestination;
    Stream = &stream;
    info.dest = this;
}

TJpegWatch::TJpegWatch()
    : jpeg_progress_mgr()
{
    progress_monitor = Watch;
}
