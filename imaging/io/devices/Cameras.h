// Cameras, phones and their cards: mounted folders with a DCIM folder (JEITA CP-3461, "Design rule for Camera File
// system").
#pragma once

#include "imaging/io/acquire/Acquire.h"

QList<TIEAcquireSource> IEMountedCameras();
void IEAcquireFromCamera(
    const TIEAcquireParams& params, bool onePage, TProgressRec& progress, const TIEPageEvent& onPage);
