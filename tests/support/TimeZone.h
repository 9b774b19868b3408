// Another time zone for the length of a test.
#pragma once

#include <QByteArray>

class TInTimeZone
{
public:
    explicit TInTimeZone(const char* zone) { qputenv("TZ", zone); }
    ~TInTimeZone() { fBefore.isNull() ? qunsetenv("TZ") : qputenv("TZ", fBefore); }
    TInTimeZone(const TInTimeZone&) = delete;
    TInTimeZone& operator=(const TInTimeZone&) = delete;

private:
    const QByteArray fBefore = qgetenv("TZ");
};

constexpr const char* BerlinTime = "CET-1CEST,M3.5.0,M10.5.0/3";
