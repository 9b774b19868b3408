// What a view does for the processing engine that is attached to it.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/bitmap/Task.h"
#include "imaging/processing/engine/UndoStore.h"

#include <QPoint>
#include <QSize>

#include <functional>
#include <vector>

class QTransform;
class TIEMask;

enum TIEViewChange : uint8_t {
    ievcBitmap, // the image is another one, or has changed
    ievcDestroyed
};

class TIEProcView
{
public:
    virtual ~TIEProcView() = default;

    using TIEChangeEvent = std::function<void(TIEViewChange)>;
    virtual int RegisterBitmapChangeEvent(TIEChangeEvent event) = 0; // answers a handle
    virtual void RemoveBitmapChangeEvent(int handle) = 0;

    // ---- The images
    virtual void PrepareProcBitmap() = 0; // waits for an image that is on its way, and takes the shown channel anew
    virtual TIEBitmap& ProcBitmap() = 0; // the current layer's image, or a gray copy of the one channel that is shown
    virtual int LayersCurrent() const = 0;
    virtual uint64_t LayerId(int index) const = 0; // by which a layer is known for ever; 0: no such layer
    virtual TIEBitmap* LayerBitmap(uint64_t id) = 0; // nullptr: the layer is gone, or has none
    virtual QSize ProcResolution() = 0; // dots per inch
    virtual TColor Background() const = 0;
    virtual void SetBackground(TColor color) = 0;

    // ---- The selection
    virtual bool Selected() const = 0;
    virtual const TIEMask& SelectionMask() const = 0;
    virtual const std::vector<QPoint>& PolySel() const = 0; // outline of the last shape
    virtual void Deselect() = 0;

    // ---- The undo states that are streams. False: the view keeps no such state.
    virtual bool ProcSaveState(TIEUndoSource source, QIODevice& stream) = 0;
    virtual void ProcRestoreState(TIEUndoSource source, QIODevice& stream) = 0;

    // ---- Notices
    virtual void ProcImageEdited() = 0; // the copy of a channel goes back into the image
    virtual void ProcProportionsChanged() = 0; // the current layer has an image of other proportions
    // The picture was turned, scaled or moved within the image. A step for undo, made before that, covers all that the
    // view then changes; nullptr: nothing but the image.
    virtual std::unique_ptr<TIEUndoStep> ProcRememberPlaces() = 0;
    virtual void ProcPictureMoved(const QTransform& moved) = 0;
    virtual void ProcKeepInSight(const QTransform&) { } // what is seen will lie there in the image that comes now
    virtual void ImageChange() = 0; // the image changed: tells everyone registered
    virtual void SetProcTask(TIETask task) = 0;
};
