#include "imaging/bitmap/Bitmap.h"

#include "imaging/bitmap/BitmapLinks.h"
#include "imaging/bitmap/FreeMemory.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/NoMemory.h"
#include "imaging/bitmap/ThreadPool.h"

#include <cstring>
#include <fstream>
#include <limits>
#include <sys/mman.h>

namespace {

size_t RowLength(int width, TIEPixelFormat format)
{
    return (size_t(width) * size_t(IEBitsPerPixel(format)) + 31) / 32 * 4;
}

size_t AvailableMemory()
{
    constexpr char Key[] = "MemAvailable:";
    std::ifstream file("/proc/meminfo");
    std::string word;
    while (file >> word && word != Key) { }
    size_t kilobytes = 0;
    return file >> kilobytes ? kilobytes * 1024 : 0;
}

// Many images that are each small enough add up, and where memory runs out the system ends the program.
bool LeavesMemoryFree(size_t size)
{
    constexpr size_t Large = size_t(4) << 20; // less isn't worth a look
    return size < Large || size + IEMemoryLeftFree < AvailableMemory();
}

// Where the folder for temporary files is full or can't be written, memory serves: not what other programs need.
bool IsMemoryFree(size_t size)
{
    return size < AvailableMemory() / 4 * 3;
}

} // namespace

size_t IEMemoryLeftFree = size_t(1) << 30;

TIEBitmap::TIEBitmap(int width, int height, TIEPixelFormat format)
    : fFormat(format)
{
    (void)Allocate(width, height, format); // a failure shows as an empty bitmap
}

TIEBitmap::TIEBitmap(const TIEBitmap& source)
{
    *this = source;
}

TIEBitmap::TIEBitmap(TIEBitmap&& source) noexcept
{
    SwitchTo(source);
    TakeMeaningOf(source);
    DitherMethod = source.DitherMethod;
}

TIEBitmap& TIEBitmap::operator=(const TIEBitmap& source)
{
    if (this != &source) {
        CopyImageFrom(source);
        TakeMeaningOf(source);
        DitherMethod = source.DitherMethod;
    }
    return *this;
}

TIEBitmap& TIEBitmap::operator=(TIEBitmap&& source) noexcept
{
    if (this != &source) {
        SwitchTo(source);
        TakeMeaningOf(source);
        DitherMethod = source.DitherMethod;
        source.FreeImage();
    }
    return *this;
}

TIEBitmap::~TIEBitmap() = default;

void TIEBitmap::TakeMeaningOf(const TIEBitmap& source)
{
    ColorProfile = source.ColorProfile;
    Change = source.Change;
}

bool TIEBitmap::AllocateStore(int width, int height, TIEPixelFormat format)
{
    fImage = nullptr;
    fStore.Free();
    fBits = nullptr;
    fWidth = fHeight = 0;
    fRowLen = 0;
    if (width <= 0 || height <= 0 || format == ieNull)
        return false;
    const size_t rowLen = RowLength(width, format);
    if (rowLen > size_t(std::numeric_limits<int64_t>::max()) / size_t(height))
        return false;
    const size_t size = rowLen * size_t(height);
    const bool inFile = fLocation == ieFile && (int64_t(size) >= MinFileSize() || !LeavesMemoryFree(size));
    const bool allocated = inFile
        ? fStore.Allocate(size, ieFile) || (IsMemoryFree(size) && fStore.Allocate(size, ieMemory))
        : fStore.Allocate(size, ieMemory);
    if (!allocated)
        return false;
    fBits = fStore.Data();
    fRowLen = rowLen;
    fWidth = width;
    fHeight = height;
    fFormat = format;
    return true;
}

bool TIEBitmap::Allocate(int width, int height, TIEPixelFormat format, TColor fill, int alpha)
{
    const bool same = !IsEmpty() && width == fWidth && height == fHeight && format == fFormat;
    if (!same) {
        fAlpha.reset();
        if (!AllocateStore(width, height, format))
            return false;
        BlackValue = WhiteValue = 0;
        fPaletteUsed = 0; // colours that are asked for make their entries
        if (format == ie32RGB && alpha == NoAlpha)
            AlphaFillRect(0, 0, width - 1, height - 1, 255);
    }
    if (fill != NoFill)
        Fill(fill, NoAlpha);
    if (alpha != NoAlpha)
        try {
            AlphaFillRect(0, 0, width - 1, height - 1, alpha);
        } catch (const EIENoMemory&) {
            FreeImage();
            return false;
        }
    return true;
}

void TIEBitmap::FreeImage()
{
    fAlpha.reset();
    fStore.Free();
    fImage = nullptr;
    fBits = nullptr;
    fRowLen = 0;
    fWidth = fHeight = 0;
}

bool TIEBitmap::SetWidth(int width)
{
    return width == fWidth || Resize(0, 0, width - fWidth, 0, clBlack);
}

bool TIEBitmap::SetHeight(int height)
{
    return height == fHeight || Resize(0, 0, 0, height - fHeight, clBlack);
}

