#include "imaging/io/sources/AviWriter.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "platform/Module.h"

std::function<QByteArray(const QList<TIEAVICodec>& codecs)> IEChooseAVICodec;

namespace {

QImage FittedOnBlack(const QImage& picture, QSize size)
{
    QImage frame(size, QImage::Format_RGB32);
    frame.fill(Qt::black);
    const QImage scaled = picture.scaled(size, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    QPainter(&frame).drawImage((size.width() - scaled.width()) / 2, (size.height() - scaled.height()) / 2, scaled);
    return frame;
}

QImage FrameOf(const TIEBitmap& bitmap, QSize size, bool withPalette)
{
    TIEBitmap copy;
    if (QSize(bitmap.Width(), bitmap.Height()) == size)
        copy.AssignEx(bitmap);
    else
        copy.FromQImage(FittedOnBlack(bitmap.ToQImage(), size));
    if (!withPalette && copy.HasAlphaChannel())
        return copy.ToQImage().convertToFormat(QImage::Format_ARGB32).copy();
    return copy.SetPixelFormat(withPalette ? ie8p : ie24RGB) ? copy.PixelsAsQImage().copy() : QImage();
}

} // namespace

QByteArray IEAskForAVICodec()
{
    const auto& module = LoadModule<TIEVideoModule>();
    return module && IEChooseAVICodec ? IEChooseAVICodec(module->AVICodecs())
                                      : QByteArray(TIEVideoModule::Uncompressed);
}

TIEAVIWriter::TIEAVIWriter(const QString& fileName)
    : fFile(fileName)
{ }

void TIEAVIWriter::CheckSoundName(const QString& wavFileName)
{
    if (!wavFileName.isEmpty() && !wavFileName.endsWith(u".wav", Qt::CaseInsensitive))
        throw EIEException("Only WAV supported for AVI audio");
}

TIECreateAVIFileResult TIEAVIWriter::Create(
    QSize size, double rate, QByteArray codec, const QString& wavFileName, const TProgressRec& progress)
{
    const auto refuse = [&](TIECreateAVIFileResult result, const QString& why) {
        progress.Abort(why, result == ieaviUNKNOWNERROR ? iefkOther : iefkUnsupported);
        return result;
    };
    const auto& module = LoadModule<TIEVideoModule>();
    if (!module)
        return refuse(ieaviNOCOMPRESSOR, module.Problem);
    if (size.isEmpty() || !(rate >= 1e-6 && rate <= 1e6))
        return refuse(ieaviUNSUPPORTED, QStringLiteral("A video needs a size and a rate."));
    if (codec.isEmpty())
        codec = IEAskForAVICodec();
    if (codec.isEmpty()) {
        progress.Abort();
        return ieaviNOCOMPRESSOR;
    }
    if (!fFile.Open())
        return refuse(ieaviUNKNOWNERROR, fFile.Error());

    fSize = size;
    fEncoder = module->MakeEncoder(fFile.Device());
    if (const TIECreateAVIFileResult result = fEncoder->Create(codec, size, rate); result != ieaviOK)
        return refuse(result,
            (result == ieaviNOCOMPRESSOR ? QStringLiteral("There is no video codec \"%1\".")
                                         : QStringLiteral("The video codec \"%1\" can't write this size or rate."))
                .arg(QString::fromLatin1(codec)));
    fWav.setFileName(wavFileName);
    if (!wavFileName.isEmpty())
        fSound = IEOpenForReading(fWav) ? fEncoder->AddSound(fWav) : TIEAVIEncoder::NoWavFile;
    return ieaviOK;
}

bool TIEAVIWriter::AddFrame(const TIEBitmap& bitmap, bool withPalette, const TProgressRec& progress)
{
    if (std::exchange(fIsSpoilt, true))
        return progress.Abort(QStringLiteral("An earlier frame could not be written."));
    const QImage frame = FrameOf(bitmap, fSize, withPalette);
    if (frame.isNull())
        return progress.AbortNoMemory();
    if (const int code = fEncoder->AddFrame(frame))
        return progress.Abort(WritingProblem(code));
    fIsSpoilt = false;
    return true;
}

QString TIEAVIWriter::WritingProblem(int code) const
{
    return QStringLiteral("Unable to write output file: ")
        + (fFile.Error().isEmpty() ? QString::number(code) : fFile.Error());
}

TFileStamp TIEAVIWriter::Close(const TProgressRec& progress)
{
    const auto fail = [&](const QString& why) {
        progress.Abort(why);
        throw EIEException(why.toStdString());
    };
    if (fSound != TIEAVIEncoder::SoundAdded)
        fail(fSound == TIEAVIEncoder::NoWavFile ? "Unable to open WAV file" : "Unable to get audio stream");
    if (const int code = fEncoder->Finish(); code || !fFile.Commit())
        fail(WritingProblem(code));
    return fFile.Written();
}
