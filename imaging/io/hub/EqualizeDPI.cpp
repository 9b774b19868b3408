#include "imaging/io/hub/EqualizeDPI.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/params/IOParams.h"

void IEEqualizeDPI(TIEBitmap& bitmap, TIOParams& params, bool filtered)
{
    const auto [lowest, highest] = std::minmax(params.DpiX, params.DpiY);
    constexpr int mostUnequal = 10;
    if (lowest == highest || lowest < 1 || highest / lowest >= mostUnequal || bitmap.IsEmpty() || params.Width < 1
        || params.Height < 1)
        return;
    if (params.Height < params.Width) {
        params.Height = int(double(params.Height) / params.DpiY * params.DpiX);
        params.DpiY = params.DpiX;
    } else {
        params.Width = int(double(params.Width) / params.DpiX * params.DpiY);
        params.DpiX = params.DpiY;
    }
    params.Width = std::max(params.Width, 1);
    params.Height = std::max(params.Height, 1);
    const auto mode = filtered ? Qt::SmoothTransformation : Qt::FastTransformation;
    bitmap.FromQImage(bitmap.ToQImage().scaled(params.Width, params.Height, Qt::IgnoreAspectRatio, mode));
}
