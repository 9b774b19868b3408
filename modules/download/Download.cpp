// Downloads, through libcurl. It checks certificates and host names against the system's authorities.
#include "imaging/io/sources/DownloadModule.h"
#include "platform/Module.h"

#include <QIODevice>

#include <curl/curl.h>
#include <memory>

namespace {

constexpr const char* Protocols = "http,https,ftp"; // also of redirections: none leads to a local file
constexpr long MostRedirections = 10;
constexpr long Patience = 30; // seconds without a byte

size_t Write(char* data, size_t size, size_t count, void* target)
{
    return size_t(std::max<qint64>(0, static_cast<QIODevice*>(target)->write(data, qint64(size * count))));
}

int Report(void* request, curl_off_t total, curl_off_t done, curl_off_t, curl_off_t)
{
    return static_cast<const TIEDownloadRequest*>(request)->OnProgress(done, total) ? 0 : 1;
}

class TDownloads : public TIEDownloadModule
{
public:
    TDownloads() { curl_global_init(CURL_GLOBAL_DEFAULT); }

    QString Download(const TIEDownloadRequest& request, QIODevice& target) override
    {
        char error[CURL_ERROR_SIZE] = {};
        const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> transfer(curl_easy_init(), curl_easy_cleanup);
        const auto set = [&](CURLoption option, auto value) { curl_easy_setopt(transfer.get(), option, value); };
        const auto setText = [&](CURLoption option, const QString& text) {
            if (!text.isEmpty())
                set(option, text.toUtf8().constData());
        };
        setText(CURLOPT_URL, QString(request.URL).replace(u' ', QStringLiteral("%20")));
        setText(CURLOPT_PROXY, request.ProxyAddress);
        setText(CURLOPT_PROXYUSERNAME, request.ProxyUser);
        setText(CURLOPT_PROXYPASSWORD, request.ProxyPassword);
        set(CURLOPT_USERAGENT, "ImageSuite/1.0");
        set(CURLOPT_PROTOCOLS_STR, Protocols);
        set(CURLOPT_REDIR_PROTOCOLS_STR, Protocols);
        set(CURLOPT_FOLLOWLOCATION, 1L);
        set(CURLOPT_MAXREDIRS, MostRedirections);
        set(CURLOPT_FAILONERROR, 1L);
        set(CURLOPT_NOSIGNAL, 1L);
        set(CURLOPT_CONNECTTIMEOUT, Patience);
        set(CURLOPT_LOW_SPEED_LIMIT, 1L);
        set(CURLOPT_LOW_SPEED_TIME, Patience);
        set(CURLOPT_ERRORBUFFER, error);
        set(CURLOPT_WRITEFUNCTION, Write);
        set(CURLOPT_WRITEDATA, &target);
        set(CURLOPT_NOPROGRESS, 0L);
        set(CURLOPT_XFERINFOFUNCTION, Report);
        set(CURLOPT_XFERINFODATA, &request);
        const CURLcode result = curl_easy_perform(transfer.get());
        return result == CURLE_OK ? QString() : QString::fromUtf8(*error ? error : curl_easy_strerror(result));
    }
};

} // namespace

SUITE_MODULE(TIEDownloadModule, TDownloads)
