#include "imaging/io/hub/EqualizeDPI.h"
#include "imaging/io/multiframe/MultiFrameWork.h"

bool TZidarUdMIO::Acquire(bool appendAtEnd, const TIEAcquirer& acquirer)
{
    if (fAcquireOpen)
        return true;
    BeginAcquiring(appendAtEnd);
    return AcquirePages(acquirer);
}

bool TZidarUdMIO::TwainAcquireOpen(bool appendAtEnd)
{
    if (fAcquireOpen || !IEMBitmap())
        return false;
    BeginAcquiring(appendAtEnd);
    return fAcquireOpen = true;
}

bool TZidarUdMIO::TwainAcquirePages(const TIEAcquirer& acquirer)
{
    return fAcquireOpen && AcquirePages(acquirer);
}

void TZidarUdMIO::TwainAcquireClose()
{
    if (std::exchange(fAcquireOpen, false) && OnAcquireClose)
        OnAcquireClose();
}

void TZidarUdMIO::BeginAcquiring(bool appendAtEnd)
{
    const int selected = fMView && !appendAtEnd ? fMView->IOSelectedImage() : -1;
    fTwainNextToInsert = selected >= 0 ? selected : std::numeric_limits<int>::max();
}

bool TZidarUdMIO::AcquirePages(const TIEAcquirer& acquirer)
{
    const TWork work(*this, ietAcquisition);
    if (!IEMBitmap())
        return Refuse(QStringLiteral("There is no list to load into."));
    TProgressRec progress = ProgressOfFrame(0, 1);
    return IERunGuarded(progress,
        [&] { acquirer(AcquireParams, false, progress, [this](TIEBitmap&& page) { AddAcquired(std::move(page)); }); });
}

void TZidarUdMIO::AddAcquired(TIEBitmap&& page)
{
    TIEMultiBitmap::TFrame frame;
    frame.Params = page.Params;
    if (OnAcquireBitmap && OnAcquireBitmap(page, frame.Params->DpiX, frame.Params->DpiY))
        return;
    frame.Bitmap = std::make_unique<TIEBitmap>(std::move(page));
    frame.Bitmap->Params = frame.Params;
    if (AutoAdjustDPI)
        IEEqualizeDPI(*frame.Bitmap, *frame.Params, FilteredAdjustDPI);
    const int index = std::clamp(fTwainNextToInsert, 0, IEMBitmap()->Count());
    AddFrame(index, std::move(frame));
    fTwainNextToInsert = index + 1;
    if (OnAfterAcquireBitmap)
        OnAfterAcquireBitmap(index);
}
