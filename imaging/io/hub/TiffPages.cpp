// The hub's image as a page of an existing TIFF file.
#include "imaging/io/hub/IOWork.h"
#include "imaging/io/tiff/TiffHandler.h"

int TZidarUdIO::InsertToFileTIFF(const QString& fileName)
{
    return PutIntoTIFF(fileName, false);
}

int TZidarUdIO::ReplaceFileTIFF(const QString& fileName)
{
    return PutIntoTIFF(fileName, true);
}

int TZidarUdIO::PutIntoTIFF(const QString& fileName, bool replace)
{
    const TIEIOOperation operation(*this);
    TIETIFFHandler file;
    if (!file.ReadFile(fileName)) {
        Refuse(QStringLiteral("This is no TIFF file."));
        return 0;
    }
    const int page = std::max(Params().TIFF_ImageIndex, 0);
    if (!file.InsertPageAsImage(*this, page)) {
        Refuse(file.Error());
        return 0;
    }
    if (replace)
        file.DeletePage(page + 1);
    const TIEIOWork work(*this, ieftBeforeOther);
    TProgressRec progress = Progress();
    if (!file.WriteFile(fileName, -1, progress)) {
        Refuse(file.Error());
        return 0;
    }
    return file.PageCount();
}
