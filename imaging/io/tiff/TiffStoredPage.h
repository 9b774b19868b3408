// Where a page lies in a TIFF file that nobody has written into. While its pixels are unchanged it is copied as it is
// stored: many kinds of pixels and tags are only understood in part, and compressing once more would lose some.
#pragma once

#include <QString>

class TIOParams;
struct TProgressRec;

struct TIETIFFStoredPage
{
    QString Path; // of an open file
    int Page;
};

// What a writer of frames is too, where it can make use of that.
class TIEStoredPageWriter
{
public:
    // `was` is the record as it is read from the page. False when the pixels have to be written anew: somebody has
    // chosen other options for them, or the page can't be moved.
    [[nodiscard]] virtual bool AddStoredPage(
        const TIETIFFStoredPage& stored, TIOParams& was, TIOParams& params, TProgressRec& progress) = 0;

protected:
    ~TIEStoredPageWriter() = default;
};
