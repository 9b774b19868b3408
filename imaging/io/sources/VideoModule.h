// What the module "video" does for the image library.
#pragma once

#include <QImage>
#include <QList>

#include <atomic>
#include <functional>
#include <memory>
#include <optional>

class QIODevice;

enum TIECreateAVIFileResult : uint8_t { ieaviOK, ieaviNOCOMPRESSOR, ieaviMEMORY, ieaviUNSUPPORTED, ieaviUNKNOWNERROR };

struct TIEVideoFacts
{
    int Orientation = 1; // of the pictures that are handed out, as in EXIF
    QSize Size; // when they are turned upright
    int BitCount = 24; // 8 for a palette or gray, else 24 or 32
    double FrameRate = 0; // a second; 0: the file doesn't tell
};

class TIEVideoDecoder
{
public:
    enum TOpened : uint8_t { Opened, NoVideo, UnknownCodec };

    virtual ~TIEVideoDecoder() = default;

    virtual TOpened Open() = 0;
    virtual TIEVideoFacts Facts() const = 0;

    // ---- In any order. Pictures are in Format_BGR888, and null where they can't be decoded.
    virtual int CountFrames() = 0; // first; it reads the whole file, unless that is large
    virtual QImage Frame(int index) = 0; // the next one is the cheapest

    // ---- In turn, as a player does
    // Decodes the next frame: the seconds from the film's beginning until it is seen; none at the end. In a hurry it
    // leaves out what no other frame builds on.
    virtual std::optional<double> Next(bool hurries) = 0;
    virtual QImage Picture() = 0; // of that frame, as it is seen: with square pixels

    std::function<bool()> IsStopped; // asked during long work
};

class TIESoundDecoder
{
public:
    static constexpr int Rate = 48000, Channels = 2; // as 16-bit integers

    virtual ~TIESoundDecoder() = default;

    virtual bool Decode(QByteArray& sound) = 0; // appends the next piece; false at the end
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
    // Null: the film has no sound that can be decoded.
    virtual std::unique_ptr<TIESoundDecoder> MakeSoundDecoder(QIODevice& film, const std::atomic<bool>& stopped) = 0;
    virtual std::unique_ptr<TIEAVIEncoder> MakeEncoder(QIODevice& stream) = 0;
    virtual QList<TIEAVICodec> AVICodecs() = 0;
};
