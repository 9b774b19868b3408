// Tells whether a file is still the one that was read. Another one that has got its name may be as large and as old.
#pragma once

#include <QString>

struct TFileStamp
{
    quint64 Device = 0, File = 0;
    qint64 Size = -1; // -1: there is no such file
    qint64 Time = 0; // nanoseconds since 1970, when it was last written to

    bool operator==(const TFileStamp&) const = default;
};

TFileStamp IEStampOfFile(const QString& path);
TFileStamp IEStampOfFile(const QByteArray& path);
