// Scanners, as the module that drives them offers them. It is loaded when the first one is asked for.
#pragma once

#include <QList>
#include <QRectF>
#include <QString>

#include <functional>
#include <memory>

enum TIEAcquireApi : uint8_t {
    ieaNone,
    ieaScanner,
    ieaDCIM // a camera or its card, which the desktop has mounted
};

struct TIEAcquireSource
{
    TIEAcquireApi Api = ieaNone;
    QString Location = {}; // the driver's name of the device; of a camera its folder
    QString Name = {}; // for people

    bool operator==(const TIEAcquireSource& other) const { return Api == other.Api && Location == other.Location; }
};

// What is empty or 0 stays as the device has it. Texts are the device's own.
struct TIEScanSettings
{
    QString Feed = {}; // "Flatbed", "ADF"
    QString Mode = {}; // "Color", "Gray", "Lineart"
    int Depth = 0; // bits of a sample
    int Resolution = 0; // dots per inch
    QRectF Area = {}; // millimetres from the corner of the bed; empty: all of it
};

struct TIEScannerState
{
    TIEScanSettings Settings; // as the device has taken them
    QStringList Feeds, Modes; // what it offers with these settings; empty: no choice
    QList<int> Depths, Resolutions;
    QSizeF Bed; // millimetres; empty: no area can be chosen
    bool UsesFeeder = false;
};

// Samples are red, green, blue or gray; of 16 bits in the machine's order; a gray one of 1 bit is 1 for black.
struct TIEScannedPage
{
    enum TOutcome : uint8_t { Scanned, NoPaper, Stopped, Failed };

    TOutcome Outcome = Failed;
    QString Problem = {}; // the driver's words
    QByteArray Planes[3] = {}; // one that holds all samples, or one for each colour
    int Width = 0, Height = 0, RowBytes = 0, Depth = 0, Channels = 0;
};

// An open device; for one thread at a time.
class TIEScanner
{
public:
    virtual ~TIEScanner() = default;

    TIEScannerState State;

    virtual TIEScannedPage ScanPage(const std::function<bool(int percent)>& goOn) = 0;
};

class TIEScannerModule
{
public:
    static constexpr const char* ModuleName = "scanner";
    static constexpr const char* ModulePurpose = "Scanning";

    virtual ~TIEScannerModule() = default;

    virtual QList<TIEAcquireSource> Devices() = 0; // may take many seconds
    virtual std::unique_ptr<TIEScanner> Open(const QString& location, const TIEScanSettings& settings,
        const std::function<bool()>& goOn, QString& problem) = 0;
};
