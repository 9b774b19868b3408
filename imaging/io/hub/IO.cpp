#include "imaging/io/hub/IO.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/io/hub/EqualizeDPI.h"
#include "imaging/io/hub/GifFrames.h"
#include "imaging/io/hub/IOWork.h"

TZidarUdIO::TZidarUdIO()
    : fParams(std::make_unique<TIOParams>(this))
    , fOwnBitmap(std::make_unique<TIEBitmap>())
    , fIEBitmap(fOwnBitmap.get())
{ }

TZidarUdIO::TZidarUdIO(TIEBitmap& bitmap)
    : fParams(std::make_unique<TIOParams>(this))
    , fIEBitmap(&bitmap)
{ }

TZidarUdIO::TZidarUdIO(TIEIOView& view)
    : fParams(std::make_unique<TIOParams>(this))
    , fView(&view)
{ }

TZidarUdIO::~TZidarUdIO() = default;

void TZidarUdIO::SetAttachedIEBitmap(TIEBitmap* bitmap)
{
    if (!bitmap && fView)
        return;
    fView = nullptr;
    fIEBitmap = bitmap;
    if (bitmap != fOwnBitmap.get())
        fOwnBitmap.reset();
}

void TZidarUdIO::SetAttachedZidarUd(TIEIOView* view)
{
    if (view == fView)
        return;
    fView = view;
    fOwnBitmap = view ? nullptr : std::make_unique<TIEBitmap>();
    fIEBitmap = fOwnBitmap.get();
}

TIEBitmap* TZidarUdIO::IEBitmap() const
{
    return fView ? fView->IOBitmap() : fIEBitmap;
}

TIOParams& TZidarUdIO::Params() const
{
    const TIEBitmap* bitmap = IEBitmap();
    return bitmap && bitmap->Params ? *bitmap->Params : *fParams;
}

TIEBitmap& TZidarUdIO::CheckAttachedBitmap(bool requireImage) const
{
    TIEBitmap* bitmap = IEBitmap();
    if (!bitmap && fView)
        throw EIEException("Active layer does not contain a bitmap");
    if (!bitmap || (requireImage && bitmap->IsEmpty()))
        throw EIEException("Bitmap is invalid");
    return *bitmap;
}

TProgressRec TZidarUdIO::Progress()
{
    return TProgressRec(fAborting, [this](int percent) { DoIntProgress(percent); });
}

void TZidarUdIO::Abort()
{
    fStopped = true;
    fAborting = true;
}

TIEIOOperation::TIEIOOperation(TZidarUdIO& io)
    : fIO(io)
{
    if (fIO.fOperations++ == 0)
        fIO.fStopped = false;
    fIO.fError.clear();
    fIO.fAborting = false;
    if (fIO.fStopped) // looked at last, so that a stop that comes just now isn't lost
        fIO.fAborting = true;
}

void TZidarUdIO::DoStartWork(TIEIOWorkType work)
{
    switch (work) {
    case ieftBeforeLoad:
        fProgressTask = ietLoading;
        break;
    case ieftBeforeSave:
        fProgressTask = ietSaving;
        break;
    case ieftBeforeAcquire:
        fProgressTask = ietAcquisition;
        break;
    case ieftBeforeOther:
        fProgressTask = ietOtherIO;
        break;
    default:
        throw EIEException("Unexpected Error (#11021)");
    }
    if (fView)
        fView->IONotify(work);
}

void TZidarUdIO::DoFinishWork(TIEIOWorkType work)
{
    if (fView)
        fView->IONotify(work);
    DoIntProgress(100);
    if (OnFinishWork)
        OnFinishWork();
    fProgressTask = ietUnknown;
}

void TZidarUdIO::DoIntProgress(int percent)
{
    if (OnProgress)
        OnProgress(percent);
}

void TZidarUdIO::Update()
{
    if (fView)
        fView->IOBitmapChanged();
    else if (fIEBitmap)
        fIEBitmap->Changed();
}

void TZidarUdIO::ResetModified(bool allLayers)
{
    if (TIEBitmap* bitmap = IEBitmap())
        bitmap->Modified = false;
    if (fView)
        fView->IOResetModified(allLayers);
}

void TZidarUdIO::AdjustDPI()
{
    if (TIEBitmap* bitmap = IEBitmap())
        IEEqualizeDPI(*bitmap, Params(), FilteredAdjustDPI);
}

TColor TZidarUdIO::Background() const
{
    return fView ? fView->IOBackground() : fBackground;
}

void TZidarUdIO::SetBackground(TColor color)
{
    if (!fView)
        fBackground = color;
    else if (ChangeBackground)
        fView->SetIOBackground(color);
}

void TZidarUdIO::SetDefaultDitherMethod(TIEDitherMethod method)
{
    fDefaultDitherMethod = method;
    if (TIEBitmap* bitmap = IEBitmap())
        bitmap->DitherMethod = method;
}
