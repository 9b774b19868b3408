// Attachment of the engine, and the frame that surrounds every operation.
#include "imaging/processing/engine/Proc.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/io/hub/IO.h"
#include "imaging/layers/View.h"

TZidarUdProc::TZidarUdProc()
{
    OwnBitmap();
}

TZidarUdProc::TZidarUdProc(TIEView* owner)
    : TZidarUdProc()
{
    AutoUndo = owner != nullptr;
    SetAttachedZidarUd(owner);
}

TZidarUdProc::TZidarUdProc(TIEBitmap& bitmap)
    : TZidarUdProc()
{
    SetAttachedIEBitmap(&bitmap);
}

TZidarUdProc::TZidarUdProc(QImage& image)
    : TZidarUdProc()
{
    SetAttachedBitmap(&image);
}

TZidarUdProc::~TZidarUdProc()
{
    Detach();
}

void TZidarUdProc::Detach()
{
    if (fZidarUdView)
        fZidarUdView->RemoveBitmapChangeEvent(fZidarUdViewChangeHandle);
    fZidarUdView = nullptr;
    fZidarUdViewChangeHandle = 0;
    fBitmap = nullptr;
}

void TZidarUdProc::OwnBitmap()
{
    fOwnBitmap = std::make_unique<TIEBitmap>();
    fIEBitmap = fOwnBitmap.get();
}

void TZidarUdProc::SetAttachedZidarUd(TIEView* view)
{
    Detach();
    if (!view) {
        OwnBitmap();
        return;
    }
    fZidarUdView = view;
    fIEBitmap = &view->IEBitmap();
    fOwnBitmap.reset();
    fZidarUdViewChangeHandle =
        view->RegisterBitmapChangeEvent([this](TIEViewChange change) { ViewChanged(change == ievcDestroyed); });
}

void TZidarUdProc::SetAttachedIEBitmap(TIEBitmap* bitmap)
{
    if (!bitmap && fZidarUdView)
        return;
    Detach();
    if (!bitmap) {
        OwnBitmap();
        return;
    }
    fIEBitmap = bitmap;
    fOwnBitmap.reset();
}

void TZidarUdProc::SetAttachedBitmap(QImage* image)
{
    if (!image && fZidarUdView)
        return;
    Detach();
    OwnBitmap();
    fBitmap = image;
    fIEBitmap->EncapsulateQImage(image);
}

void TZidarUdProc::ViewChanged(bool destroyed)
{
    if (destroyed) {
        fZidarUdView = nullptr;
        OwnBitmap();
    } else {
        fIEBitmap = &fZidarUdView->IEBitmap();
    }
}

TColor TZidarUdProc::Background() const
{
    return fZidarUdView ? fZidarUdView->Background() : fBackground;
}

void TZidarUdProc::SetBackground(TColor color)
{
    if (fZidarUdView)
        fZidarUdView->SetBackground(color);
    else
        fBackground = color;
}

bool TZidarUdProc::Selected() const
{
    return fZidarUdView ? fZidarUdView->Selected() : fSelected && fSelectedRight > 0 && fSelectedBottom > 0;
}

void TZidarUdProc::SetSelectedRect(int left, int top, int right, int bottom)
{
    fSelectedLeft = left;
    fSelectedTop = top;
    fSelectedRight = right;
    fSelectedBottom = bottom;
}

QRect TZidarUdProc::SelectedRect()
{
    CheckBitmapAvailable();
    int x1 = 0, y1 = 0, x2 = 0, y2 = 0;
    const TIEMask* mask = nullptr;
    GetReSel(x1, y1, x2, y2, mask);
    return { x1, y1, x2 - x1, y2 - y1 };
}

void TZidarUdProc::CheckBitmapAvailable()
{
    if (fZidarUdView && !fZidarUdView->LayerBitmap(fZidarUdView->LayerId(fZidarUdView->LayersCurrent())))
        throw EIEException("Active layer does not contain a bitmap");
}

bool TZidarUdProc::PrepareBitmap(TIEPixelFormats allowed, bool checkAvailable)
{
    if (checkAvailable)
        CheckBitmapAvailable();
    if (fBitmap)
        fIEBitmap->EncapsulateQImage(fBitmap); // it may have another size or format by now
    return fIEBitmap->CheckFormat(allowed, AutoConvertFormat);
}

void TZidarUdProc::CheckNotChannel() { }

bool TZidarUdProc::GetReSel(int& x1, int& y1, int& x2, int& y2, const TIEMask*& mask)
{
    if (fBitmap && fIEBitmap->Location() == ieTBitmap) // else it was converted for this operation
        fIEBitmap->EncapsulateQImage(fBitmap);
    const int width = fIEBitmap->Width(), height = fIEBitmap->Height();
    mask = nullptr;
    x1 = y1 = 0;
    x2 = width;
    y2 = height;
    if (fZidarUdView) {
        mask = &fZidarUdView->SelectionMask();
        if (!fZidarUdView->Selected())
            return false;
        if (mask->IsEmpty())
            return true;
        x1 = mask->X1();
        y1 = mask->Y1();
        x2 = std::min(mask->X2() + 1, width);
        y2 = std::min(mask->Y2() + 1, height);
        return true;
    }
    if (!fSelected || fSelectedRight <= 0 || fSelectedBottom <= 0)
        return false;
    x1 = std::max(fSelectedLeft, 0);
    y1 = std::max(fSelectedTop, 0);
    x2 = std::min(fSelectedRight, width);
    y2 = std::min(fSelectedBottom, height);
    return true;
}

