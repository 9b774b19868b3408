#include "imaging/io/tiff/TiffStoredPage.h"

namespace {

thread_local const TIETIFFStoredPage* Written = nullptr;

} // namespace

TIETIFFStoredPage::TIETIFFStoredPage(std::unique_ptr<QFile> file, int page)
    : File(std::move(file))
    , Page(page)
{
    Written = this;
}

TIETIFFStoredPage::~TIETIFFStoredPage()
{
    Written = nullptr;
}

const TIETIFFStoredPage* TIETIFFStoredPage::OfThisThread()
{
    return Written;
}
