// What a view does for the I/O hub that is attached to it.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/bitmap/Task.h"
#include "imaging/io/hub/Attachment.h"
#include "imaging/layers/Layer.h"

struct TProgressRec;

enum TIEIOWorkType : uint8_t {
    ieftBeforeLoad,
    ieftAfterLoad,
    ieftBeforeSave,
    ieftAfterSave,
    ieftBeforeAcquire,
    ieftAfterAcquire,
    ieftBeforeOther,
    ieftAfterOther,
    ieftAborted
};

enum TIEIOSeekDestination : uint8_t { ieioSeekFirst, ieioSeekPrior, ieioSeekNext, ieioSeekLast };

// All of it is called on the thread that calls the hub, never on a worker of the hub.
class TIEIOView : public TIEAttachable
{
public:
    virtual ~TIEIOView() = default;

    // The current layer's bitmap; where that has none, that of layer 0. nullptr: no layer has.
    virtual TIEBitmap* IOBitmap() = 0;
    // Views without layers have no list of them, and are never asked for the rest.
    virtual const TIELayerList* IOLayers() const { return nullptr; }
    virtual void IOClearLayers() { } // only an empty layer 0 stays
    virtual void IOPlaceLayers(TIELayerList /*layers*/, bool /*replace*/, int /*width*/, int /*height*/) { }
    // The layered file is the view's own form. False: the stream holds something else, and nothing has changed.
    virtual bool IOLoadLayers(QIODevice&, TIOParams*, bool /*append*/, TProgressRec&) { return false; }
    virtual void IOSaveLayers(QIODevice&, const TIOParams&, bool /*selectedOnly*/, TProgressRec&) { }
    virtual void IOMoveCurrentLayer(int /*x*/, int /*y*/) { }
    virtual void IOBitmapChanged() { } // a load has replaced the picture
    virtual bool IOAsyncLoading() const { return false; } // the next file is loaded by a worker
    virtual void IOSeek(TIEIOSeekDestination, const QString& /*fileName*/, int& /*index*/) { }
    virtual void IONotify(TIEIOWorkType) { }
    virtual void SetIOTask(TIETask) { }
    virtual void IOResetModified(bool /*allLayers*/) { }
    virtual TColor IOBackground() const { return clBlack; }
    virtual void SetIOBackground(TColor) { }
};
