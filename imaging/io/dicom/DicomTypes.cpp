#include "imaging/io/dicom/DicomTypes.h"

#include <algorithm>

namespace {

enum TKind : uint8_t { Other, Numeric, String };

struct TRepresentation
{
    char Name[3];
    TKind Kind;
    uint8_t WordSize = 1;
    bool LongLength = false;
};

constexpr TRepresentation Representations[dvLast + 1] = { { "AE", String }, { "AS", String }, { "AT", Other, 2 },
    { "CS", String }, { "DA", String }, { "DS", String }, { "DT", String }, { "FD", Numeric, 8 }, { "FL", Numeric, 4 },
    { "IS", String }, { "LO", String }, { "LT", String }, { "OB", Other, 1, true }, { "OF", Other, 4, true },
    { "OW", Other, 2, true }, { "PN", String }, { "SH", String }, { "SL", Numeric, 4 }, { "SQ", Other, 1, true },
    { "SS", Numeric, 2 }, { "ST", String }, { "TM", String }, { "UI", String }, { "UL", Numeric, 4 },
    { "UN", Other, 1, true }, { "UR", Other, 1, true }, { "US", Numeric, 2 }, { "UT", String, 1, true },
    { "SS", Numeric, 2 }, { "??", Other, 1, true }, { "OD", Other, 8, true }, { "OL", Other, 4, true },
    { "OV", Other, 8, true }, { "SV", Other, 8, true }, { "UC", String, 1, true }, { "UV", Other, 8, true } };

} // namespace

TIEDicomTagType IEDicomVRFromString(QByteArrayView text)
{
    for (int type = 0; type <= dvLast && text.size() == 2; ++type)
        if (Representations[type].Name[0] == text[0] && Representations[type].Name[1] == text[1])
            return TIEDicomTagType(type);
    return dvUnknown;
}

const char* IEDicomVRToString(TIEDicomTagType type)
{
    return Representations[type].Name;
}

bool IEDicomIsNumeric(TIEDicomTagType type)
{
    return Representations[type].Kind == Numeric;
}

bool IEDicomIsString(TIEDicomTagType type)
{
    return Representations[type].Kind == String;
}

bool IEDicomHasLongLength(TIEDicomTagType type)
{
    return Representations[type].LongLength;
}

int IEDicomWordSize(TIEDicomTagType type)
{
    return Representations[type].WordSize;
}

void IEDicomSwapWords(void* data, size_t size, int wordSize)
{
    auto* word = static_cast<uint8_t*>(data);
    for (size_t count = size / size_t(wordSize); count > 0; --count, word += wordSize)
        std::reverse(word, word + wordSize);
}
