// Attachment of the engine, and the frame that surrounds every operation.
#include "imaging/processing/engine/Proc.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/Mask.h"
#include "imaging/processing/engine/ProcView.h"
#include "imaging/processing/pixels/HiddenColors.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <QColorSpace>

TZidarUdProc::TZidarUdProc()
{
    OwnBitmap();
}

TZidarUdProc::TZidarUdProc(TIEProcView* owner)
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

void TZidarUdProc::SetAttachedZidarUd(TIEProcView* view)
{
    Detach();
    if (!view) {
        OwnBitmap();
        return;
    }
    fZidarUdView = view;
    fIEBitmap = &view->ProcBitmap();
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
        fIEBitmap = &fZidarUdView->ProcBitmap();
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

// Not in the middle of an operation, whose work on a channel would be lost.
void TZidarUdProc::PrepareView()
{
    if (fZidarUdView && fProgressTask == ietUnknown)
        fZidarUdView->PrepareProcBitmap();
}

void TZidarUdProc::CheckBitmapAvailable()
{
    PrepareView();
    if (fZidarUdView && !fZidarUdView->LayerBitmap(fZidarUdView->LayerId(fZidarUdView->LayersCurrent())))
        throw EIEException("Active layer does not contain a bitmap");
}

bool TZidarUdProc::PrepareBitmap(TIEPixelFormats allowed, bool checkAvailable)
{
    if (checkAvailable)
        CheckBitmapAvailable();
    else
        PrepareView();
    if (fBitmap)
        fIEBitmap->EncapsulateQImage(fBitmap); // it may have another size or format by now
    const bool accepted = fIEBitmap->CheckFormat(allowed, AutoConvertFormat);
    if (!accepted && AutoConvertFormat)
        IERaiseNoMemory();
    return accepted;
}

// A view that shows one channel hands the engine that plane in place of its layer's image.
TIEBitmap& TZidarUdProc::AllChannels() const
{
    TIEBitmap* const image =
        fZidarUdView ? fZidarUdView->LayerBitmap(fZidarUdView->LayerId(fZidarUdView->LayersCurrent())) : nullptr;
    return image ? *image : *fIEBitmap;
}

bool TZidarUdProc::WorksOnChannel() const
{
    return &AllChannels() != fIEBitmap;
}

void TZidarUdProc::CheckNotChannel()
{
    if (WorksOnChannel())
        throw EIEException("Method unsupported for this channel");
}

bool TZidarUdProc::GetReSel(int& x1, int& y1, int& x2, int& y2, std::span<const QPoint>& polygon, const TIEMask*& mask)
{
    const bool selected = GetReSel(x1, y1, x2, y2, mask);
    polygon = selected && fZidarUdView ? fZidarUdView->PolySel() : std::span<const QPoint>();
    return selected;
}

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

namespace {

std::shared_ptr<const TIEMask> MaskOf(const TIEArea& area, const TIEBitmap& bitmap)
{
    auto mask = std::make_shared<TIEMask>();
    IECheckMemory(mask->AllocateBits(bitmap.Width(), bitmap.Height(), 1));
    mask->DrawRectangle({ area.x1, area.y1, area.Width(), area.Height() }, 1);
    return mask;
}

void CutOut(TIEProcArea& area, const QRect& box, bool withAlpha)
{
    auto part = std::make_unique<TIEBitmap>(
        IECopyOfArea(*area.Bitmap, { box.left(), box.top(), box.right() + 1, box.bottom() + 1 }, withAlpha));
    static_cast<TIEArea&>(area) = TIEArea::Of(*part);
    area.Extracted = std::move(part);
    area.Bitmap = area.Extracted.get();
}

} // namespace

void TZidarUdProc::SelectArea(TIEProcArea& area, bool extract, bool withAlpha)
{
    const bool selected = GetReSel(area.x1, area.y1, area.x2, area.y2, area.Mask);
    area.Bitmap = fIEBitmap;
    if (selected && !fZidarUdView && !area.IsEmpty()) {
        area.Rectangle = MaskOf(area, *fIEBitmap);
        area.Mask = area.Rectangle.get();
    }
    if (extract && area.Mask && !area.Mask->IsEmpty())
        CutOut(area, area.Mask->Bounds(), withAlpha);
}

void TZidarUdProc::WriteBack(TIEProcArea& area)
{
    if (!area.Extracted)
        return;
    const TIEBitmap *alpha = area.Extracted->AlphaChannelOpt(), *before = fIEBitmap->AlphaChannelOpt();
    const bool withAlpha = alpha && (!alpha->Full() || (before && !before->Full()));
    area.Mask->CopyIEBitmap(*fIEBitmap, *area.Extracted, false, true, withAlpha);
    fIEBitmap->SynchronizeRGBA(true);
    area.Extracted.reset();
}

namespace {

QSize PictureSize(const TIEBitmap& bitmap)
{
    return { bitmap.Width(), bitmap.Height() };
}

// What an operation did to an image that had this size and these changes. What it called may have told already.
TIEPictureChange ChangeSince(const TIEPictureChange& before, QSize size, const TIEBitmap& image,
    const std::optional<QTransform>& move, bool isBent)
{
    const QSize now = PictureSize(image);
    const TIEPictureChange& told = image.Change;
    const bool isTold = (before.Move && !told.Move)
        || (told.After == now && (told.Turns != before.Turns || told.After != before.After));
    TIEPictureChange change = isTold ? told : before;
    if (isBent || (!isTold && !move && size != now))
        change.Move.reset();
    if (!isTold && move)
        change.Moved(*move, size, now);
    change.Pixels |= !change.Move || (!isTold && (!move || move->isIdentity()));
    return change;
}

template <typename Work> void WorkOnVisible(TIEBitmap& bitmap, TIEHiddenPixels covered, const Work& work)
{
    TIEHiddenColors hidden(bitmap, covered);
    work();
    hidden.PutBack();
}

} // namespace

void TZidarUdProc::TellPictureMoved(const QTransform& moved)
{
    fPictureMove = moved;
    if (fZidarUdView)
        fZidarUdView->ProcPictureMoved(moved);
}

// What is saved joins the undo list only when the change is made.
bool TZidarUdProc::ChangeImage(
    const QString& opName, const TIEOperation& operation, TIEPixelFormats allowed, const std::function<bool()>& change)
{
    const TIETask task = fProgressTask;
    const TIEPictureChange changeBefore = fIEBitmap->Change;
    const QSize sizeBefore = PictureSize(*fIEBitmap);
    TIEPictureChange partChanged = changeBefore;
    const QRect whole({}, sizeBefore), changedArea = Selected() ? SelectedRect() : whole;
    const bool leavesHoles = fZidarUdView && Selected() && !fZidarUdView->SelectionMask().Full();
    if (changedArea != whole || leavesHoles || operation.Places == iepCover)
        partChanged.ChangedPart(changedArea);
    TIEUndoObject before;
    if (AutoUndo && UndoLimit > 0 && operation != ieopNoUndo) {
        if (fZidarUdView && operation.Places == iepMove)
            before.Step = fZidarUdView->ProcRememberPlaces();
        if (!before.Step)
            before = MakeUndoObject(ieuImage, nullptr);
        if (!before.IsEmpty() && operation.Places == iepMove && fZidarUdView
            && fZidarUdView->Selected()) // that drops it
            before.Stream = MakeUndoObject(ieuSelection, nullptr).Stream;
    }
    std::unique_ptr<TIEBitmap> unconverted;
    if (before.IsEmpty() && AutoConvertFormat && PrepareBitmap({}, false) && !allowed.Accepts(fIEBitmap->PixelFormat()))
        unconverted = std::make_unique<TIEBitmap>(*fIEBitmap);
    bool changed = false;
    fPictureMove = {};
    try {
        changed = change();
    } catch (...) {
        const auto savedImage = [&] {
            return before.Step  ? before.Step->Bitmaps().front()
                : before.Bitmap ? before.Bitmap.get()
                                : unconverted.get();
        };
        if (TIEBitmap* saved = savedImage()) {
            fIEBitmap->SwitchTo(*saved); // takes no memory, of which there may be none
            fIEBitmap->TakeMeaningOf(*saved);
            UpdateAttachedImage();
        }
        if (OnFinishWork)
            OnFinishWork();
        SetProgressTask(task);
        throw;
    }
    if (!before.IsEmpty())
        AddChange(std::move(before), opName, operation, ieuImage);
    if (changed) {
        TIEPictureChange change =
            ChangeSince(changeBefore, sizeBefore, *fIEBitmap, fPictureMove, operation.Places == iepBend);
        change.Parts = partChanged.Parts;
        Update();
        fIEBitmap->Change = change;
        FinishWork();
    }
    return changed;
}

bool TZidarUdProc::ProcessSelection(const QString& opName, const TIEOperation& operation, TIEPixelFormats allowed,
    const TSelectionWork& work, bool extractRegion)
{
    CheckBitmapAvailable();
    return ChangeImage(opName, operation, allowed, [&] {
        TIEProcArea area;
        if (!BeginImageProcessing(allowed, area, {}, ieopNoUndo, extractRegion))
            return false;
        if (!area.IsEmpty())
            WorkOnVisible(*area.Bitmap, operation.Hidden, [&] { work(*area.Bitmap, area); });
        WriteBack(area);
        return true;
    });
}

bool TZidarUdProc::AnalyseSelection(TIEPixelFormats allowed, const TAnalysisWork& work)
{
    TIEProcArea area;
    return BeginImageAnalysis(allowed, area) && Analyse(area, work);
}

bool TZidarUdProc::AnalyseImage(TIEPixelFormats allowed, const TAnalysisWork& work)
{
    return LookAtImage(allowed, [&](const TIEBitmap&, const TIEProcArea& area) { Analyse(area, work); });
}

bool TZidarUdProc::LookAtImage(TIEPixelFormats allowed, const TAnalysisWork& look)
{
    PrepareBitmap({}, true);
    TIEProcArea area;
    SelectArea(area, false, false);
    if (!ConvertForAnalysis(area, allowed))
        return false;
    look(*area.Bitmap, area);
    return true;
}

bool TZidarUdProc::Analyse(const TIEProcArea& area, const TAnalysisWork& work)
{
    SetProgressTask(ietAnalysis);
    try {
        work(*area.Bitmap, area);
    } catch (...) {
        FinishWork();
        throw;
    }
    FinishWork();
    return true;
}

bool TZidarUdProc::AnalyseWholeImage(TIEPixelFormats allowed, const std::function<void(const TIEBitmap&)>& work)
{
    if (!PrepareBitmap(AutoConvertFormat ? TIEPixelFormats() : allowed, true))
        return false;
    TIEBitmap converted;
    if (!allowed.Accepts(fIEBitmap->PixelFormat())) {
        converted = IECopyOfArea(*fIEBitmap, TIEArea::Of(*fIEBitmap), true);
        if (!converted.CheckFormat(allowed, true))
            return false;
    }
    SetProgressTask(ietAnalysis);
    try {
        work(converted.IsEmpty() ? *fIEBitmap : converted);
    } catch (...) {
        FinishWork();
        throw;
    }
    FinishWork();
    return true;
}

bool TZidarUdProc::ProcessRegion(const QString& opName, const TIEOperation& operation, TIEPixelFormats allowed,
    const std::function<void(TIEBitmap&)>& work)
{
    return ProcessSelection(opName, operation, allowed, [&](TIEBitmap& bitmap, const TIEArea&) { work(bitmap); });
}

bool TZidarUdProc::ProcessWholeImage(
    const QString& opName, const TIEOperation& operation, TIETask task, const std::function<void(TIEBitmap&)>& work)
{
    return ProcessWholeImage(opName, operation, task, {}, work);
}

bool TZidarUdProc::ProcessWholeImage(const QString& opName, const TIEOperation& operation, TIETask task,
    TIEPixelFormats allowed, const std::function<void(TIEBitmap&)>& work)
{
    if (!PrepareBitmap(AutoConvertFormat ? TIEPixelFormats() : allowed, true))
        return false;
    CheckNotChannel();
    const TIEOperation noted(opName.isEmpty() ? ieopNoUndo : int(operation), operation.Hidden, operation.Places);
    return ChangeImage(opName, noted, allowed, [&] {
        if (!fIEBitmap->CheckFormat(allowed, true))
            IERaiseNoMemory();
        if (task != ietUnknown)
            SetProgressTask(task);
        WorkOnVisible(*fIEBitmap, operation.Hidden, [&] { work(*fIEBitmap); });
        return true;
    });
}

bool TZidarUdProc::BeginImageProcessing(
    TIEPixelFormats allowed, TIEProcArea& area, const QString& opName, int opId, bool extractRegion)
{
    CheckBitmapAvailable();
    if (AutoUndo && opId != ieopNoUndo)
        SaveUndo(opName, ieuImage, true, opId);
    if (!PrepareBitmap(allowed, true))
        return false;
    SelectArea(area, extractRegion, true);
    SetProgressTask(ietProcessing);
    return true;
}

void TZidarUdProc::EndImageProcessing(TIEProcArea& area)
{
    WriteBack(area);
    Update();
}

bool TZidarUdProc::BeginImageAnalysis(TIEPixelFormats allowed, TIEProcArea& area)
{
    if (!PrepareBitmap({}, true))
        return false;
    SelectArea(area, true, false);
    if (!ConvertForAnalysis(area, allowed))
        return false;
    SetProgressTask(ietAnalysis);
    return true;
}

// Looking at an image doesn't convert it.
bool TZidarUdProc::ConvertForAnalysis(TIEProcArea& area, TIEPixelFormats allowed)
{
    if (allowed.Accepts(area.Bitmap->PixelFormat()))
        return true;
    if (!AutoConvertFormat)
        return false;
    if (!area.Extracted) {
        area.Extracted = std::make_unique<TIEBitmap>(*fIEBitmap);
        area.Bitmap = area.Extracted.get();
    }
    if (!area.Bitmap->CheckFormat(allowed, true))
        IERaiseNoMemory();
    return true;
}

namespace {

// Keeps what an image knows besides its pixels.
void ReplacePixels(QImage& image, QImage made)
{
    made.setDotsPerMeterX(image.dotsPerMeterX());
    made.setDotsPerMeterY(image.dotsPerMeterY());
    made.setDevicePixelRatio(image.devicePixelRatio());
    made.setColorSpace(image.colorSpace());
    for (const QString& key : image.textKeys())
        made.setText(key, image.text(key));
    image = std::move(made);
}

} // namespace

void TZidarUdProc::UpdateAttachedImage()
{
    if (!fBitmap)
        return;
    if (fIEBitmap->PixelFormat() != ie32RGB) // the image holds no plane of its own
        fIEBitmap->RemoveAlphaChannel(false, clWhite);
    if (fIEBitmap->Location() != ieTBitmap) // the operation made new pixels
        ReplacePixels(*fBitmap, fIEBitmap->ToQImage().copy());
    else if (fIEBitmap->PixelFormat() == ie8p)
        fBitmap->setColorTable(fIEBitmap->PixelsAsQImage().colorTable().first(fIEBitmap->PaletteUsed()));
    else
        return;
    fIEBitmap->EncapsulateQImage(fBitmap);
}

void TZidarUdProc::Update(QRect part)
{
    UpdateAttachedImage();
    fIEBitmap->Changed(part);
    if (fZidarUdView) {
        fIEBitmap->ResetEffectsChain(false);
        fZidarUdView->ProcImageEdited();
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
        fZidarUdView->SetProcTask(task);
}

int TZidarUdProc::GetDefaultDpiX()
{
    return fZidarUdView ? fZidarUdView->ProcResolution().width() : IEGlobalSettings().DefaultDpiX;
}

int TZidarUdProc::GetDefaultDpiY()
{
    return fZidarUdView ? fZidarUdView->ProcResolution().height() : IEGlobalSettings().DefaultDpiY;
}
