// DICOM files made by hand, and loading them.
#pragma once

#include "imaging/io/dicom/DicomTags.h"
#include "imaging/io/hub/IO.h"
#include "platform/ByteReader.h"
#include "tests/support/Codecs.h"

template <typename Word = uint16_t> QByteArray Words(std::initializer_list<int64_t> values, bool bigEndian = false)
{
    QByteArray bytes;
    for (const int64_t value : values) {
        bytes.resize(bytes.size() + qsizetype(sizeof(Word)));
        IEStore(bytes.end() - sizeof(Word), Word(value), bigEndian ? std::endian::big : std::endian::little);
    }
    return bytes;
}

inline QByteArray Item(const QByteArray& value)
{
    return Words({ 0xFFFE, 0xE000 }) + Words<uint32_t>({ value.size() }) + value;
}

inline const QByteArray SequenceEnd = Words({ 0xFFFE, 0xE0DD, 0, 0 });

struct TDicomFile
{
    QByteArray Syntax = ".1"; // what follows "1.2.840.10008.1.2"
    int Width = 4, Height = 1, Samples = 1, Allocated = 8, Stored = 8, Signed = 0;
    QByteArray Photometric = "MONOCHROME2";
    QByteArray Window = "128 256"; // centre and width, then intercept and slope
    QByteArray Frames = "1";

    QByteArray Element(uint32_t key, const QByteArray& type, QByteArray value, bool undefined = false) const
    {
        const bool isMeta = key >> 16 == 2, big = Syntax == ".2" && !isMeta;
        value.append(value.size() % 2, type == "UI" || type == "OB" ? '\0' : ' ');
        const QByteArray tag = Words({ key >> 16, key }, big);
        const QByteArray length = Words<uint32_t>({ undefined ? -1 : value.size() }, big);
        if (Syntax.isEmpty() && !isMeta)
            return tag + length + value;
        const bool isLong = QByteArray("OB OW OF SQ UN UC OD").contains(type);
        return tag + type + (isLong ? Words({ 0 }) + length : Words({ value.size() }, big)) + value;
    }

    QByteArray Header() const
    {
        QByteArray file = QByteArray(128, 0) + "DICM" + Element(0x0002'0010, "UI", "1.2.840.10008.1.2" + Syntax)
            + Element(0x0010'0010, "PN", "Old^Name") + Element(0x0028'0004, "CS", Photometric)
            + Element(0x0028'0008, "IS", Frames);
        for (const auto& [element, value] : { std::pair(0x0002u, Samples), { 0x0010u, Height }, { 0x0011u, Width },
                 { 0x0100u, Allocated }, { 0x0101u, Stored }, { 0x0103u, Signed } })
            file += Element(0x0028'0000 + element, "US", Words({ value }, Syntax == ".2"));
        for (uint32_t key = 0x0028'1050; const QByteArray& number : Window.split(' '))
            file += Element(key++, "DS", number);
        return file;
    }

    QByteArray Native(const QByteArray& pixels, const QByteArray& more = {}) const
    {
        return Header() + more + Element(0x7FE0'0010, Allocated > 8 ? "OW" : "OB", pixels);
    }
    QByteArray Encapsulated(const QByteArray& items) const
    {
        return Header() + Element(0x7FE0'0010, "OB", {}, true) + items + SequenceEnd;
    }
};

struct TLoadedDicom
{
    TIEBitmap Bitmap;
    TZidarUdIO IO { Bitmap };
    bool Ok;

    explicit TLoadedDicom(const QByteArray& file, int index = 0, TIEDicomRange range = iedrAdjust)
    {
        IO.Params().ImageIndex = index;
        IO.Params().DICOM_Range = range;
        Ok = IO.LoadFromBuffer(file, ioDICOM);
    }
    TIEDicomTags& Tags() { return IO.Params().DICOM_Tags(); }

    // All rows, without their padding.
    QByteArray Pixels() const
    {
        QByteArray bytes;
        for (int y = 0; y < Bitmap.Height(); ++y)
            bytes.append(Bitmap.Scanline<char>(y), (Bitmap.Width() * Bitmap.BitCount() + 7) / 8);
        return bytes;
    }
};
