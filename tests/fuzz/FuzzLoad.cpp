// The fuzzer's way into the readers; tools/fuzz starts it. FUZZ_FORMAT, an extension, limits it to one reader.
#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/view/View.h"
#include "platform/Streams.h"

#include <QGuiApplication>

namespace {

int fileType = ioUnknown;

// The input's length chooses among the roads through a reader, so that real files serve as seeds unchanged.
void Load(QByteArrayView file)
{
    const qsizetype road = file.size();
    TIEView view;
    TZidarUdIO plain;
    TZidarUdIO& io = road & 1 ? view.IO() : plain;
    io.Params().PSD_LoadLayers = true;
    io.Params().NativePixelFormat = road & 2;
    io.Params().SetImageIndex(road & 4 ? 1 : 0);
    if (!io.LoadFromBuffer(file, fileType) && io.Error().isEmpty())
        qFatal("A load failed without a reason.");
}

// Pages that nobody has edited are copied as they are stored.
void SaveTIFFPages(QByteArrayView file)
{
    constexpr int MostPages = 50, LargestSaved = 64 << 20;
    static TIETemporaryFileStream stored;
    stored.resize(0);
    stored.seek(0);
    stored.write(file.data(), file.size());
    stored.Flush();
    TIEMultiBitmap pages;
    TZidarUdMIO io(pages);
    io.LoadsOnDemand = io.AllowMalformedPages = true;
    if (!io.LoadFromFile(stored.fileName(), ioTIFF) || pages.Count() > MostPages)
        return;
    pages.Move(pages.Count() - 1, 0);
    io.Params(0)->TIFF_PageName = "first";
    TIEMemoryStream saved;
    if (!io.SaveToStream(saved, ioTIFF) && io.Error().isEmpty())
        qFatal("A save failed without a reason.");
    if (saved.size() > LargestSaved)
        qFatal("A small file became a large one.");
}

} // namespace

extern "C" int LLVMFuzzerInitialize(int* argc, char*** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    static auto* const application = new QGuiApplication(*argc, *argv); // drawings need fonts
    Q_UNUSED(application);
    // Large pictures are slow and find nothing new. Memory beyond the fuzzer's limit then means a missing claim.
    IEIOSettings().DecodingBudgetBase = 16 << 20;
    IEIOSettings().DecodingBudgetPerByte = 100;
    const QString format = qEnvironmentVariable("FUZZ_FORMAT");
    fileType = IEFileTypeOfExtText(format);
    if (!format.isEmpty() && fileType == ioUnknown)
        qFatal("No format has the extension %s.", qPrintable(format));
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const QByteArrayView file(data, qsizetype(size));
    Load(file);
    if (fileType == ioTIFF)
        SaveTIFFPages(file);
    return 0;
}
