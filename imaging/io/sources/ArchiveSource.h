// The entries of an archive as its frames.
#pragma once

#include "imaging/io/sources/Archive.h"
#include "imaging/io/sources/ContainerReader.h"

class TIEArchiveSource : public TIEContainerReader
{
public:
    explicit TIEArchiveSource(const QString& fileName = {}, const QString& password = {});

    const TIEArchive& Archive() const { return fArchive; } // once it is counted
    void CompleteFrame(TIEMultiBitmap::TFrame& frame) override;

private:
    int Open(QIODevice& stream, TProgressRec& progress) override;
    // The record takes the entry's type.
    void ReadFrame(int index, TIEBitmap* bitmap, TIOParams& params, TProgressRec& progress) override;

    const QString fFileName;
    const QString fPassword;
    TIEArchive fArchive;
    int fUnpacked = -1; // the entry in fContent
    QByteArray fContent;
};
