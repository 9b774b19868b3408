#include "suite/marks/Marks.h"

#include "controls/widgets/ProgressWindow.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FileFormats.h"

#include <QFileInfo>

#include <map>
#include <mutex>

namespace {

// What the commands that run at one time have written. It goes with the last of them.
struct TWritten
{
    std::mutex Lock; // held from reading a file to replacing it
    int Commands = 0;
    std::map<std::pair<QString, bool>, int> Newest; // the command, by file and kind of mark
};

std::shared_ptr<TWritten> SharedWritten()
{
    static std::weak_ptr<TWritten> current;
    std::shared_ptr<TWritten> written = current.lock();
    if (!written)
        current = written = std::make_shared<TWritten>();
    return written;
}

void MarkFiles(QWidget* window, const QStringList& paths, const TMark& mark, const TMarksDone& done)
{
    const std::shared_ptr<TWritten> written = SharedWritten();
    const auto each = [written, command = ++written->Commands, mark](const QString& path) {
        const std::lock_guard lock(written->Lock);
        int& newest = written->Newest[{ path, mark.Rating.has_value() }];
        if (newest > command)
            return QString();
        newest = command;
        return WriteMark(path, mark);
    };
    RunForFiles(window, QObject::tr("Rating & Color Labels"), paths, each, done,
        QObject::tr("Sorry, failed to inject EXIF tag"));
}

// False when the record has it already.
bool PutMark(TIOParams& params, const TMark& mark)
{
    if (mark.Rating)
        return std::exchange(params.EXIF_XPRating, *mark.Rating) != *mark.Rating;
    return std::exchange(params.EXIF_UserComment, mark.Label) != mark.Label;
}

} // namespace

QString WriteMark(const QString& path, const TMark& mark)
{
    if (!IsKnownImageFormat(path) || QFileInfo(path).isDir())
        return {};
    if (const int content = IEFileTypeOfFile(path, ieftContent);
        (content == ioUnknown ? IEFileTypeOfExtension(path) : content) != ioJPEG)
        return {};
    TZidarUdIO io;
    const auto failure = [&io] { return io.Error().isEmpty() ? QObject::tr("The file is damaged.") : io.Error(); };
    if (!io.ParamsFromFile(path))
        return failure();
    if (!PutMark(io.Params(), mark))
        return {};
    if (!std::exchange(io.Params().EXIF_HasEXIFData, true) && io.Params().EXIF_ExifVersion.isEmpty())
        io.Params().EXIF_ExifVersion = "0230";
    return io.InjectJpegEXIF(path) ? QString() : failure();
}

void SetRating(QWidget* window, const QStringList& paths, int value, const TMarksDone& done)
{
    MarkFiles(window, paths, { .Rating = value }, done);
}

void SetColorLabel(QWidget* window, const QStringList& paths, const QString& text, const TMarksDone& done)
{
    MarkFiles(window, paths, { .Label = text }, done);
}
