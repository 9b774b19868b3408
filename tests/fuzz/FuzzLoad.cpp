// The fuzzer's way into the readers; tools/fuzz starts it. FUZZ_FORMAT, an extension, limits it to one reader.
#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/view/View.h"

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
    Load(QByteArrayView(data, qsizetype(size)));
    return 0;
}
