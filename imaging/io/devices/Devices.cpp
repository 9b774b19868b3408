#include "imaging/io/acquire/Acquire.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/devices/Cameras.h"
#include "imaging/io/params/IOParams.h"
#include "platform/Module.h"

#include <cstring>

namespace {

// Also takes the colour samples of 1 bit that some devices send, a byte of each colour in turn.
template <typename Sample> void CopyColorRow(const TIEScannedPage& page, int y, Sample* row, bool blueFirst)
{
    const bool isPlanar = !page.Planes[1].isEmpty();
    const int step = isPlanar ? 1 : 3;
    for (int channel = 0; channel < 3; ++channel) {
        const char* bytes = page.Planes[isPlanar ? channel : 0].constData() + qsizetype(y) * page.RowBytes;
        const int first = isPlanar ? 0 : channel;
        for (int x = 0; x < page.Width; ++x) {
            Sample& sample = row[3 * x + (blueFirst ? 2 - channel : channel)];
            if (page.Depth == 1)
                sample = bytes[x / 8 * step + first] & 0x80 >> x % 8 ? 255 : 0;
            else
                std::memcpy(&sample, bytes + size_t(x * step + first) * sizeof sample, sizeof sample);
        }
    }
}

TIEPixelFormat FormatOf(const TIEScannedPage& page)
{
    if (page.Channels == 3)
        return page.Depth == 16 ? ie48RGB : ie24RGB;
    return page.Depth == 1 ? ie1g : page.Depth == 8 ? ie8g : ie16g;
}

bool MakeBitmap(const TIEScannedPage& page, int resolution, TIEBitmap& bitmap)
{
    const TIEPixelFormat format = FormatOf(page);
    if (!bitmap.Allocate(page.Width, page.Height, format))
        return false;
    const size_t grayBytes = (size_t(page.Width) * size_t(page.Depth) + 7) / 8;
    for (int y = 0; y < page.Height; ++y) {
        const char* gray = page.Planes[0].constData() + qsizetype(y) * page.RowBytes;
        if (format == ie24RGB)
            CopyColorRow(page, y, bitmap.Scanline(y), true);
        else if (format == ie48RGB)
            CopyColorRow(page, y, bitmap.Scanline<uint16_t>(y), false);
        else if (format == ie1g)
            std::transform(gray, gray + grayBytes, bitmap.Scanline(y), [](char bits) { return uint8_t(~bits); });
        else
            std::memcpy(bitmap.Scanline(y), gray, grayBytes);
    }
    bitmap.Params = std::make_shared<TIOParams>();
    bitmap.Params->Width = page.Width;
    bitmap.Params->Height = page.Height;
    bitmap.Params->UpdateBitDepth(format, ioUnknown);
    if (resolution > 0)
        bitmap.Params->UpdateDpi(resolution, resolution);
    return true;
}

void Scan(const TIEAcquireParams& params, bool onePage, TProgressRec& progress, const TIEPageEvent& onPage)
{
    const std::unique_ptr<TIEScanner> scanner = IEOpenScanner(params, progress);
    if (!scanner)
        return;
    const TIEScannerState& state = scanner->State;
    for (int count = 0; !progress.Aborted() && (count == 0 || (state.UsesFeeder && !onePage)); ++count) {
        const TIEScannedPage page = scanner->ScanPage([&](int percent) { return progress.Report(percent); });
        TIEBitmap bitmap;
        if (page.Outcome == TIEScannedPage::NoPaper && count > 0)
            return;
        if (page.Outcome == TIEScannedPage::Stopped)
            progress.Abort();
        else if (page.Outcome != TIEScannedPage::Scanned)
            progress.Abort(QStringLiteral("The scanner reports: %1.").arg(page.Problem));
        else if (!MakeBitmap(page, state.Settings.Resolution, bitmap))
            progress.AbortNoMemory();
        else
            onPage(std::move(bitmap));
    }
}

} // namespace

QList<TIEAcquireSource> IEAcquireSources()
{
    const auto& module = LoadModule<TIEScannerModule>();
    return (module ? module->Devices() : QList<TIEAcquireSource>()) + IEMountedCameras();
}

std::unique_ptr<TIEScanner> IEOpenScanner(const TIEAcquireParams& params, const TProgressRec& progress)
{
    const auto& module = LoadModule<TIEScannerModule>();
    QString problem;
    std::unique_ptr<TIEScanner> scanner;
    if (module)
        scanner = module->Open(
            params.SelectedSource.Location, params.Scan, [&] { return !progress.Aborted(); }, problem);
    if (!scanner)
        progress.Abort(module ? QStringLiteral("The scanner can't be opened: %1.").arg(problem) : module.Problem);
    return scanner;
}

void IEAcquire(const TIEAcquireParams& params, bool onePage, TProgressRec& progress, const TIEPageEvent& onPage)
{
    TIEAcquireParams settled = params;
    if (settled.SelectedSource.Api == ieaNone)
        settled.SelectedSource = IEAcquireSources().value(0);
    if (settled.SelectedSource.Api == ieaScanner)
        Scan(settled, onePage, progress, onPage);
    else if (settled.SelectedSource.Api == ieaDCIM)
        IEAcquireFromCamera(settled, onePage, progress, onPage);
    else
        progress.Abort(QStringLiteral("No scanner or camera was found."));
}
