// The alpha plane of a bitmap, and the fourth byte of ie32RGB that stands for it.
#include "imaging/bitmap/Bitmap.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/NoMemory.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/bitmap/Vectorise.h"

#include <cstring>
#include <vector>

namespace {

bool IsOpaqueRow(const uint8_t* row, int width)
{
    uint8_t all = 255;
    for (int x = 0; x < width; ++x)
        all &= row[x];
    return all == 255;
}

bool IsOpaqueRow(const TRGBA* row, int width)
{
    uint8_t all = 255;
    for (int x = 0; x < width; ++x)
        all &= row[x].a;
    return all == 255;
}

template <int Step>
IE_VECTORISED void LayOver(TRGB background, uint8_t* __restrict pixels, const uint8_t* __restrict alpha, int width)
{
    const auto mixed = [](int level, int behind, int share) {
        return uint8_t(behind + (level - behind) * share / 255);
    };
    for (int x = 0; x < width; ++x) {
        uint8_t* pixel = pixels + Step * x;
        pixel[0] = mixed(pixel[0], background.b, alpha[x]);
        if constexpr (Step > 1) {
            pixel[1] = mixed(pixel[1], background.g, alpha[x]);
            pixel[2] = mixed(pixel[2], background.r, alpha[x]);
        }
    }
}

} // namespace

bool TIEBitmap::HasAlphaChannel(bool checkValues) const
{
    if (IsEmpty() || (fFormat != ie32RGB && !fAlpha))
        return false;
    if (!checkValues)
        return true;
    for (int y = 0; y < fHeight; ++y) {
        if (!(fFormat == ie32RGB ? IsOpaqueRow(Scanline<TRGBA>(y), fWidth) : IsOpaqueRow(fAlpha->Scanline(y), fWidth)))
            return true;
    }
    return false;
}

TIEBitmap& TIEBitmap::AlphaChannel()
{
    if (fAlpha)
        return *fAlpha;
    auto plane = std::make_unique<TIEBitmap>();
    if (plane->Allocate(fWidth, fHeight, ie8g))
        std::memset(plane->fBits, 255, plane->fRowLen * size_t(fHeight));
    else if (!IsEmpty())
        throw EIENoMemory();
    fAlpha = std::move(plane);
    SynchronizeRGBA(true);
    fAlpha->fFull = fFormat != ie32RGB || !HasAlphaChannel(true);
    return *fAlpha;
}

void TIEBitmap::RemoveAlphaChannel(bool merge, TColor background)
{
    if (!HasAlphaChannel())
        return;
    if (merge && HasAlphaChannel(true)) {
        const bool gray = fFormat == ie8g;
        if (fFormat != ie24RGB && fFormat != ie32RGB && !gray)
            SetPixelFormat(ie24RGB);
        const TRGB back = TColor2TRGB(background);
        if (gray && (back.r != back.g || back.g != back.b))
            SetPixelFormat(ie24RGB);
        const auto layOver = fFormat == ie32RGB ? LayOver<4> : fFormat == ie24RGB ? LayOver<3> : LayOver<1>;
        const int threads = IEGlobalSettings().ImageProcThreads(int64_t(fWidth) * fHeight);
        TIEThreadPool::RunStripes(fHeight, threads, [&](int first, int end, int) {
            std::vector<uint8_t> alpha(static_cast<size_t>(fWidth));
            for (int y = first; y < end; ++y) {
                CopyAlphaRow(y, alpha.data());
                layOver(back, Scanline(y), alpha.data(), fWidth);
            }
        });
    }
    fAlpha.reset();
    if (fFormat == ie32RGB)
        AlphaFillRect(0, 0, fWidth - 1, fHeight - 1, 255);
}

void TIEBitmap::SynchronizeRGBA(bool fromPixels)
{
    if (fFormat != ie32RGB || !fAlpha)
        return;
    for (int y = 0; y < fHeight; ++y) {
        TRGBA* pixels = Scanline<TRGBA>(y);
        uint8_t* alpha = fAlpha->Scanline(y);
        if (fromPixels)
            for (int x = 0; x < fWidth; ++x)
                alpha[x] = pixels[x].a;
        else
            for (int x = 0; x < fWidth; ++x)
                pixels[x].a = alpha[x];
    }
    if (fromPixels)
        fAlpha->fFull = false;
}

void TIEBitmap::CopyAlphaRow(int row, uint8_t* destination) const
{
    if (fFormat == ie32RGB) {
        const TRGBA* pixels = Scanline<TRGBA>(row);
        for (int x = 0; x < fWidth; ++x)
            destination[x] = pixels[x].a;
    } else if (fAlpha) {
        std::memcpy(destination, fAlpha->Scanline(row), size_t(fWidth));
    } else {
        std::memset(destination, 255, size_t(fWidth));
    }
}

void TIEBitmap::SetAlphaRow(int row, const uint8_t* source)
{
    if (fFormat == ie32RGB) {
        TRGBA* pixels = Scanline<TRGBA>(row);
        for (int x = 0; x < fWidth; ++x)
            pixels[x].a = source[x];
        if (!fAlpha)
            return;
    }
    TIEBitmap& alpha = AlphaChannel();
    std::memcpy(alpha.Scanline(row), source, size_t(fWidth));
    if (alpha.fFull && !IsOpaqueRow(source, fWidth)) // never set again: other threads may write other rows
        alpha.fFull = false;
}

void TIEBitmap::SyncFull()
{
    fFull = true;
    for (int y = 0; y < fHeight && fFull; ++y)
        fFull = IsOpaqueRow(Scanline(y), fWidth);
}

void TIEBitmap::AlphaFillRect(int x1, int y1, int x2, int y2, int alpha)
{
    x1 = std::max(x1, 0);
    y1 = std::max(y1, 0);
    x2 = std::min(x2, fWidth - 1);
    y2 = std::min(y2, fHeight - 1);
    if (x1 > x2 || y1 > y2)
        return;
    const auto value = IELimit255(alpha);
    if (fFormat == ie32RGB)
        for (int y = y1; y <= y2; ++y) {
            TRGBA* pixels = Scanline<TRGBA>(y);
            for (int x = x1; x <= x2; ++x)
                pixels[x].a = value;
        }
    if (fFormat == ie32RGB && !fAlpha)
        return;
    TIEBitmap& plane = AlphaChannel();
    for (int y = y1; y <= y2; ++y)
        std::memset(plane.Scanline(y) + x1, value, size_t(x2 - x1 + 1));
    const bool whole = x1 == 0 && y1 == 0 && x2 == fWidth - 1 && y2 == fHeight - 1;
    plane.fFull = value == 255 && (whole || plane.fFull);
}
