// The process that drives a scanner for the module "scanner", through SANE (SANE Standard, section 4.4, "Code Flow").
#include "modules/process/Server.h"
#include "modules/scanner/Messages.h"
#include "modules/scanner/driver/SaneOptions.h"

#include <QRegularExpression>

#include <sane/saneopts.h>

namespace {

constexpr int UsualResolutions[] = { 75, 100, 150, 200, 300, 400, 600, 1200, 2400, 4800 };
constexpr int ChunkBytes = 64 << 10;

QList<int> Rounded(const QList<double>& numbers)
{
    QList<int> whole;
    for (const double number : numbers)
        whole += qRound(number);
    return whole;
}

bool IsAskedToStop() // nothing else arrives while a page is scanned
{
    pollfd program = { ProgramSocket, POLLIN, 0 };
    return poll(&program, 1, 0) > 0;
}

class TDevice
{
public:
    explicit TDevice(SANE_Handle device)
        : fDevice(device)
        , fOptions(device)
    { }
    ~TDevice()
    {
        sane_cancel(fDevice); // ends a feeder's batch
        sane_close(fDevice);
    }
    TDevice(const TDevice&) = delete;
    TDevice& operator=(const TDevice&) = delete;

    // Each option may change what the following ones offer.
    TIEScannerState Apply(const TIEScanSettings& settings) const
    {
        fOptions.SetText(SANE_NAME_SCAN_SOURCE, settings.Feed);
        fOptions.SetText(SANE_NAME_SCAN_MODE, settings.Mode);
        if (settings.Depth > 0)
            fOptions.SetNumber(SANE_NAME_BIT_DEPTH, settings.Depth);
        if (settings.Resolution > 0)
            fOptions.SetNumber(SANE_NAME_SCAN_RESOLUTION, settings.Resolution);
        const QRectF bed = Bed();
        const QRectF area = settings.Area.translated(bed.topLeft()) & bed;
        if (!bed.isEmpty()) {
            SetArea(bed); // so that the corners never cross on their way
            SetArea(area.isEmpty() ? bed : area);
        }

        TIEScannerState state;
        state.Settings = { fOptions.Text(SANE_NAME_SCAN_SOURCE), fOptions.Text(SANE_NAME_SCAN_MODE),
            qRound(fOptions.Number(SANE_NAME_BIT_DEPTH)), qRound(fOptions.Number(SANE_NAME_SCAN_RESOLUTION)),
            area.translated(-bed.topLeft()) };
        state.Feeds = fOptions.Texts(SANE_NAME_SCAN_SOURCE);
        state.Modes = fOptions.Texts(SANE_NAME_SCAN_MODE);
        state.Depths = Rounded(fOptions.Numbers(SANE_NAME_BIT_DEPTH));
        state.Resolutions = Resolutions();
        state.Bed = bed.size();
        state.UsesFeeder = state.Settings.Feed.contains(
            QRegularExpression("feeder|adf|duplex", QRegularExpression::CaseInsensitiveOption));
        return state;
    }

    // Sends the samples as they come, and answers with the rest.
    TIEScannedPage ScanPage() const
    {
        TIEScannedPage page;
        SANE_Parameters frame {};
        std::array<qint64, 3> sizes {};
        SANE_Status status = SANE_STATUS_GOOD;
        for (int pass = 0; pass < 3 && status == SANE_STATUS_GOOD && !frame.last_frame; ++pass) {
            status = sane_start(fDevice);
            if (status == SANE_STATUS_GOOD)
                status = sane_get_parameters(fDevice, &frame);
            if (status == SANE_STATUS_GOOD)
                status = ReadFrame(frame, pass, sizes, page);
        }
        if (status == SANE_STATUS_GOOD && page.Height == 0)
            status = SANE_STATUS_IO_ERROR;
        page.Problem = QString::fromLatin1(sane_strstatus(status));
        page.Outcome = status == SANE_STATUS_GOOD ? TIEScannedPage::Scanned
            : status == SANE_STATUS_NO_DOCS       ? TIEScannedPage::NoPaper
            : status == SANE_STATUS_CANCELLED     ? TIEScannedPage::Stopped
                                                  : TIEScannedPage::Failed;
        return page;
    }

private:
    QRectF Bed() const
    {
        const QList<double> across = fOptions.Numbers(SANE_NAME_SCAN_BR_X),
                            down = fOptions.Numbers(SANE_NAME_SCAN_BR_Y);
        if (across.isEmpty() || down.isEmpty() || !fOptions.IsInMillimetres(SANE_NAME_SCAN_BR_X))
            return {};
        return { QPointF(
                     fOptions.Numbers(SANE_NAME_SCAN_TL_X).value(0), fOptions.Numbers(SANE_NAME_SCAN_TL_Y).value(0)),
            QPointF(across.last(), down.last()) };
    }

    void SetArea(const QRectF& area) const
    {
        fOptions.SetNumber(SANE_NAME_SCAN_TL_X, area.left());
        fOptions.SetNumber(SANE_NAME_SCAN_TL_Y, area.top());
        fOptions.SetNumber(SANE_NAME_SCAN_BR_X, area.right());
        fOptions.SetNumber(SANE_NAME_SCAN_BR_Y, area.bottom());
    }

