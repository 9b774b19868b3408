// What the module "video" does for the image library.
#pragma once

#include <QImage>
#include <QList>

#include <functional>
#include <memory>

class QIODevice;

enum TIECreateAVIFileResult : uint8_t { ieaviOK, ieaviNOCOMPRESSOR, ieaviMEMORY, ieaviUNSUPPORTED, ieaviUNKNOWNERROR };

struct TIEVideoFacts
{
    QSize Size;
    int BitCount = 24; // 8 for a palette or gray, else 24 or 32
    int FrameCount = 0;
    double FrameRate = 0; // a second; 0: the file doesn't tell
};

class TIEVideoDecoder
{
public:
    enum TOpened : uint8_t { Opened, NoVideo, UnknownCodec };

    virtual ~TIEVideoDecoder() = default;

    virtual TOpened Open() = 0;
    virtual TIEVideoFacts Facts() const = 0;
    // As Format_BGR888, valid until the next call. Null when it can't be decoded. The next frame is the cheapest.
    virtual QImage Frame(int index) = 0;

    std::function<bool()> IsStopped; // asked during long work
};

struct TIEAVICodec
{
    QByteArray Code; // four characters
    QString Name;
};

class TIEAVIEncoder
{
public:
    virtual ~TIEAVIEncoder() = default;

    virtual TIECreateAVIFileResult Create(const QByteArray& codec, QSize size, double rate) = 0;
    enum TSound : uint8_t { SoundAdded, NoWavFile, NoAudioStream };
    virtual TSound AddSound(QIODevice& wav) = 0; // before the first frame; the stream is read until Finish
    // Format_Indexed8, Format_BGR888 or Format_ARGB32; the first frame decides what an uncompressed file holds. Both
    // answer 0, or an error code.
    virtual int AddFrame(const QImage& frame) = 0;
    virtual int Finish() = 0;
};

class TIEVideoModule
{
public:
    static constexpr const char* ModuleName = "video";
    static constexpr const char* ModulePurpose = "Video";
    static constexpr const char* Uncompressed = "DIB ";

    virtual ~TIEVideoModule() = default;

    // The streams outlive what is made.
    virtual std::unique_ptr<TIEVideoDecoder> MakeDecoder(QIODevice& stream) = 0;
    virtual std::unique_ptr<TIEAVIEncoder> MakeEncoder(QIODevice& stream) = 0;
    virtual QList<TIEAVICodec> AVICodecs() = 0;
};
