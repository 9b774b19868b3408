#include "imaging/io/registry/FrameCount.h"

#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/streams/StreamHelpers.h"

#include <QFile>

namespace {

// The count in the dictionary that stands at the top of a document's page tree, else 0.
int PagesOf(QByteArrayView dictionary)
{
    const qsizetype count = dictionary.indexOf("/Count ");
    if (count < 0 || dictionary.contains("/Parent") || !dictionary.contains("/Type /Pages"))
        return 0;
    const auto number = dictionary.sliced(count + 7);
    return std::max(0, number.first(std::max(number.indexOf(' '), qsizetype(0))).toInt());
}

} // namespace

int IEGetFileFramesCount(const QString& fileName, int fileType)
{
    QFile file(fileName);
    if (!IEOpenForReading(file))
        return 0;
    if (fileType == ioUnknown)
        fileType = IEFileTypeOfFile(file, fileName, ieftContentFirst);
    if (fileType == ioUnknown)
        fileType = IEIsArchiveName(fileName) ? ioZIP : ioMPEG;
    const TIEFileFormatInfo* format = IEFileFormats().FindWithVideos(fileType);
    file.seek(0);
    try {
        return !format ? 0 : format->CountFunction ? format->CountFunction(file) : 1;
    } catch (const std::exception&) {
        return 0;
    }
}

int IEScanPDFPageCount(QIODevice& stream)
{
    constexpr qsizetype PieceSize = 1 << 20;
    const qint64 start = stream.pos();
    stream.seek(0);
    QByteArray window;
    qsizetype position = 0; // behind the last dictionary, in the window
    int pages = 0;
    while (!pages) {
        const qsizetype begin = window.indexOf("<<", position);
        const qsizetype end = begin < 0 ? -1 : window.indexOf(">>", begin);
        if (end >= 0) {
            pages = PagesOf(QByteArrayView(window).sliced(begin, end - begin));
            position = end + 2;
            continue;
        }
        // The end of this dictionary may still come, unless it is longer than any is.
        const bool isUnfinished = begin >= 0 && window.size() - begin < PieceSize;
        window = isUnfinished ? window.sliced(begin) : window.right(1);
        position = 0;
        const QByteArray more = stream.read(PieceSize);
        if (more.isEmpty())
            break;
        window += more;
    }
    stream.seek(start);
    return pages;
}
