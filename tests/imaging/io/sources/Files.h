// Files for the tests of sources.
#pragma once

#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "platform/SafeFile.h"
#include "platform/Streams.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

inline QByteArray FileOfWidth(int width, int fileType = ioPNG)
{
    TZidarUdIO io;
    EXPECT_TRUE(io.IEBitmap()->Allocate(width, 4, ie24RGB, clWhite));
    TIEMemoryStream stream;
    EXPECT_TRUE(io.SaveToStream(stream, fileType));
    return stream.data();
}

class TFilesTest : public testing::Test
{
protected:
    QString Path(const QString& name) const { return fFolder.filePath(name); }
    QString Write(const QString& name, const QByteArray& content) const
    {
        EXPECT_TRUE(IEReplaceFile(Path(name), content));
        return Path(name);
    }
    QByteArray Read(const QString& name) const
    {
        QFile file(Path(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    int Width() const { return IO.IEBitmap()->Width(); }

private:
    QTemporaryDir fFolder;

protected:
    TZidarUdIO IO;
    TZidarUdMIO MIO;
};
