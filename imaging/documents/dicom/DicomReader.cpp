#include "imaging/documents/dicom/DicomReader.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/documents/dicom/DicomPalette.h"
#include "imaging/documents/dicom/DicomWindow.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "platform/ByteReader.h"

#include <QFile>

namespace {

constexpr int LargestSide = 65535;

// The transfer syntaxes 1.2.840.10008.1.2.4.First to Last.
struct TCompression
{
    int First, Last;
    bool (*Decode)(QByteArrayView data, TDicomFrame& frame);
    const char* Name = nullptr; // of those without a decoder
};

constexpr TCompression Compressions[] = { { 50, 56, IEDecodeDicomJpeg }, { 57, 57, IEDecodeDicomLosslessJpeg },
    { 70, 70, IEDecodeDicomLosslessJpeg }, { 80, 81, nullptr, "JPEG-LS" }, { 90, 93, IEDecodeDicomJpeg2000 },
    { 100, 108, nullptr, "MPEG video" }, { 110, 112, nullptr, "JPEG XL" },
    { 201, 205, nullptr, "high-throughput JPEG 2000" } };
constexpr TCompression RunLengths = { 0, 0, IEDecodeDicomRLE };

const TCompression* CompressionOf(const QByteArray& syntax)
{
    if (syntax == "1.2.840.10008.1.2.5")
        return &RunLengths;
    constexpr QByteArrayView Family = "1.2.840.10008.1.2.4.";
    const int number = syntax.startsWith(Family) ? syntax.mid(Family.size()).split('.')[0].toInt() : 0;
    for (const TCompression& compression : Compressions)
        if (number >= compression.First && number <= compression.Last)
            return &compression;
    return nullptr;
}

// Of big-endian samples of 32 bits. PS3.5, annex D has the low word of OW first, but many writers turn the whole sample
// round. The high word is the one that changes less from sample to sample.
bool IsLowWordFirst(QByteArrayView data)
{
    const auto word = [&](qsizetype at) { return int(IELoad<int16_t>(data.data() + at, std::endian::big)); };
    const auto change = [&](qsizetype at) { return std::abs(int16_t(word(at) - word(at - 4))); };
    int64_t lead = 0;
    for (qsizetype at = 4; at + 4 <= data.size(); at += 4)
        lead += change(at) - change(at + 2);
    return lead > 0;
}

} // namespace

void TDicomReadContext::Attach(QIODevice& stream, const TProgressRec& progress)
{
    fStream = &stream;
    fStart = stream.pos();
    fProgress = progress;
}

void TDicomReadContext::ReadHeader()
{
    Implicit = !IsDICOMStream(*fStream);
    if (!Implicit)
        fStream->skip(DicomPreambleSize + 4);
}

void TDicomReadContext::ReadTags(TIOParams& params)
{
    RescaleIntercept = params.DICOM_RescaleIntercept;
    RescaleSlope = params.DICOM_RescaleSlope;
    WindowCenter = params.DICOM_WindowCenter;
    WindowWidth = params.DICOM_WindowWidth;
    IEReadDicomDataSet(*fStream, fStart, *this, params.DICOM_Tags());
    TakeTags(params.DICOM_Tags());
}

void TDicomReadContext::FillParams(TIOParams& params) const
{
    params.BitsPerSample = BitsStored;
    params.SamplesPerPixel = SamplesPerPixel;
    params.Width = params.OriginalWidth = Width;
    params.Height = params.OriginalHeight = Height;
    params.UpdateDpi(dpiResetToDefault);
    params.DICOM_RescaleIntercept = RescaleIntercept;
    params.DICOM_RescaleSlope = RescaleSlope;
    params.DICOM_WindowCenter = WindowCenter;
    params.DICOM_WindowWidth = WindowWidth;
    params.DICOM_ContainsImage = ImagePos >= 0 || ThumbPos >= 0;
    params.DICOM_RangeAdjusted = false;
    params.ImageCount = params.DICOM_ContainsImage ? FrameCount : 0;
}

bool TDicomReadContext::CanDecode() const
{
    if (const TCompression* compression = CompressionOf(TransferSyntax); compression && !compression->Decode)
        return fProgress.AbortUnsupported(QStringLiteral("DICOM in %1").arg(QLatin1String(compression->Name)));
    if (ImageKey != dkPixelData)
        return fProgress.AbortUnsupported("DICOM with floating-point samples");
    if (Width < 1 || Height < 1 || Width > LargestSide || Height > LargestSide || BitsStored < 1)
        return fProgress.AbortDamaged("its tags don't tell its size and depth");
    const bool isGray = SamplesPerPixel == 1 && BitsAllocated <= (IsPalette() ? 16 : 32);
    const bool isColor = SamplesPerPixel == 3 && BitsStored <= 8 && (BitsAllocated == 8 || BitsAllocated == 16);
    if ((!isGray && !isColor) || (IsPalette() && BitsAllocated == 1))
        return fProgress.AbortUnsupported(
            QStringLiteral("DICOM with %1 samples of %2 bits a pixel").arg(SamplesPerPixel).arg(BitsStored));
    return true;
}

QByteArray TDicomReadContext::ReadBytes(int64_t position, int64_t count) const
{
    const int64_t left = fStream->size() - fStart - position;
    return left > 0 && fStream->seek(fStart + position) ? fStream->read(std::min(count, left)) : QByteArray();
}

