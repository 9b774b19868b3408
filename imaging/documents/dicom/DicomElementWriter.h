// Writes data elements: DICOM PS3.5, section 7. Group 0002 is always explicit and little-endian.
#pragma once

#include "imaging/io/dicom/DicomTags.h"

struct TDicomCoding
{
    bool BigEndian = false;
    bool Implicit = false;

    QByteArray Head(uint32_t key, TIEDicomTagType type, uint32_t length) const; // items have no type
    // All lengths are defined, and those of groups counted anew.
    QByteArray Elements(const TIEDicomTags& tags) const;

private:
    QByteArray Element(const TIEDicomTag& tag) const;
};
