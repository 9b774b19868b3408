// Pictures from scanners and cameras. All of it may wait long for a device, so windows call it on a worker.
// (The devices themselves are in io/devices, since cameras are read through the hub.)
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/io/acquire/Scanner.h"

class TIEBitmap;

struct TIEAcquireParams
{
    TIEAcquireSource SelectedSource = {}; // none: the first that is found
    TIEScanSettings Scan = {};
    QStringList CameraFiles = {}; // none: all pictures of the camera, or where one is wanted the newest
};

// A page brings a record with its resolution.
using TIEPageEvent = std::function<void(TIEBitmap&& page)>;
using TIEAcquirer = std::function<void(
    const TIEAcquireParams& params, bool onePage, TProgressRec& progress, const TIEPageEvent& onPage)>;
// Answering true says that the handler has taken care of the page, and the hub leaves it.
using TIEAcquireBitmapEvent = std::function<bool(TIEBitmap& page, int dpiX, int dpiY)>;

QList<TIEAcquireSource> IEAcquireSources(); // scanners, then cameras
// nullptr, and the work aborted with the reason, when it can't be had.
std::unique_ptr<TIEScanner> IEOpenScanner(const TIEAcquireParams& params, const TProgressRec& progress);

// The acquirer that works on the calling thread. Progress counts for each page anew.
void IEAcquire(const TIEAcquireParams& params, bool onePage, TProgressRec& progress, const TIEPageEvent& onPage);
