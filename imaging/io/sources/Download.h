// Files at web addresses.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <memory>

bool IEIsURL(const QString& name); // http, https or ftp

struct TIEDownload
{
    std::unique_ptr<QIODevice> Stream; // a private temporary file, at its start; none after a failure
    int FileType = 0; // by the content, else by the address's extension
};

// Through the proxy of the settings.
TIEDownload IEDownload(const QString& url, TProgressRec& progress);
