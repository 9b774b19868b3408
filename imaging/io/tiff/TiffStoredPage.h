#pragma once

#include <QFile>

// While it lives, the page that this thread writes is that of a TIFF file, unchanged. So its coded pixels can be copied
// where compressing them once more would lose some.
class TIETIFFStoredPage
{
public:
    TIETIFFStoredPage(std::unique_ptr<QFile> file, int page);
    ~TIETIFFStoredPage();
    TIETIFFStoredPage(const TIETIFFStoredPage&) = delete;
    TIETIFFStoredPage& operator=(const TIETIFFStoredPage&) = delete;

    static const TIETIFFStoredPage* OfThisThread(); // or nullptr

    const std::unique_ptr<QFile> File; // open
    const int Page;
};
