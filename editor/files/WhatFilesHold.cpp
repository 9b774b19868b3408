#include "editor/files/WhatFilesHold.h"

#include "imaging/codecs/png/PngCodec.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/metadata/Twins.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/Formats.h"
#include "imaging/io/registry/FrameCount.h"
#include "suite/metadata/Fields.h"

#include <QFile>

namespace {

constexpr int Inks = 4;

} // namespace

int ColorDepth(const TIEBitmap& picture)
{
    return std::max(picture.BitCount() / std::max(picture.ChannelCount(), 1), 8);
}

int ColorDepthOfFile(const QString& path)
{
    TZidarUdIO io;
    return io.ParamsFromFile(path) ? io.Params().BitsPerSample : 0;
}

bool HoldsInks(const QString& path)
{
    TZidarUdIO io;
    if (!io.ParamsFromFile(path) || io.Params().SamplesPerPixel < Inks)
        return false;
    io.SetNativePixelFormat(true);
    return io.LoadFromFile(path, true) && io.IEBitmap()->PixelFormat() == ieCMYK;
}

bool LoadAsStored(TZidarUdIO& io, const QString& path, int typeToSave)
{
    TZidarUdIO record;
    const TIOParams& told = record.Params();
    if (!record.ParamsFromFile(path) || (told.BitsPerSample <= 8 && told.SamplesPerPixel < Inks)
        || told.FileType == ioDICOM) // whose levels aren't those that are seen
        return false;
    io.SetNativePixelFormat(true);
    const TIEPixelFormat format = io.LoadFromFile(path, true) ? io.IEBitmap()->PixelFormat() : ieNull;
    io.SetNativePixelFormat(false);
    const bool holdsMore = format == ie16g || format == ie48RGB || format == ieCMYK;
    return format == ie24RGB
        || (holdsMore && IEFormatsToWrite(typeToSave, io.Params(), *io.IEBitmap()).Accepts(format));
}

int FramesIn(const QString& path)
{
    QFile file(path);
    const int type = IEFileTypeOfFile(path, ieftContentFirst);
    return type == ioPNG && file.open(QIODevice::ReadOnly) ? IEPNGFrameCount(file) : IEGetFileFramesCount(path, type);
}

QString LostFields(const TIOParams& params, const QString& path)
{
    const TIEFormat& format = IEFormatOf(IEFileTypeToSave(path));
    QStringList lost;
    if (format.HoldsOneOf(ierXMP) && !format.HoldsOneOf(ierIPTC))
        for (const TField& field : IptcFields())
            if (!IEHasPlaceInXMP(field.DataSet) && !field.Text(params).isEmpty())
                lost += field.Label.section(" (", 0, 0);
    return lost.isEmpty() ? QString()
                          : QObject::tr("This format has no place for its IPTC fields: %1.").arg(lost.join(", "));
}
