#include "Files.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/io/registry/FrameCount.h"
#include "imaging/io/sources/AviWriter.h"
#include "imaging/io/sources/VideoModule.h"
#include "platform/Module.h"
#include "tests/support/Pictures.h"
#include "tests/support/Setting.h"

#include <QProcess>

namespace {

QByteArray OutputOf(const QString& program, const QString& arguments, const QString& file)
{
    QProcess process;
    process.start(program, ("-v error " + arguments).split(u' ') << file);
    EXPECT_TRUE(process.waitForFinished(120'000));
    EXPECT_EQ(process.readAllStandardError().toStdString(), "");
    return process.readAllStandardOutput().trimmed();
}

QByteArray Probe(const QString& file)
{
    return OutputOf(
        "ffprobe", "-count_frames -show_entries stream=codec_name,r_frame_rate,nb_read_frames -of csv=p=0", file);
}

// What a player sees and hears: when white pictures and loud sounds begin.
struct TPlayed
{
    explicit TPlayed(const QString& path)
        : fFilm(path)
    {
        const auto& module = LoadModule<TIEVideoModule>();
        EXPECT_TRUE(fFilm.open(QIODevice::ReadOnly));
        const auto pictures = module->MakeDecoder(fFilm);
        EXPECT_EQ(pictures->Open(), TIEVideoDecoder::Opened);
        while (const std::optional<double> time = pictures->Next(false)) {
            Note(Flashes, *time, pictures->Picture().pixelColor(5, 5).lightness() > 128);
            Size = pictures->Picture().size();
            LastPicture = *time;
        }
        const std::atomic<bool> stopped = false;
        QByteArray samples;
        const auto sound = module->MakeSoundDecoder(fFilm, stopped);
        while (sound && sound->Decode(samples)) { }
        const auto* const left = reinterpret_cast<const int16_t*>(samples.constData());
        const auto count = int(samples.size()) / 4;
        for (int i = 0; i < count; ++i)
            Note(Beeps, double(i) / TIESoundDecoder::Rate, std::abs(left[2 * i]) > 8000);
        Seconds = double(count) / TIESoundDecoder::Rate;
    }

    QSize Size;
    double LastPicture = 0, Seconds = 0; // when it comes, and how long the sound is
    std::vector<double> Flashes, Beeps;

private:
    void Note(std::vector<double>& starts, double time, bool isOn)
    {
        constexpr double Pause = 0.3;
        if (isOn && (starts.empty() || time > fLastOn + Pause || time < fLastOn))
            starts.push_back(time);
        if (isOn)
            fLastOn = time;
    }

    QFile fFilm;
    double fLastOn = 0;
};

class Video : public TFilesTest
{
protected:
    // Each frame of the made videos is four levels lighter than the one before.
    int Number() const { return (IO.IEBitmap()->GetPixels(8, 8).g + 2) / 4; }

    void AddFrames(int count, int delay)
    {
        for (int i = 0; i < count; ++i) {
            TIEBitmap frame;
            EXPECT_TRUE(frame.Allocate(34, 18, ie24RGB, i * 0x040404));
            MIO.IEMBitmap()->Frame(MIO.IEMBitmap()->Add(frame)).DelayTime = delay;
        }
    }
};

TEST_F(Video, FrameKIsFrameKInAnyOrder)
{
    AddFrames(60, 40);
    ASSERT_TRUE(MIO.SaveToFile(Path("plain.avi")));
    const QString source = "-i " + Path("plain.avi") + " -pix_fmt yuv420p -g 12 -threads 1 ";
    for (const auto& [name, options] :
        { std::pair("a.mp4", "-c:v libx264 -bf 3 -crf 1"), { "a.mkv", "-c:v libx264 -bf 3 -crf 1" },
            { "a.mpg", "-c:v mpeg2video -bf 2 -q:v 1" }, { "a.wmv", "-c:v wmv2 -q:v 1" },
            { "a.avi", "-c:v libx264 -bf 3 -crf 1" }, { "b.avi", "-c:v mpeg4 -q:v 1" } }) {
        SCOPED_TRACE(name);
        OutputOf("ffmpeg", source + options, Path(name));
        ASSERT_EQ(IO.OpenMediaFile(Path(name)), 60) << IO.Error().toStdString();
        for (const int frame : { 0, 1, 47, 13, 59, 58, 35, 36, 23, 23, 0 }) {
            ASSERT_TRUE(IO.LoadFromMediaFile(frame));
            EXPECT_EQ(Number(), frame);
        }
        EXPECT_NEAR(IO.Params().MEDIAFILE_FrameDelayTime, 40, 0.01);
        EXPECT_FALSE(IO.LoadFromMediaFile(60));
    }
    EXPECT_EQ(IEGetFileFramesCount(Path("a.mkv")), 60);
    ASSERT_TRUE(IO.LoadFromFile(Path("a.mp4::20")));
    EXPECT_EQ(Number(), 20);
    EXPECT_EQ(IO.Params().FileType, ioMPEG);
    EXPECT_EQ(IO.Seek(ieioSeekLast), 59);

    TZidarUdMIO all;
    ASSERT_TRUE(all.LoadFromFileAuto(Path("b.avi")));
    ASSERT_EQ(all.IEMBitmap()->Count(), 60);
    EXPECT_EQ(all.IEMBitmap()->Frame(7).DelayTime, 40);
    EXPECT_EQ(all.Params(7)->GIF_DelayTime, 4);
}

TEST_F(Video, AFilmStandsUprightAndIsReadPictureByPicture)
{
    AddFrames(60, 40);
    ASSERT_TRUE(MIO.SaveToFile(Path("plain.avi")));
    OutputOf("ffmpeg", "-i " + Path("plain.avi") + " -c:v libx264 -crf 1", Path("lying.mp4"));
    // The matrix by which phones turn a film. Each version of ffmpeg has another option for it.
    QByteArray phone = Read("lying.mp4");
    phone.replace(phone.indexOf("tkhd") + 44, 20, QByteArray::fromHex("0000000000010000 00000000 FFFF0000 00000000"));
    Write("phone.mp4", phone);
    TIEMultiBitmap film;
    TZidarUdMIO io(film);
    io.LoadsOnDemand = io.KeepsFiles = true;
    ASSERT_TRUE(io.LoadFromFileAuto(Path("phone.mp4"))) << io.Error().toStdString();
    ASSERT_EQ(film.Count(), 60);
    QFile::remove(Path("phone.mp4"));
    for (const int frame : { 47, 13, 59 }) {
        EXPECT_EQ(film.Peek(frame).Source->ReadSize(), QSize(18, 34));
        const std::shared_ptr<TIEBitmap> picture = film.Lend(frame);
        ASSERT_EQ(QSize(picture->Width(), picture->Height()), QSize(18, 34));
        EXPECT_EQ((picture->GetPixels(8, 8).g + 2) / 4, frame);
        EXPECT_TRUE(film.Peek(frame).Source); // nothing is kept
        EXPECT_EQ(film.Peek(frame).DelayTime, 40);
    }
}

TEST_F(Video, PictureAndSoundKeepTogetherInJoinedAndCutFilms)
{
    const QString source = "-f lavfi -i color=black:s=64x48:r=25,drawbox=c=white:t=fill:enable=lt(t\\,0.2),setsar=4/3 "
                           "-f lavfi -i aevalsrc=0.8*sin(2000*t)*lt(t\\,0.2):s=44100:d=1.7 -t 2 ";
    for (const QString kind : { "mpegts", "mpeg" }) {
        SCOPED_TRACE(kind.toStdString());
        OutputOf("ffmpeg", source + "-c:v mpeg2video -y -f " + kind, Path("clip"));
        OutputOf("ffmpeg", source + "-c:v mpeg2video -y -output_ts_offset 60 -f " + kind, Path("later"));
        const QByteArray clip = Read("clip"), later = Read("later");
        const TPlayed played(Write("film", clip + later + clip + clip + clip));
        EXPECT_EQ(played.Size, QSize(85, 48));
        ASSERT_EQ(played.Flashes.size(), 5);
        ASSERT_EQ(played.Beeps.size(), 5);
        for (size_t i = 0; i < 5; ++i) {
            EXPECT_NEAR(played.Flashes[i], 2 * double(i), 0.2);
            EXPECT_NEAR(played.Beeps[i], played.Flashes[i], 0.05);
        }
    }
    // Recordings have their pictures in the file a second before the sound that belongs to them.
    OutputOf("ffmpeg",
        QString(source).replace("lt(t\\,", "lt(mod(t\\,1)\\,").replace("1.7 -t 2", "20 -t 20")
            + "-c:v mpeg2video -y -f mpeg",
        Path("recording"));
    const QByteArray recording = Read("recording");
    const qsizetype third = recording.size() / 3 / 2048 * 2048;
    const TPlayed cut(Write("film", recording.first(third) + recording.sliced(2 * third)));
    ASSERT_GT(cut.Flashes.size(), 10);
    EXPECT_NEAR(cut.Flashes.back(), cut.Beeps.back(), 0.05);
    OutputOf("ffmpeg",
        source + "-t 22 -vf setpts=PTS+gte(T\\,1)*20/TB -af asetpts=PTS+gte(T\\,1)*20/TB -vsync vfr -c:v libx264",
        Path("cut.mkv"));
    EXPECT_NEAR(TPlayed(Path("cut.mkv")).LastPicture, 2, 0.1);
    OutputOf("ffmpeg", "-f lavfi -i testsrc=r=1/10:d=60 -f lavfi -i sine=d=12 -c:v libx264", Path("slides.mkv"));
    EXPECT_NEAR(TPlayed(Path("slides.mkv")).LastPicture, 50, 0.1);
    OutputOf("ffmpeg", source + "-c:v mpeg4 -c:a pcm_s16le", Path("plain.avi"));
    EXPECT_NEAR(TPlayed(Path("plain.avi")).Seconds, 1.7, 0.002); // of which nothing is lost between its pieces
}

TEST_F(Video, EveryOfferedCodecWritesWhatOthersPlay)
{
    QList<TIEAVICodec> codecs;
    const auto cancel = WithSetting(IEChooseAVICodec, [&](const QList<TIEAVICodec>& offered) {
        codecs = offered;
        return QByteArray();
    });
    AddFrames(5, 125);
    const QString file = Write("a.avi", "old");
    EXPECT_FALSE(MIO.SaveToFile(file));
    EXPECT_FALSE(MIO.SaveToFileAVI(file, "none"));
    EXPECT_EQ(Read("a.avi"), "old");
    ASSERT_GT(codecs.size(), 3);
    for (const TIEAVICodec& codec : codecs) {
        SCOPED_TRACE(codec.Code.constData());
        ASSERT_TRUE(MIO.SaveToFileAVI(file, codec.Code)) << MIO.Error().toStdString();
        EXPECT_TRUE(Probe(file).endsWith(",8/1,5"));
        ASSERT_TRUE(IO.LoadFromFile(file + "::4"));
        EXPECT_NEAR(Number(), 4, 1);
    }
}

TEST_F(Video, PagesWithoutADelayStayATenthOfASecond)
{
    AddFrames(2, 0);
    ASSERT_TRUE(MIO.SaveToFileAVI(Path("a.avi"), "MJPG"));
    EXPECT_TRUE(Probe(Path("a.avi")).endsWith(",10/1,2"));
}

TEST_F(Video, UncompressedFramesKeepTheirPixels)
{
    for (const TIEPixelFormat format : { ie24RGB, ie8g, ie1g }) {
        *IO.IEBitmap() = NoisyPicture(33, 7, format);
        TIEBitmap expected = *IO.IEBitmap();
        expected.SetPixelFormat(ie24RGB);
        IO.Params().SetBitDepthFromPixelFormat(format);
        ASSERT_EQ(IO.CreateAVIFile(Path("a.avi"), 29.97, "DIB "), ieaviOK);
        ASSERT_TRUE(IO.SaveToAVI() && IO.SaveToAVI());
        ASSERT_EQ(IO.OpenAVIFile(Path("a.avi")), 2); // which finishes it
        ASSERT_TRUE(IO.LoadFromAVI(1));
        EXPECT_TRUE(SamePicture(*IO.IEBitmap(), expected));
        EXPECT_EQ(IO.Params().SamplesPerPixel, format == ie8g ? 1 : 3);
    }
    EXPECT_EQ(Probe(Path("a.avi")), "rawvideo,2997/100,2");
    int ends = 0;
    IO.OnFinishWork = [&] { ++ends; };
    EXPECT_FALSE(IO.LoadFromAVI(2));
    EXPECT_EQ(ends, 1);

    QByteArray withoutRate = Read("a.avi");
    withoutRate.replace(withoutRate.indexOf("vids") + 24, 4, QByteArray(4, 0));
    ASSERT_EQ(IO.OpenAVIFile(Write("b.avi", withoutRate)), 2);
    EXPECT_EQ(IO.Params().AVI_FrameDelayTime, 100);
}

TEST_F(Video, SoundComesFromAWavFile)
{
    AddFrames(10, 100);
    EXPECT_THROW(IO.CreateAVIFile(Path("a.avi"), 25, "DIB ", "a.mp3"), EIEException);
    EXPECT_THROW(std::ignore = MIO.SaveToFileAVI(Path("a.avi"), "MJPG", false, Path("a.wav")), EIEException);
    EXPECT_EQ(MIO.Error(), "Unable to open WAV file");
    EXPECT_FALSE(QFile::exists(Path("a.avi")));
    OutputOf("ffmpeg", "-f lavfi -i sine=d=1.5:r=8000", Path("a.wav"));
    ASSERT_TRUE(MIO.SaveToFileAVI(Path("a.avi"), "MJPG", false, Path("a.wav")));
    EXPECT_TRUE(Probe(Path("a.avi")).startsWith("mjpeg,10/1,10\npcm_s16le"));
    EXPECT_EQ(OutputOf("ffmpeg", "-i " + Path("a.avi") + " -vn -f md5", "-"),
        OutputOf("ffmpeg", "-i " + Path("a.wav") + " -f md5", "-"));
}

TEST_F(Video, APlayListOpensNoOtherFile)
{
    AddFrames(1, 100);
    ASSERT_TRUE(MIO.SaveToFile(Path("a.avi")));
    EXPECT_FALSE(IO.LoadFromFile(Write("list.mp4", "ffconcat version 1.0\nfile a.avi\n")));
    EXPECT_EQ(IO.OpenAVIFile(Path("list.mp4")), 0);
    EXPECT_TRUE(IO.Aborting());
    EXPECT_FALSE(IO.IsOpenAVI());
}

} // namespace
