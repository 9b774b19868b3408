#include "imaging/io/sources/Download.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/sources/DownloadModule.h"
#include "platform/Module.h"
#include "platform/Streams.h"

#include <QUrl>

namespace {

constexpr qint64 LargestDownload = qint64(4) << 30; // a server may send without end

bool Fetch(const QString& url, QIODevice& target, TProgressRec& progress)
{
    if (!IEIsURL(url))
        return progress.Abort(QStringLiteral("This is not a web address."));
    const auto& module = LoadModule<TIEDownloadModule>();
    if (!module)
        return progress.Abort(module.Problem, iefkUnsupported);
    const TIEIOSettings& settings = IEIOSettings();
    const auto report = [&](qint64 done, qint64 total) {
        if (std::max(done, total) > LargestDownload)
            return progress.Abort(QStringLiteral("The file is too large to be downloaded."), iefkOverBudget);
        return progress.Report(total > 0 ? int(done * 100 / total) : 0) && !progress.Aborted();
    };
    const QString problem =
        module->Download({ url, settings.ProxyAddress, settings.ProxyUser, settings.ProxyPassword, report }, target);
    return problem.isEmpty() || progress.Abort(QStringLiteral("The download failed: %1.").arg(problem));
}

} // namespace

bool IEIsURL(const QString& name)
{
    return std::ranges::any_of(std::array { u"http://", u"https://", u"ftp://" },
        [&](QStringView scheme) { return name.startsWith(scheme, Qt::CaseInsensitive); });
}

TIEDownload IEDownload(const QString& url, TProgressRec& progress)
{
    auto file = std::make_unique<TIETemporaryFileStream>(IEGlobalSettings().TemporaryFolder);
    if (!file->isOpen() || !Fetch(url, *file, progress) || !file->seek(0)) {
        IEAbortWriting(*file, progress);
        return {};
    }
    const int byContent = DetectFileFormat(*file);
    return { std::move(file), byContent ? byContent : IEExtensionToFileType(QUrl(url).path()) };
}
