// Reads the elements of a DICOM file: PS3.10 section 7, PS3.5 section 7.
#pragma once

#include "imaging/io/dicom/DicomTags.h"

// Tags as group and element in one number.
enum TDicomKey : uint32_t {
    dkTransferSyntax = 0x0002'0010,
    dkFloatPixelData = 0x7FE0'0008,
    dkDoublePixelData = 0x7FE0'0009,
    dkPixelData = 0x7FE0'0010,
    dkItem = 0xFFFE'E000,
    dkItemEnd = 0xFFFE'E00D,
    dkSequenceEnd = 0xFFFE'E0DD
};

constexpr int DicomPreambleSize = 128;
constexpr uint32_t DicomUndefinedLength = 0xFFFF'FFFF;

// How a file is coded, and where its pixels are. Positions count from its beginning.
struct TDicomLayout
{
    bool Implicit = false; // no preamble and mark
    bool ImplicitElements = false; // the last element came without its value representation
    bool LittleEndian = true;
    bool IsDamaged = false; // the list doesn't hold all that the file does
    QByteArray TransferSyntax;
    int64_t ThumbPos = -1; // pixel data that is a plain JPEG file
    int64_t ThumbLength = 0;
    int64_t LastTagPos = 0; // the element of the main pixel data, where there is one
    int64_t ImagePos = -1; // its value
    int64_t ImageLength = 0;
    uint32_t ImageKey = dkPixelData;
    TIEDicomTagType ImageType = dvOB;

    bool IsDeflated() const;
};

// From the stream's position to the main pixel data. `start` is where the file begins. Nothing in it fails: what makes
// no sense ends the list.
void IEReadDicomDataSet(QIODevice& stream, int64_t start, TDicomLayout& layout, TIEDicomTags& tags);

// The value is the items of compressed pixel data with their delimiter, as that of an icon can be.
bool IEIsEncapsulated(const TIEDicomTag& tag);
