// What the module "download" does for the image library.
#pragma once

#include <QString>

#include <functional>

class QIODevice;

struct TIEDownloadRequest
{
    QString URL; // http, https or ftp
    QString ProxyAddress, ProxyUser, ProxyPassword;
    // Called at least once a second. `total` is 0 while it is unknown. False stops.
    std::function<bool(qint64 done, qint64 total)> OnProgress;
};

class TIEDownloadModule
{
public:
    static constexpr const char* ModuleName = "download";
    static constexpr const char* ModulePurpose = "Downloading";

    virtual ~TIEDownloadModule() = default;

    virtual QString Download(const TIEDownloadRequest& request, QIODevice& target) = 0; // why it failed, else empty
};
