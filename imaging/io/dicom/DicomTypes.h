// The value representations of DICOM PS3.5, section 6.2.
#pragma once

#include <QByteArrayView>

#include <cstdint>

// The ordinals are stored.
// clang-format off
enum TIEDicomTagType : uint8_t {
    dvAE, dvAS, dvAT, dvCS, dvDA, dvDS, dvDT, dvFD, dvFL, dvIS, dvLO, dvLT, dvOB, dvOF, dvOW,
    dvPN, dvSH, dvSL, dvSQ, dvSS, dvST, dvTM, dvUI, dvUL, dvUN, dvUR, dvUS, dvUT, dvUSorSS, dvUnknown,
    dvOD, dvOL, dvOV, dvSV, dvUC, dvUV, dvLast = dvUV
};
// clang-format on

TIEDicomTagType IEDicomVRFromString(QByteArrayView text);
const char* IEDicomVRToString(TIEDicomTagType type);

bool IEDicomIsNumeric(TIEDicomTagType type);
bool IEDicomIsString(TIEDicomTagType type);
bool IEDicomHasLongLength(TIEDicomTagType type); // explicit elements: two reserved bytes, then four of length
int IEDicomWordSize(TIEDicomTagType type); // the bytes that change places with the byte order

void IEDicomSwapWords(void* data, size_t size, int wordSize);
