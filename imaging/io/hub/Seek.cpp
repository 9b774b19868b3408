// Going to another frame or page.
#include "imaging/io/hub/IOWork.h"
#include "imaging/io/sources/Archive.h"

#include <QScopedValueRollback>

int TZidarUdIO::SeekIndex(TIEIOSeekDestination destination, const QString& fileName)
{
    const int present = Params().ImageIndex, last = Params().ImageCount - 1;
    const int indexes[] = { 0, std::max(0, present - 1), std::min(last, present + 1), last };
    int index = indexes[destination];
    if (fView)
        fView->IOSeek(destination, fileName, index);
    return index;
}

int TZidarUdIO::Seek(TIEIOSeekDestination destination, const QString& fileName)
{
    const TIEIOOperation operation(*this);
    const QString file = fileName.isEmpty() ? Params().Filename : fileName;
    const int index = SeekIndex(destination, file);
    if (index < 0 || (fileName.isEmpty() && index == Params().ImageIndex))
        return std::max(index, -1);
    const QScopedValueRollback seeking(fSeeking, true);
    Params().ImageIndex = index;
    return LoadFromFile(IESplitArchivePath(file).File, true) ? index : -1;
}

int TZidarUdIO::Seek(TIEIOSeekDestination destination, QIODevice& stream, int fileType)
{
    const TIEIOOperation operation(*this);
    const int index = SeekIndex(destination, {});
    if (index < 0)
        return -1;
    Params().ImageIndex = index;
    return LoadFromStream(stream, fileType) ? index : -1;
}
