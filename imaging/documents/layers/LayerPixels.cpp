#include "imaging/documents/layers/LayerPixels.h"

#include "imaging/io/hub/IO.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "platform/Streams.h"

namespace {

// Formats that can hold pictures of any format themselves could be nested without end.
bool IsPixelFormat(int fileType)
{
    return fileType > 0 && fileType != ioIEN && fileType != ioSVG;
}

QByteArray Take(TIENStream& stream, qint64 size)
{
    QByteArray data(size, Qt::Uninitialized);
    stream.Bytes(data.data(), size);
    return data;
}

void WriteImageFile(TIENStream& stream, const TIEBitmap& bitmap, int fileType, int jpegQuality, const TIOParams* record)
{
    TZidarUdIO io;
    io.IEBitmap()->AssignEx(bitmap);
    if (record) {
        io.Params().AssignInfo(*record);
        io.Params().EXIF_HasEXIFData |= record->TIFF_Orientation > 1; // which has no other place there
        if (io.Params().InputICCProfile_Assigned() && io.Params().InputICCProfile().InputColorSpace() == "GRAY")
            io.IEBitmap()->SetPixelFormat(ie8g); // else the profile has none either
    }
    const bool isNative = bitmap.PixelFormat() == ie1g || bitmap.PixelFormat() == ie8g;
    io.Params().UpdateBitDepth(isNative ? bitmap.PixelFormat() : ie24RGB, fileType);
    io.Params().JPEG_Quality = jpegQuality;
    TIEMemoryStream file;
    if (!io.SaveToStream(file, fileType))
        stream.Raise(io.Error(), iefkOther);
    stream.Bytes(file.buffer().data(), file.size());
}

void ReadImageFile(TIENStream& stream, TIEBitmap& bitmap, int fileType, bool nativePixelFormat)
{
    stream.RaiseUnless(IsPixelFormat(fileType));
    TZidarUdIO io;
    io.SharedBudget = stream.Progress().Budget;
    io.SetNativePixelFormat(nativePixelFormat);
    io.Params().JPEG_Scale = ioJPEG_FULLSIZE;
    stream.RaiseUnless(
        IEClaimDecoded(double(stream.Left()), stream.Progress())); // old files can name the same bytes often
    if (!io.LoadFromBuffer(Take(stream, stream.Left()), fileType))
        stream.Raise(io.Error());
    bitmap.SwitchTo(*io.IEBitmap());
}

void ReadRaw(TIENStream& stream, TIEBitmap& bitmap, int compression)
{
    const qint64 size = stream.Count(0, 1), start = stream.Position();
    const TIEDecodingBudget* const budget = stream.Progress().Budget;
    if (compression == IENRaw) {
        stream.RaiseUnless(bitmap.LoadRaw(stream.Device()) && stream.Left() >= 0);
        stream.RaiseUnless(!budget || IEClaimDecoded(double(stream.Position() - start), stream.Progress()));
    } else {
        const QByteArray raw =
            IEZDecompress(Take(stream, size), (budget ? budget->Left() : TIEDecodingBudget(size).Left()) + 1);
        TIEBlockStream inflated(raw);
        stream.RaiseUnless(
            (!budget || IEClaimDecoded(double(raw.size()), stream.Progress())) && bitmap.LoadRaw(inflated));
    }
    if (TIEBitmap* alpha = bitmap.AlphaChannelOpt())
        alpha->SyncFull();
}

} // namespace

int IENEffectiveCompression(int code, const TIEBitmap& bitmap)
{
    if (code == ioTIFF || code == ioTIFF + IENOnlyWithAlpha)
        return IENZlib;
    if (code >= IENOnlyWithAlpha + IENRaw)
        code = bitmap.HasAlphaChannel(true) ? code - IENOnlyWithAlpha : ioJPEG;
    return code == IENRaw || IsPixelFormat(code) ? code : IENZlib;
}

void IENWritePixels(
    TIENStream& stream, const TIEBitmap& bitmap, int compression, int jpegQuality, const TIOParams* record)
{
    if (compression == IENRaw) {
        stream.Count(size_t(bitmap.CalcRawSize()), 1);
        stream.RaiseUnless(bitmap.SaveRaw(stream.Device()));
    } else if (compression == IENZlib) {
        constexpr int SizeBefore = 4; // what qCompress puts before the zlib stream
        TIEMemoryStream raw;
        raw.buffer().reserve(bitmap.CalcRawSize());
        stream.RaiseUnless(bitmap.SaveRaw(raw));
        QByteArray packed = qCompress(raw.data()).remove(0, SizeBefore);
        stream.RaiseUnless(!packed.isEmpty());
        stream.Block(packed);
    } else {
        WriteImageFile(stream, bitmap, compression, jpegQuality, record);
    }
}

void IENReadPixels(TIENStream& stream, TIEBitmap& bitmap, int compression, bool nativePixelFormat)
{
    if (compression == IENRaw || compression == IENZlib)
        ReadRaw(stream, bitmap, compression);
    else
        ReadImageFile(stream, bitmap, compression, nativePixelFormat);
}
