#include "imaging/io/metadata/Faces.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"

#include <cmath>
#include <limits>

namespace {

// The middle of the area, in cells about as large as an eye's pupil.
constexpr int Cells = 16, Samples = 4; // a side
constexpr double Border = 0.2;

float GrayAt(const TIEBitmap& picture, int x, int y)
{
    const int gray = IEGlobalSettings().RGBToGray(picture.GetPixels(x, y));
    const TIEBitmap* const alpha = picture.AlphaChannelOpt();
    return float(alpha ? 255 - (255 - gray) * alpha->Scanline(y)[x] / 255 : gray);
}

float MeanAround(const TIELook& look, int x, int y)
{
    constexpr int Radius = 2;
    float sum = 0;
    for (int dy = -Radius; dy <= Radius; ++dy)
        for (int dx = -Radius; dx <= Radius; ++dx)
            sum += look[size_t(std::clamp(y + dy, 0, Cells - 1) * Cells + std::clamp(x + dx, 0, Cells - 1))];
    return sum / ((2 * Radius + 1) * (2 * Radius + 1));
}

// Eyes, nose and mouth on one side, light and shadow on the other.
struct TParts
{
    explicit TParts(const TIELook& look)
        : Coarse(look.size())
        , Fine(look.size())
    {
        float mean = 0;
        for (size_t i = 0; i < look.size(); ++i) {
            Coarse[i] = MeanAround(look, int(i) % Cells, int(i) / Cells);
            Fine[i] = look[i] - Coarse[i];
            mean += Coarse[i] / float(look.size());
        }
        for (float& cell : Coarse)
            cell -= mean;
    }
    TIELook Coarse, Fine;
};

double Product(const TIELook& a, const TIELook& b)
{
    double sum = 0;
    for (size_t i = 0; i < a.size(); ++i)
        sum += double(a[i]) * double(b[i]);
    return sum;
}

} // namespace

TIELook IELookOf(const QRectF& area, const TIEPictureChange& change, QSize size, const TIEBitmap& picture)
{
    constexpr int Smallest = 16; // pixels: a smaller one shows nothing
    const double scaleX = double(picture.Width()) / size.width(), scaleY = double(picture.Height()) / size.height();
    const QRectF place = change.Now(area).value_or(QRectF());
    if (place.width() * scaleX < Smallest || place.height() * scaleY < Smallest)
        return {};
    TIELook look(size_t(Cells * Cells));
    for (size_t cell = 0; cell < look.size(); ++cell) {
        float sum = 0;
        int count = 0;
        for (int sample = 0; sample < Samples * Samples; ++sample) {
            const auto place = [](size_t inCells, int inSamples) {
                return Border + (1 - 2 * Border) * (double(inCells) + (inSamples + 0.5) / Samples) / Cells;
            };
            const double x = place(cell % Cells, sample % Samples), y = place(cell / Cells, sample / Samples);
            const std::optional<QRectF> now =
                change.Now({ area.x() + x * area.width(), area.y() + y * area.height(), 0, 0 });
            const int column = now ? int(now->x() * scaleX) : -1, row = now ? int(now->y() * scaleY) : -1;
            if (column < 0 || row < 0 || column >= picture.Width() || row >= picture.Height())
                continue;
            sum += GrayAt(picture, column, row);
            ++count;
        }
        look[cell] = count ? sum / float(count) : std::numeric_limits<float>::quiet_NaN();
    }
    return look;
}

// How much of its details each cell still has. A moustache counts no more than an eye.
bool IEIsUnrecognisable(const TIELook& before, const TIELook& now, bool isChangedPart)
{
    constexpr double LeastLeft = 0.55, LeastLeftOfAll = 0.35; // as tried on faces of 24 to 200 pixels
    constexpr double MostContrast = 1.5; // more comes from a bar, not from a correction
    if (before.empty() || now.empty())
        return false;
    TIELook present = now;
    for (size_t i = 0; i < before.size(); ++i)
        if (std::isnan(present[i])) // what was cut away tells nothing
            present[i] = before[i];
    const TParts old(before), left(present);
    const double oldCoarse = Product(old.Coarse, old.Coarse), coarse = Product(left.Coarse, left.Coarse);
    const double contrast = coarse > 0 && oldCoarse > 0 ? std::min(std::sqrt(coarse / oldCoarse), MostContrast) : 1;
    const double sign = Product(old.Fine, left.Fine) < 0 ? -1 : 1; // a negative shows the face too
    double sum = 0;
    int count = 0;
    for (size_t i = 0; i < before.size(); ++i)
        if (old.Fine[i] != 0) {
            sum += std::clamp(sign * double(left.Fine[i]) / double(old.Fine[i]) / contrast, 0.0, 1.0);
            ++count;
        }
    return sum < (isChangedPart ? LeastLeft : LeastLeftOfAll) * count;
}