    QList<int> Resolutions() const
    {
        const QList<int> offered = Rounded(fOptions.Numbers(SANE_NAME_SCAN_RESOLUTION));
        if (!fOptions.IsRange(SANE_NAME_SCAN_RESOLUTION))
            return offered;
        QList<int> within;
        std::ranges::copy_if(UsualResolutions, std::back_inserter(within),
            [&](int dpi) { return dpi >= offered.first() && dpi <= offered.last(); });
        return within;
    }

    // A hand scanner, or a feeder that finds the paper's end, doesn't know the count of rows before.
    SANE_Status ReadFrame(
        const SANE_Parameters& frame, int pass, std::array<qint64, 3>& sizes, TIEScannedPage& page) const
    {
        const bool isPlane = frame.format >= SANE_FRAME_RED && frame.format <= SANE_FRAME_BLUE;
        const int samples = frame.format == SANE_FRAME_RGB ? 3 : 1;
        const bool isKnown =
            frame.format <= SANE_FRAME_BLUE && (frame.depth == 1 || frame.depth == 8 || frame.depth == 16);
        const bool isLikeBefore = pass == 0
            || (frame.pixels_per_line == page.Width && frame.bytes_per_line == page.RowBytes
                && frame.depth == page.Depth);
        if (!isKnown || !isLikeBefore || frame.pixels_per_line < 1 || (pass > 0 && !isPlane)
            || frame.bytes_per_line < (int64_t(frame.pixels_per_line) * frame.depth + 7) / 8 * samples)
            return SANE_STATUS_UNSUPPORTED;
        page.Width = frame.pixels_per_line;
        page.RowBytes = frame.bytes_per_line;
        page.Depth = frame.depth;
        page.Channels = isPlane ? 3 : samples;

        const int plane = isPlane ? frame.format - SANE_FRAME_RED : 0;
        qint64& size = sizes[size_t(plane)];
        const qint64 expected = qint64(std::max(frame.lines, 0)) * frame.bytes_per_line;
        std::vector<char> chunk(ChunkBytes);
        SANE_Status status;
        for (SANE_Int got = 0;
             (status = sane_read(fDevice, reinterpret_cast<SANE_Byte*>(chunk.data()), ChunkBytes, &got))
             == SANE_STATUS_GOOD;) {
            size += got;
            const int percent = expected ? int(std::min(size, expected) * 100 / expected) : 0;
            if (IsAskedToStop()
                || !SendMessage(ProgramSocket,
                    MessageOf(false, isPlane ? (100 * pass + percent) / 3 : percent, expected, plane,
                        QByteArray::fromRawData(chunk.data(), got))))
                return SANE_STATUS_CANCELLED;
        }
        page.Height = int((isPlane ? std::ranges::min(sizes) : size) / frame.bytes_per_line);
        return status == SANE_STATUS_EOF ? SANE_STATUS_GOOD : status;
    }

    const SANE_Handle fDevice;
    const TSaneOptions fOptions;
};

class TServer
{
public:
    TServer() { sane_init(nullptr, nullptr); }

    void Run()
    {
        while (const std::optional<QByteArray> message = ReceiveMessage(ProgramSocket)) {
            QDataStream request(*message);
            TScannerRequest kind = {};
            request >> kind;
            if (kind != StopPage && !SendMessage(ProgramSocket, Answer(kind, request))) // it may come too late
                return;
        }
    }

private:
    QByteArray Answer(TScannerRequest kind, QDataStream& request)
    {
        switch (kind) {
        case ListDevices:
            return Devices();
        case OpenDevice:
            return Open(request);
        case BeginPage: {
            const TIEScannedPage page = fDevice->ScanPage();
            return MessageOf(
                true, page.Outcome, page.Problem, page.Width, page.Height, page.RowBytes, page.Depth, page.Channels);
        }
        default:
            fDevice.reset();
            return MessageOf(true);
        }
    }

    static QByteArray Devices()
    {
        QStringList locations, names;
        const SANE_Device** device = nullptr;
        if (sane_get_devices(&device, SANE_FALSE) == SANE_STATUS_GOOD)
            for (; *device; ++device) {
                locations += QString::fromUtf8((*device)->name);
                names += QString::fromUtf8(QByteArray((*device)->vendor) + ' ' + (*device)->model).simplified();
            }
        return MessageOf(locations, names);
    }

    QByteArray Open(QDataStream& request)
    {
        QString location;
        TIEScanSettings settings;
        request >> location >> settings;
        SANE_Handle device = nullptr;
        const SANE_Status status = sane_open(location.toUtf8().constData(), &device);
        if (status == SANE_STATUS_GOOD)
            fDevice = std::make_unique<TDevice>(device);
        return MessageOf(bool(fDevice), QString::fromLatin1(sane_strstatus(status)),
            fDevice ? fDevice->Apply(settings) : TIEScannerState());
    }

    std::unique_ptr<TDevice> fDevice;
};

} // namespace

int main()
{
    BeginService();
    TServer().Run();
    return 0;
}