void TIEBitmap::CopyImageFrom(const TIEBitmap& source)
{
    if (source.IsEmpty()) {
        FreeImage();
        fFormat = source.fFormat;
        return;
    }
    if (source.fWidth != fWidth || source.fHeight != fHeight || source.fFormat != fFormat || fImage) {
        TIEBitmap copy;
        copy.fLocation = fLocation;
        copy.fMinFileSize = fMinFileSize;
        if (!copy.AllocateStore(source.fWidth, source.fHeight, source.fFormat))
            throw EIENoMemory();
        copy.CopyImageFrom(source);
        SwitchTo(copy);
        return;
    }
    // Without memory for the alpha plane nothing has changed yet.
    if (!source.fAlpha)
        fAlpha.reset();
    else if (fAlpha)
        fAlpha->CopyImageFrom(*source.fAlpha);
    else
        fAlpha = std::make_unique<TIEBitmap>(*source.fAlpha);
    constexpr int Quicker = 16; // than other work on a pixel, so that threads pay later
    if (source.fRowLen == fRowLen)
        TIEThreadPool::RunParts(fHeight, fRowLen,
            IEGlobalSettings().ImageProcThreads(int64_t(fWidth) * fHeight / Quicker), [&](int first, int end, int) {
                std::memcpy(Scanline(first), source.Scanline(first), fRowLen * size_t(end - first));
            });
    else
        for (int y = 0; y < fHeight; ++y)
            std::memcpy(Scanline(y), source.Scanline(y), std::min(fRowLen, source.fRowLen));
    fPalette = source.fPalette;
    fPaletteUsed = source.fPaletteUsed;
    BlackValue = source.BlackValue;
    WhiteValue = source.WhiteValue;
    fFull = source.fFull;
}

void TIEBitmap::AssignEx(const TIEBitmap& source)
{
    if (this != &source)
        CopyImageFrom(source);
}

void TIEBitmap::SwitchTo(TIEBitmap& other) noexcept
{
    fStore.Swap(other.fStore);
    std::swap(fBits, other.fBits);
    std::swap(fRowLen, other.fRowLen);
    std::swap(fWidth, other.fWidth);
    std::swap(fHeight, other.fHeight);
    std::swap(fFormat, other.fFormat);
    std::swap(fFull, other.fFull);
    std::swap(fPaletteUsed, other.fPaletteUsed);
    std::swap(fPalette, other.fPalette);
    std::swap(fAlpha, other.fAlpha);
    std::swap(fImage, other.fImage);
    std::swap(BlackValue, other.BlackValue);
    std::swap(WhiteValue, other.WhiteValue);
}

void TIEBitmap::SetPalette(std::span<const TRGB> colors)
{
    const size_t count = std::min<size_t>(colors.size(), fPalette.size());
    std::copy_n(colors.begin(), count, fPalette.begin());
    std::fill(fPalette.begin() + std::ptrdiff_t(count), fPalette.end(), TRGB {});
    fPaletteUsed = int(count);
}

void TIEBitmap::CopyPaletteTo(TIEBitmap& destination) const
{
    destination.fPalette = fPalette;
    destination.fPaletteUsed = fPaletteUsed;
}

TIELocation TIEBitmap::Location() const
{
    return fImage ? ieTBitmap : IsEmpty() ? fLocation : fStore.Location();
}

void TIEBitmap::SetLocation(TIELocation location)
{
    fLocation = location;
    if (IsEmpty() || fImage)
        return;
    const size_t size = fRowLen * size_t(fHeight);
    const TIELocation wanted = location == ieFile && int64_t(size) >= MinFileSize() ? ieFile : ieMemory;
    TIEPixelStore store;
    if (wanted == fStore.Location() || !store.Allocate(size, wanted))
        return;
    std::memcpy(store.Data(), fBits, size);
    if (wanted == ieFile) // the file keeps the pixels, and they come back when somebody reads them
        madvise(store.Data(), size, MADV_DONTNEED);
    fStore.Swap(store);
    fBits = fStore.Data();
}

int64_t TIEBitmap::MinFileSize() const
{
    return fMinFileSize >= 0 ? fMinFileSize : IEGlobalSettings().MinFileSize;
}

void TIEBitmap::Changed(QRect part)
{
    Modified = true;
    Change.ChangedPart(part.isEmpty() ? QRect(0, 0, fWidth, fHeight) : part);
    if (OnChange)
        OnChange();
}

bool TIEBitmap::EffectsChain_Enabled() const
{
    return fEffectsChain && fEffectsChain->Enabled();
}

bool TIEBitmap::UpdateEffectsChain()
{
    return EffectsChain_Enabled() && fEffectsChain->Update(false);
}

void TIEBitmap::ResetEffectsChain(bool discard)
{
    if (fEffectsChain)
        fEffectsChain->ResetChain(discard);
}

void TIEBitmap::SaveState()
{
    fSavedState = std::make_unique<TIEBitmap>(*this);
}

void TIEBitmap::RestoreState()
{
    if (!fSavedState)
        return;
    SwitchTo(*fSavedState);
    fSavedState.reset();
}
