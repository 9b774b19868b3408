// The inner loops of a separable resampling: one row stretched, and several rows made into one.
#pragma once

#include "imaging/processing/resample/ResampleAxis.h"

#include <cstddef>

// Bytes that must be readable and writable behind each row that is handed to these functions.
constexpr size_t IEResampleSlack = 32;

// Up to here a sum of weighted bytes divided in single precision gives the exact whole quotient.
constexpr int IELargestFastDivisor = 8192;

// Colours: from four bytes a pixel, the last one ignored, to three.
void IEStretchColorRow(const uint8_t* source, uint8_t* dest, const TIEResampleAxis& columns, int first, int last);
// From four bytes a pixel to four, the last one treated like the others: colours are multiplied with alpha before.
void IEStretchAlphaColorRow(const uint8_t* source, uint8_t* dest, const TIEResampleAxis& columns, int first, int last);
void IEStretchGrayRow(const uint8_t* source, uint8_t* dest, const TIEResampleAxis& columns, int first, int last);
// Rows of WeighedRows.h.
void IEStretchWeighedRow(const float* source, float* dest, const TIEResampleAxis& columns, int first, int last);

// `rows` are the ones that `run` names; `count` values of each are combined.
void IECombineRows(const uint8_t* const* rows, const TIEResampleAxis& axis, const TIEResampleAxis::Run& run,
    uint8_t* dest, size_t count);
void IECombineRows(
    const float* const* rows, const TIEResampleAxis& axis, const TIEResampleAxis::Run& run, float* dest, size_t count);
