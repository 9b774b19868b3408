#include "imaging/io/streams/DecodingBudget.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/streams/MemoryTurn.h"

#include <QIODevice>
#include <QLocale>

namespace {

constexpr double Endless = 4e18; // within 63 bits

int64_t BudgetOf(int64_t fileSize)
{
    constexpr double UsualPerByte = 100; // more than photos take: these may be larger than the machine's memory
    const TIEIOSettings& settings = IEIOSettings();
    const double size = double(std::max<int64_t>(fileSize, 0));
    const double most = std::max(double(TIEMemoryTurn::Shared()), UsualPerByte * size);
    const double budget = double(settings.DecodingBudgetBase) + double(settings.DecodingBudgetPerByte) * size;
    return int64_t(std::min({ budget, most, Endless }));
}

// Large drawings take less time for each byte than small ones.
int64_t WorkOf(int64_t fileSize)
{
    const TIEIOSettings& settings = IEIOSettings();
    const double size = double(std::max<int64_t>(fileSize, 0));
    const double work = 2.0 * double(settings.DecodingBudgetBase) + double(settings.DecodingBudgetPerByte) * size / 2;
    return int64_t(std::min(work, Endless));
}

bool TakeFrom(std::atomic<int64_t>& account, double amount)
{
    int64_t left = account;
    while (amount >= 0 && amount <= double(left))
        if (account.compare_exchange_weak(left, left - int64_t(amount)))
            return true;
    return false;
}

QString SizeText(double bytes)
{
    return QLocale::c().formattedDataSize(int64_t(std::min(bytes, Endless)), 0);
}

} // namespace

TIEDecodingBudget::TIEDecodingBudget(int64_t fileSize)
    : fTotal(BudgetOf(fileSize))
    , fLeft(fTotal)
    , fWorkLeft(WorkOf(fileSize))
{ }

bool TIEDecodingBudget::Take(double bytes)
{
    return TakeFrom(fLeft, bytes);
}

bool TIEDecodingBudget::TakeWork(double work)
{
    return TakeFrom(fWorkLeft, work);
}

TIEBudgetScope::TIEBudgetScope(const QIODevice& stream, TProgressRec& progress)
    : fOwn(stream.size() - stream.pos())
    , fProgress(progress)
{
    if (!progress.Budget)
        progress.Budget = &fOwn;
}

TIEBudgetScope::~TIEBudgetScope()
{
    if (fProgress.Budget == &fOwn)
        fProgress.Budget = nullptr;
}

bool IEClaimDecoded(double bytes, const TProgressRec& progress)
{
    TIEDecodingBudget ofEmptyFile(0);
    TIEDecodingBudget& budget = progress.Budget ? *progress.Budget : ofEmptyFile;
    if (budget.Take(bytes)) {
        TIEMemoryTurn* const turn = TIEMemoryTurn::OfThisThread();
        return !turn || turn->Take(int64_t(bytes)) || progress.AbortNoMemory();
    }
    return progress.Abort(QStringLiteral("The image is too large for the size of its file: it would take more than the "
                                         "decoding budget of %1.")
                              .arg(SizeText(double(budget.Total()))),
        iefkOverBudget);
}

double IEDecodableBytes(const TProgressRec& progress)
{
    return double(progress.Budget ? progress.Budget->Left() : TIEDecodingBudget(0).Left());
}

bool IEClaimWork(double work, const TProgressRec& progress)
{
    TIEDecodingBudget ofEmptyFile(0);
    return (progress.Budget ? *progress.Budget : ofEmptyFile).TakeWork(work)
        || progress.Abort(
            QStringLiteral("The drawing is too complex for the size of its file: it would take too long."),
            iefkOverBudget);
}

bool IEClaimDecoded(int64_t width, int64_t height, int bitsPerPixel, const TProgressRec& progress)
{
    const double rowBytes = std::ceil(double(width) * bitsPerPixel / 32) * 4; // as a bitmap pads them
    return IEClaimDecoded(rowBytes * double(height), progress);
}

bool IEAllocateDecoded(TIEBitmap& bitmap, int64_t width, int64_t height, TIEPixelFormat format,
    const TProgressRec& progress, bool alphaPlane)
{
    if (width < 1 || height < 1 || width > INT_MAX || height > INT_MAX)
        return progress.AbortDamaged(QStringLiteral("its size is impossible"));
    return IEClaimDecoded(width, height, IEBitsPerPixel(format) + (alphaPlane ? 8 : 0), progress)
        && (bitmap.Allocate(int(width), int(height), format) || progress.AbortNoMemory());
}
