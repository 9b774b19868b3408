// A read-only view of one directory of a TIFF file.
#pragma once

#include "imaging/io/tiff/IfdReader.h"

class TIETIFTagsReader
{
public:
    TIETIFTagsReader(const QString& fileName, int imageIndex);
    TIETIFTagsReader(QIODevice& stream, int imageIndex); // which must outlive the view
    TIETIFTagsReader(const TIETIFTagsReader& tagReader, int ifdTag); // the directory that a tag points to
    ~TIETIFTagsReader();

    int ImageCount() const { return fImageCount; }
    const TIETIFFIFDReader& IFD() const { return fIFD; }

    bool TagExists(int tag) const { return fIFD.Has(tag); }
    int TagLength(int tag) const { return int(fIFD.ReadRawData(tag).size()); }
    int64_t GetInteger(int tag) const { return fIFD.ReadInteger(tag, 0, 0); }
    int64_t GetIntegerIndexed(int tag, int index) const { return fIFD.ReadInteger(tag, index, 0); }
    double GetRational(int tag, double def = 0) const { return fIFD.ReadRational(tag, 0, def); }
    double GetRationalIndexed(int tag, int index, double def = 0) const { return fIFD.ReadRational(tag, index, def); }
    std::vector<int64_t> GetIntegerArray(int tag) const { return fIFD.ReadArrayIntegers(tag); }
    QByteArray GetRawData(int tag) const { return fIFD.ReadRawData(tag); }
    QByteArray GetString(int tag) const { return fIFD.ReadString(tag, false); }

private:
    void Open(QIODevice& stream, int imageIndex);

    std::shared_ptr<QIODevice> fFileStream; // shared with the views of its sub-directories
    TIETIFFIFDReader fIFD;
    int fImageCount = 0;
};
