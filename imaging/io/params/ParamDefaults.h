// What a new or reset parameter record starts with, for the whole process. Programs set it from their options.
#pragma once

#include "imaging/io/registry/ParamTypes.h"

struct TIOParamDefaults
{
    bool EnableAdjustOrientation = false;
    int JPEG_Quality = 80;
    TIOJPEGDctMethod JPEG_DCTMethod = ioJPEG_ISLOW;
    TIOJPEGScale JPEG_Scale = ioJPEG_FULLSIZE;
    TIOPNGFilter PNG_Filter = ioPNG_FILTER_NONE;
    bool PSD_LoadLayers = false;
    TIEDicomRange DICOM_Range = iedrAdjust;
    bool RAW_AutoAdjustColors = false;
    bool RAW_HalfSize = false;
    bool RAW_GetEmbeddedJpeg = false;
    int RAW_EmbeddedJpegMinWidth = 800;
    int RAW_EmbeddedJpegMinHeight = 800;
    TIERAWEmbeddedJpegLoading RAW_EmbeddedJpegLoading = ierlDefault;
    TIERAWInterpolation RAW_Interpolation = ieRAWInterpolationLinear;
    bool RAW_QuickInterpolate = true;
    bool RAW_UseAutoWB = false;
    bool RAW_UseCameraWB = false;
};

TIOParamDefaults& IEIOParamDefaults();