void TZidarUdProc::ExtractRegion(TIEProcArea& area, bool withAlpha)
{
    if (!area.Mask || area.Mask->IsEmpty())
        return;
    const QRect box = area.Mask->Bounds();
    area.Extracted = std::make_unique<TIEBitmap>(box.width(), box.height(), fIEBitmap->PixelFormat());
    if (area.Extracted->IsEmpty())
        throw EIEException("Not enough memory for the image");
    fIEBitmap->CopyPaletteTo(*area.Extracted);
    fIEBitmap->CopyRectTo(*area.Extracted, box.x(), box.y(), 0, 0, box.width(), box.height(), withAlpha);
    area.Bitmap = area.Extracted.get();
    area.x1 = area.y1 = 0;
    area.x2 = box.width();
    area.y2 = box.height();
}

bool TZidarUdProc::BeginImageProcessing(
    TIEPixelFormats allowed, TIEProcArea& area, const QString& opName, int opId, bool extractRegion)
{
    CheckBitmapAvailable();
    if (AutoUndo && opId != -1)
        SaveUndo(opName, ieuImage, true, opId);
    if (!PrepareBitmap(allowed, true))
        return false;
    GetReSel(area.x1, area.y1, area.x2, area.y2, area.Mask);
    area.Bitmap = fIEBitmap;
    if (extractRegion)
        ExtractRegion(area, true);
    SetProgressTask(ietProcessing);
    return true;
}

void TZidarUdProc::EndImageProcessing(TIEProcArea& area)
{
    if (area.Extracted) {
        area.Mask->CopyIEBitmap(*fIEBitmap, *area.Extracted, false, true, false);
        const TIEBitmap* alpha = area.Extracted->AlphaChannelOpt();
        if (alpha && !alpha->Full() && fIEBitmap->PixelFormat() != ie32RGB) {
            area.Mask->CopyIEBitmap(fIEBitmap->AlphaChannel(), *alpha, false, true, false);
            fIEBitmap->AlphaChannel().SetFull(false);
        }
        area.Extracted.reset();
    }
    Update();
}

bool TZidarUdProc::BeginImageAnalysis(TIEPixelFormats allowed, TIEProcArea& area)
{
    if (!PrepareBitmap(allowed, true))
        return false;
    GetReSel(area.x1, area.y1, area.x2, area.y2, area.Mask);
    area.Bitmap = fIEBitmap;
    ExtractRegion(area, false);
    SetProgressTask(ietAnalysis);
    return true;
}

bool TZidarUdProc::ProcessWholeImage(
    const QString& opName, int opId, TIETask task, const std::function<void(TIEBitmap&)>& work)
{
    if (!PrepareBitmap({}, true))
        return false;
    CheckNotChannel();
    if (AutoUndo && !opName.isEmpty())
        SaveUndo(opName, ieuImage, true, opId);
    if (task != ietUnknown)
        SetProgressTask(task);
    work(*fIEBitmap);
    Update();
    FinishWork();
    return true;
}

void TZidarUdProc::Update()
{
    if (fBitmap) {
        if (fIEBitmap->PixelFormat() != ie32RGB) // the image holds no plane of its own
            fIEBitmap->RemoveAlphaChannel(false, clWhite);
        if (fIEBitmap->Location() != ieTBitmap) { // the operation made new pixels
            *fBitmap = fIEBitmap->ToQImage().copy();
            fIEBitmap->EncapsulateQImage(fBitmap);
        }
    }
    fIEBitmap->Changed();
    if (fZidarUdView) {
        fZidarUdView->UpdateReason = ieurImageEdited;
        fZidarUdView->Update();
        fZidarUdView->ImageChange(1);
    }
}

void TZidarUdProc::FinishWork()
{
    if (OnProgress)
        OnProgress(100);
    if (OnFinishWork)
        OnFinishWork();
    SetProgressTask(ietUnknown);
}

void TZidarUdProc::SetProgressTask(TIETask task)
{
    fProgressTask = task;
    if (fZidarUdView)
        fZidarUdView->ProgressTask = task;
}

int TZidarUdProc::GetDefaultDpiX()
{
    return fZidarUdView ? fZidarUdView->IO().Params().DpiX : IEGlobalSettings().DefaultDpiX;
}

int TZidarUdProc::GetDefaultDpiY()
{
    return fZidarUdView ? fZidarUdView->IO().Params().DpiY : IEGlobalSettings().DefaultDpiY;
}
