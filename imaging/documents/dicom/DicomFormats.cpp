#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/documents/dicom/DicomReader.h"
#include "imaging/documents/dicom/DicomWriter.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"

#include <cmath>

namespace {

constexpr int UsualDelay = 100; // milliseconds

void ReadPicture(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    ReadDICOMStream(stream, bitmap, params, progress, paramsOnly);
    if (!paramsOnly && !params.DICOM_ContainsImage)
        progress.Abort(QStringLiteral("This DICOM file holds no picture."), iefkUnsupported);
}

// The tags are read once, and shared by the records of all frames.
class TFrameReader : public TIEFrameReader
{
public:
    void Read(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress) override
    {
        if (!fContext) {
            fContext.emplace(stream, progress);
            fContext->ReadHeader();
            fContext->ReadTags(params);
            fTags = params.DICOM_Tags();
            fImage = *fContext;
        } else {
            fContext->Attach(stream, progress);
            params.DICOM_Tags() = fTags;
        }
        static_cast<TDicomImage&>(*fContext) = fImage;
        fContext->GetImage(&bitmap, params, false);
    }

    void CompleteFrame(TIEMultiBitmap::TFrame& frame) override
    {
        const double time = frame.Params->DICOM_FrameTime();
        frame.DelayTime = time > 0 ? IERound(time) : UsualDelay;
    }

private:
    std::optional<TDicomReadContext> fContext;
    TIEDicomTags fTags;
    TDicomImage fImage; // without what the frame before has changed
};

template <typename Sample> void Stretch(TIEBitmap& bitmap, double highest)
{
    const double black = bitmap.BlackValue, scale = highest / (bitmap.WhiteValue - black);
    for (int y = 0; y < bitmap.Height(); ++y)
        for (Sample& sample : std::span(bitmap.Scanline<Sample>(y), size_t(bitmap.Width() * bitmap.ChannelCount())))
            sample = Sample(std::fmin(std::fmax((sample - black) * scale, 0.0), highest));
}

// The levels that are shown as black and white become the ends of the range.
void StretchValues(TIEBitmap& bitmap)
{
    if (bitmap.PixelFormat() == ie16g)
        Stretch<uint16_t>(bitmap, 65535);
    else if (bitmap.PixelFormat() == ie32f)
        Stretch<float>(bitmap, 1);
    else if (bitmap.PixelFormat() != ie1g)
        Stretch<uint8_t>(bitmap, 255);
    bitmap.BlackValue = bitmap.WhiteValue = 0;
}

class TFrameWriter : public TIEFrameWriter
{
public:
    TFrameWriter(QIODevice& stream, int count)
        : fStream(stream)
        , fCount(count)
    { }

    void AddFrame(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress) override
    {
        if (!fContext)
            Begin(bitmap, params, progress);
        if (QSize(bitmap.Width(), bitmap.Height()) != fSize)
            throw EIEException("DICOM saving: Frame sizes do not match");
        if (bitmap.PixelFormat() != fFormat)
            throw EIEException("DICOM saving: Frame pixel formats do not match");
        TIEBitmap stretched;
        if (bitmap.BlackValue != bitmap.WhiteValue) {
            stretched.AssignEx(bitmap);
            StretchValues(stretched);
        }
        fContext->Progress = progress;
        IEDicomWriterAddImage(*fContext, stretched.IsEmpty() ? bitmap : stretched);
    }

    void Finish(TProgressRec&) override { IEDicomWriterClose(std::move(fContext)); }

private:
    // The tags of the picture that stays open go on describing the file that it came from.
    void Begin(const TIEBitmap& bitmap, const TIOParams& ofImage, const TProgressRec& progress)
    {
        TIOParams params;
        params.Assign(ofImage);
        fSize = { bitmap.Width(), bitmap.Height() };
        fFormat = bitmap.PixelFormat();
        if (!IEDicomPixelsToWrite(params.DICOM_Compression()).Contains(fFormat))
            throw EIEException("Unsupported pixel format");
        params.SetBitDepthFromPixelFormat(fFormat);
        params.Width = fSize.width();
        params.Height = fSize.height();
        params.DICOM_Range = iedrAdjust;
        fContext = IEDicomWriterCreate(fStream, params, params.DICOM_ContainsImage ? fCount : 0, true, progress);
    }

    QIODevice& fStream;
    const int fCount;
    std::unique_ptr<TIEDicomWriteContext> fContext;
    QSize fSize;
    TIEPixelFormat fFormat = ieNull;
};

void WritePicture(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    TFrameWriter writer(stream, 1);
    writer.AddFrame(bitmap, params, progress);
    writer.Finish(progress);
}

} // namespace

void IERegisterDicomFormats(TIEFileFormats& formats)
{
    TIECodecSlots& more = formats.SetCodec(ioDICOM, ReadPicture, WritePicture, IsDICOMStream, IEDICOMGetFrameCount);
    more.PixelsToWrite = [](const TIOParams& params, const TIEBitmap&) {
        return IEDicomPixelsToWrite(params.DICOM_Compression());
    };
    more.MakeFrameReader = [] { return std::make_unique<TFrameReader>(); };
    more.MakeFrameWriter = [](QIODevice& stream, const TIEFramesToWrite& frames) {
        return std::make_unique<TFrameWriter>(stream, frames.Count);
    };
    more.InjectTags = [](QIODevice& input, QIODevice& output, const TIOParams& params, int, TProgressRec& progress) {
        const bool hasTags = params.ContainsInfo() & ierDicomTags;
        return IEDicomInjectTags(input, hasTags ? params.DICOM_TagsOpt() : nullptr, output, progress);
    };
}
