// PostScript documents (Level 2) of images, one on each page, fitted to the paper.
// Follows the PostScript Language Reference, second edition, and the Document Structuring Conventions 3.0.
//
//     TIEPSDocument document(stream, params);
//     document.AddPage(bitmap, params, progress); // as often as needed
//     document.Finish(progress);
#pragma once

#include "imaging/bitmap/Progress.h"

#include <QByteArrayView>

class TIEBitmap;
class TIOParams;

class TIEPSDocument
{
public:
    // Writes the header, with title and paper size of the record. The stream must be seekable and stay.
    TIEPSDocument(QIODevice& stream, const TIOParams& params, TProgressRec& progress);

    // Compressed as params.PS_Compression says. The record gets the bits that were written.
    void AddPage(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
    void Finish(const TProgressRec& progress);

private:
    void PutLine(QByteArrayView text, const TProgressRec& progress);
    void PutPageCount(const TProgressRec& progress);

    QIODevice& fStream;
    qint64 fPageCountPosition = 0;
    int fPageCount = 0;
};

void WritePSStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
