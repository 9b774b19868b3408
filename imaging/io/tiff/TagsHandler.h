// The maker note of a photo: a maker's private tags. Its bytes are kept as they are; only the offsets in them follow
// when the note gets another place, so that nothing a maker stored is lost.
#pragma once

#include "imaging/io/tiff/IfdReader.h"

class TIETagsHandler
{
public:
    static constexpr int MaxLength = 65000; // of a note that is written

    void Clear() { *this = TIETagsHandler(); }
    void Assign(const TIETagsHandler& source) { *this = source; }

    // `position` is the note's place behind the TIFF header of the block that holds it, `littleEndian` that block's
    // byte order. A note of unknown layout gives false; its bytes are kept unless `clearOnFail` is set.
    bool ReadFromBuffer(const QByteArray& note, uint32_t position, bool littleEndian, bool clearOnFail = false);
    void ReadFromBufferUnparse(const QByteArray& note, uint32_t position);
    void SetBytes(const QByteArray& note); // of the same layout, with other values
    // Of the same length as the old one, else that stays. So it does where a program has moved the note, and no footer
    // tells from where.
    void SetValue(int tag, const QByteArray& value);
    // The note as it has to stand at another place. Empty when it is too long.
    QByteArray WriteToBuffer(uint32_t position) const;

    const QByteArray& UnparsedData() const { return fUnparsedData; }
    int UnparsedDataLength() const { return int(fUnparsedData.size()); }
    uint32_t Position() const { return fPosition; }
    bool IsDecoded() const { return fIFD.NumTags() > 0; }
    const TIETIFFIFDReader& IFD() const { return fIFD; }

    // ---- Values; 0, empty or the default when the tag is absent
    bool TagExists(int tag) const { return fIFD.Has(tag); }
    int TagLength(int tag) const { return int(fIFD.ReadRawData(tag).size()); }
    int GetDataType(int tag) const { return TagExists(tag) ? fIFD.GetDataType(fIFD.FindTAG(tag)) : 0; }
    int GetInteger(int tag) const { return int(fIFD.ReadInteger(tag, 0, 0)); }
    int GetIntegerIndexed(int tag, int index) const { return int(fIFD.ReadInteger(tag, index, 0)); }
    double GetRational(int tag, double def = 0) const { return fIFD.ReadRational(tag, 0, def); }
    double GetRationalIndexed(int tag, int index, double def = 0) const { return fIFD.ReadRational(tag, index, def); }
    std::vector<int64_t> GetIntegerArray(int tag) const { return fIFD.ReadArrayIntegers(tag); }
    QByteArray GetRawData(int tag) const { return fIFD.ReadRawData(tag); }
    QByteArray GetString(int tag) const { return fIFD.ReadString(tag, false); }

private:
    bool HoldsItsValues() const;

    QByteArray fUnparsedData;
    uint32_t fPosition = 0;
    bool fAbsolute = false; // offsets count from the enclosing TIFF header, not from the note
    uint32_t fDirectory = 0; // its place in the note
    TIETIFFIFDReader fIFD;
};
