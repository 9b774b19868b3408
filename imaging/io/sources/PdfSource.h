// The pages of a PDF file as pictures, on white paper.
#pragma once

#include "imaging/io/sources/ContainerReader.h"

#include <QImage>

#include <functional>
#include <vector>

class TIEPDFDocument;

class TIEPDFSource : public TIEContainerReader
{
public:
    TIEPDFSource(); // as large as each record's LoadToWidth and LoadToHeight ask
    // Pages are fitted into the size. A side that isn't above 0 follows the other; without both, they have 200 dots
    // an inch, scans up to 300, and large ones fewer.
    TIEPDFSource(QSize size, const QString& password);
    ~TIEPDFSource() override;

private:
    int Open(QIODevice& stream, TProgressRec& progress) override;
    void ReadFrame(int index, TIEBitmap* bitmap, TIOParams& params, TProgressRec& progress) override;
    QImage DrawSharp(int index, QSize size, QSize paper, int mostSeconds, const std::function<bool()>& goOn);
    QSize SizeWanted(const TIOParams& params) const;
    void ReadByPlugIn(TIEBitmap* bitmap, TIOParams& params, TProgressRec& progress);

    const std::optional<QSize> fSize;
    const QString fPassword; // never goes into a record, which may be saved
    std::unique_ptr<TIEPDFDocument> fDocument; // none with a plug-in
    QIODevice* fStream = nullptr;
    QString fVersion;
    std::vector<QSize> fPictures;
    size_t fHash = 0; // of the file
};

// 0 when it can't be opened. Without an engine, what the page tree says.
int IEPDFPageCount(QIODevice& stream, const QString& password = {});
int IEPDFPageCountFile(const QString& fileName, const QString& password = {});
