#include "imaging/bitmap/GlobalSettings.h"

#include <thread>

int TIEGlobalSettings::ImageProcThreads(int64_t pixels) const
{
    if (pixels < ImageProcThreadsMinSize)
        return 1;
    return std::clamp(int(std::thread::hardware_concurrency()), 1, std::max(1, ImageProcMaxThreads));
}

TIEGlobalSettings& IEGlobalSettings()
{
    static TIEGlobalSettings settings;
    return settings;
}
