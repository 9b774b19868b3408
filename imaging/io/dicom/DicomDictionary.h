// The registry of data elements of DICOM PS3.6 and PS3.7. Private elements, those of odd groups, aren't listed.
#pragma once

#include "imaging/io/dicom/DicomTypes.h"

#include <QLatin1String>

enum TIEDicomTagStatus : uint8_t { iedsStandard, iedsRetired, iedsProprietary };

struct TIEDicomTagInfo
{
    uint16_t Group;
    uint16_t Element;
    TIEDicomTagType VR;
    TIEDicomTagStatus Status;
};

int IEDicomTagCount();
int IEDicomTagIndex(uint16_t group, uint16_t element); // -1: not listed
const TIEDicomTagInfo* IEFindDicomTagInfo(uint16_t group, uint16_t element);
TIEDicomTagInfo IEDicomTagInfoAt(int index);

// Empty and proprietary for what isn't listed.
QLatin1String IEDicomTagName(uint16_t group, uint16_t element, TIEDicomTagStatus* status = nullptr);
// dvUSorSS for private elements, dvUnknown for others that aren't listed.
TIEDicomTagType IEDicomTagVR(uint16_t group, uint16_t element);
