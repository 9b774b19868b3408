// From stored samples to what is shown: rescale, window and inversion, DICOM PS3.3 C.11.1 and C.11.2.
#pragma once

#include "imaging/documents/dicom/DicomSamples.h"

class TIOParams;

// By params.DICOM_Range. The window that was used is left in the frame's description.
void IEApplyDicomWindow(TDicomFrame& frame, TIOParams& params);

void IEDicomYCbCrToRGB(TIEBitmap& bitmap);
