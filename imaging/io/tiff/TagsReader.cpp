#include "imaging/io/tiff/TagsReader.h"

#include <QFile>

TIETIFTagsReader::TIETIFTagsReader(const QString& fileName, int imageIndex)
    : fFileStream(std::make_shared<QFile>(fileName))
{
    if (fFileStream->open(QIODevice::ReadOnly))
        Open(*fFileStream, imageIndex);
}

TIETIFTagsReader::TIETIFTagsReader(QIODevice& stream, int imageIndex)
{
    Open(stream, imageIndex);
}

TIETIFTagsReader::TIETIFTagsReader(const TIETIFTagsReader& tagReader, int ifdTag)
    : fFileStream(tagReader.fFileStream)
    , fIFD(tagReader.fIFD.SubIFD(ifdTag))
    , fImageCount(fIFD.NumTags() > 0)
{ }

TIETIFTagsReader::~TIETIFTagsReader() = default;

void TIETIFTagsReader::Open(QIODevice& stream, int imageIndex)
{
    fIFD = TIETIFFIFDReader(stream);
    uint64_t first = 0;
    if (fIFD.ReadHeader(first))
        fIFD.ReadIFD(imageIndex, first, fImageCount);
}
