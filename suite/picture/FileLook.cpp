#include "suite/picture/FileLook.h"

#include "imaging/io/hub/IO.h"
#include "imaging/io/metadata/StoredImage.h"
#include "platform/Volumes.h"

#include <QFile>

QByteArray LookOfFile(const QString& path)
{
    QFile file(path);
    TZidarUdIO io;
    return VolumeAnswers(path) && io.ParamsFromFile(path)
        ? StoredImageOf(file) + QByteArray::number(io.Params().TIFF_Orientation)
        : QByteArray();
}
