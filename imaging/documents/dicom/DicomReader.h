// Reads DICOM files (PS3.10), and data sets without preamble.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/documents/dicom/DicomDataSet.h"
#include "imaging/documents/dicom/DicomFragments.h"
#include "imaging/documents/dicom/DicomImage.h"

class TIEBitmap;
class TIOParams;
struct TDicomFrame;

// Header and tags once, then any frames.
class TDicomReadContext : public TDicomLayout, public TDicomImage
{
public:
    TDicomReadContext(QIODevice& stream, const TProgressRec& progress) { Attach(stream, progress); }
    void Attach(QIODevice& stream, const TProgressRec& progress); // the same file, standing at its start

    void ReadHeader();
    void ReadTags(TIOParams& params); // the record's rescale and window hold where the file has none
    // Fills the record and decodes frame params.ImageIndex; `imageStream` takes its bytes as they are stored.
    void GetImage(TIEBitmap* bitmap, TIOParams& params, bool paramsOnly, QIODevice* imageStream = nullptr);

    // GetImage leaves the window that it used, which may have come from the frame's samples.
    double GetWindowWidth() const { return WindowWidth; }
    double GetWindowCenter() const { return WindowCenter; }
    void SetWindowWidth(double width) { WindowWidth = width; }
    void SetWindowCenter(double center) { WindowCenter = center; }

private:
    void FillParams(TIOParams& params) const;
    bool CanDecode() const;
    bool IsEncapsulated() const;
    QByteArray ReadBytes(int64_t position, int64_t count) const;
    bool DecodeNative(int index, TDicomFrame& frame, QByteArray& stored) const;
    bool Decode(int index, TDicomFrame& frame, QByteArray& stored);

    QIODevice* fStream = nullptr;
    int64_t fStart = 0;
    TProgressRec fProgress;
    TDicomFragments fFragments;
};

bool IsDICOMStream(QIODevice& stream); // keeps the position

// A file without pixel data leaves the bitmap empty, and DICOM_ContainsImage false.
void ReadDICOMStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);

int IEDICOMGetFrameCount(QIODevice& stream); // keeps the position
int IEDICOMGetFrameCountFile(const QString& fileName);