bool TDicomReadContext::IsEncapsulated() const
{
    return ReadBytes(ImagePos, 4) == QByteArrayView("\xFE\xFF\x00\xE0", 4);
}

bool TDicomReadContext::DecodeNative(int index, TDicomFrame& frame, QByteArray& stored) const
{
    const int64_t bits = IEDicomFrameBits(*this);
    if (index > ImageLength * 8 / bits)
        return fProgress.AbortDamaged("its pixel data is cut off");
    // Big-endian words hold bytes in exchanged order, so whole words are read.
    const int word = LittleEndian ? 1 : BitsAllocated > 16 ? 4 : BitsAllocated > 8 || ImageType == dvOW ? 2 : 1;
    const int64_t firstBit = index * bits, begin = firstBit / 8 / word * word;
    const int64_t end = ((firstBit + bits + 7) / 8 + word - 1) / word * word;
    QByteArray data = stored = ReadBytes(ImagePos + begin, end - begin);
    const bool isInHalves = word == 4 && ImageType == dvOW && (ShowsAll32Bits() || IsLowWordFirst(data));
    if (word > 1)
        IEDicomSwapWords(data.data(), size_t(data.size()), isInHalves ? 2 : word);
    const qsizetype skipped = std::min<qsizetype>(firstBit / 8 - begin, data.size());
    return IEUnpackDicomNative(QByteArrayView(data).sliced(skipped), int(firstBit % 8), frame);
}

bool TDicomReadContext::Decode(int index, TDicomFrame& frame, QByteArray& stored)
{
    if (ImagePos < 0)
        return IEDecodeDicomJpeg(stored = ReadBytes(ThumbPos, ThumbLength), frame);
    if (!CanDecode())
        return false;
    const TCompression* compression = CompressionOf(TransferSyntax);
    const bool isEncapsulated = IsEncapsulated();
    if (!compression && isEncapsulated)
        return fProgress.AbortUnsupported(
            "DICOM in the transfer syntax " + QString::fromLatin1(TransferSyntax.left(64)));
    if (!compression)
        return DecodeNative(index, frame, stored);
    stored = isEncapsulated ? fFragments.ReadFrame(*fStream, fStart + ImagePos, index, FrameCount)
                            : ReadBytes(ImagePos, ImageLength);
    return stored.isEmpty() ? fProgress.AbortDamaged("its pixel data is cut off") : compression->Decode(stored, frame);
}

void TDicomReadContext::GetImage(TIEBitmap* bitmap, TIOParams& params, bool paramsOnly, QIODevice* imageStream)
{
    TakeFrame(params.DICOM_Tags(), std::clamp(params.ImageIndex, 0, FrameCount - 1));
    FillParams(params);
    if (IsDeflated())
        fProgress.AbortUnsupported("deflated DICOM");
    else if (!params.DICOM_ContainsImage && (IsDamaged || params.DICOM_Tags().Count() == 0))
        fProgress.AbortDamaged("its DICOM tags are faulty or cut off");
    if (paramsOnly || !bitmap || fProgress.Aborted())
        return;
    bitmap->FreeImage();
    if (!params.DICOM_ContainsImage)
        return;
    params.ImageIndex = std::clamp(params.ImageIndex, 0, FrameCount - 1);
    params.DICOM_WindowCenterOffset = 0;
    TakeSoftcopyWindow(params.DICOM_Tags());

    TDicomFrame frame { *this, *bitmap, fProgress };
    QByteArray stored;
    const bool isDecoded = Decode(params.ImageIndex, frame, stored);
    if (imageStream && imageStream->write(stored) != stored.size())
        throw EIEException("Read Error");
    if (!isDecoded) {
        bitmap->FreeImage(); // samples without their window are no picture
    } else if (frame.Image.IsPalette() && bitmap->PixelFormat() != ie1g) {
        if (!IEApplyDicomPalette(*bitmap, frame.Image, BitsStored > 8 && !CompressionOf(TransferSyntax), fProgress))
            bitmap->FreeImage();
    } else {
        if (frame.Image.IsYCbCr())
            IEDicomYCbCrToRGB(*bitmap);
        IEApplyDicomWindow(frame, params);
        WindowCenter = frame.Image.WindowCenter;
        WindowWidth = frame.Image.WindowWidth;
    }
}

bool IsDICOMStream(QIODevice& stream)
{
    return stream.peek(DicomPreambleSize + 4).mid(DicomPreambleSize) == "DICM";
}

void ReadDICOMStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    TDicomReadContext context(stream, progress);
    context.ReadHeader();
    context.ReadTags(params);
    context.GetImage(&bitmap, params, paramsOnly);
}

int IEDICOMGetFrameCount(QIODevice& stream)
{
    const qint64 position = stream.pos();
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIEBitmap none;
    TIOParams params;
    ReadDICOMStream(stream, none, params, progress, true);
    stream.seek(position);
    return aborting ? 0 : params.ImageCount;
}

int IEDICOMGetFrameCountFile(const QString& fileName)
{
    QFile file(fileName);
    return IEOpenForReading(file) ? IEDICOMGetFrameCount(file) : 0;
}
