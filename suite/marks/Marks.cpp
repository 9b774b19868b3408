#include "suite/marks/Marks.h"

#include "controls/commands/Messages.h"
#include "controls/widgets/ProgressWindow.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/SafeFile.h"

#include <QFileInfo>

#include <atomic>
#include <map>
#include <mutex>
#include <optional>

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

struct TMark
{
    std::optional<int> Rating = {}; // 1 to 5 or Unrated; absent: the mark is the label
    QString Label = {}; // empty for none

    QString Text() const
    {
        if (Rating)
            return *Rating == Unrated ? QObject::tr("Rating removed") : QObject::tr("Rated %1").arg(*Rating);
        return Label.isEmpty() ? QObject::tr("Label removed") : QObject::tr("Label \"%1\"").arg(Label);
    }
};

bool TakesMarks(const QString& path)
{
    if (!IsKnownImageFormat(path) || QFileInfo(path).isDir())
        return false;
    const int content = IEFileTypeOfFile(path, ieftContent);
    return (content == ioUnknown ? IEFileTypeOfExtension(path) : content) == ioJPEG;
}

// False when the record has it already.
bool PutMark(TIOParams& params, const TMark& mark)
{
    if (mark.Rating)
        return std::exchange(params.EXIF_XPRating, *mark.Rating) != *mark.Rating;
    return std::exchange(params.EXIF_UserComment, mark.Label) != mark.Label;
}

// Changes nothing else in the file, and answers why it failed.
QString WriteMark(const TFile& file, const TMark& mark)
{
    TZidarUdIO io;
    const auto failure = [&io] { return io.Error().isEmpty() ? QObject::tr("The file is damaged.") : io.Error(); };
    TSafeFile output(file);
    QFile input;
    if (!output.Open() || !output.ReadOld(input))
        return output.Error();
    if (!io.ParamsFromStream(input, ioJPEG) || !input.seek(0))
        return failure();
    if (!PutMark(io.Params(), mark))
        return {};
    if (!std::exchange(io.Params().EXIF_HasEXIFData, true) && io.Params().EXIF_ExifVersion.isEmpty())
        io.Params().EXIF_ExifVersion = "0230";
    if (io.InjectJpegEXIF(input, output.Device()) && output.Commit())
        return {};
    return output.Error().isEmpty() ? failure() : output.Error();
}

void MarkFiles(QWidget* window, const QList<TFile>& files, const TMark& mark, const TMarksDone& done)
{
    const QString title = QObject::tr("Rating & Color Labels");
    if (files.isEmpty())
        return ShowWarning(window, title, QObject::tr("The file is gone, or it holds another picture now."));
    const std::shared_ptr<TWritten> written = SharedWritten();
    const auto isTaken = std::make_shared<std::atomic<bool>>(false);
    const auto marked = std::make_shared<std::atomic<int>>(0);
    const auto each = [written, isTaken, marked, command = ++written->Commands, mark](const TFile& file) {
        if (!TakesMarks(file.Path))
            return QString();
        *isTaken = true;
        const std::lock_guard lock(written->Lock);
        int& newest = written->Newest[{ file.Path, mark.Rating.has_value() }];
        if (newest > command)
            return QString();
        newest = command;
        QString problem = WriteMark(file, mark);
        *marked += problem.isEmpty();
        return problem;
    };
    const auto end = [window, title, isTaken, marked, done, files, text = mark.Text()](const QStringList& succeeded) {
        if (done)
            done(succeeded);
        if (*marked > 0)
            ShowNote(*window,
                text + ": "
                    + (files.size() == 1 ? QFileInfo(files.first().Path).fileName()
                                         : QObject::tr("%1 of %2 files").arg(*marked).arg(files.size())));
        if (!succeeded.isEmpty() && !*isTaken)
            ShowInformation(window, title, QObject::tr("Nothing was changed: this works on JPEG files only."));
    };
    RunForFiles(window, title, files, each, end, QObject::tr("Sorry, failed to inject EXIF tag"));
}

} // namespace

void SetRating(QWidget* window, const QList<TFile>& files, int value, const TMarksDone& done)
{
    MarkFiles(window, files, { .Rating = value }, done);
}

void SetColorLabel(QWidget* window, const QList<TFile>& files, const QString& text, const TMarksDone& done)
{
    MarkFiles(window, files, { .Label = text }, done);
}
