// Where a page lies in a TIFF file that nobody has written into. When it is written unchanged, its coded pixels can be
// copied; compressing them once more would lose some.
#pragma once

#include <QFile>

#include <memory>

class TIEBitmap;
class TIOParams;
struct TProgressRec;

struct TIETIFFStoredPage
{
    std::unique_ptr<QFile> File; // open
    int Page;
};

// What a writer of frames is too, where it can make use of that.
class TIEStoredPageWriter
{
public:
    virtual void AddStoredPage(
        const TIETIFFStoredPage& stored, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress) = 0;

protected:
    ~TIEStoredPageWriter() = default;
};
