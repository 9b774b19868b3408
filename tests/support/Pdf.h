// What other programs make of a PDF file.
#pragma once

#include <gtest/gtest.h>

#include <QImage>
#include <QProcess>
#include <QStandardPaths>

inline bool HasPdfTools()
{
    return !QStandardPaths::findExecutable("qpdf").isEmpty() && !QStandardPaths::findExecutable("pdftoppm").isEmpty();
}

// Any complaint fails the test.
inline QByteArray OutputOf(const QString& program, const QStringList& arguments)
{
    QProcess process;
    process.start(program, arguments);
    process.waitForFinished();
    EXPECT_EQ(process.exitCode(), 0) << qPrintable(program);
    EXPECT_EQ(process.readAllStandardError().toStdString(), "");
    return process.readAllStandardOutput();
}

inline int CheckedPageCount(const QString& path)
{
    OutputOf("qpdf", { "--check", path });
    return OutputOf("qpdf", { "--show-npages", path }).trimmed().toInt();
}

inline QImage RenderedPage(const QString& path, int pageNo = 0, int dpi = 72)
{
    const QString page = QString::number(pageNo + 1);
    return QImage::fromData(OutputOf("pdftoppm", { "-r", QString::number(dpi), "-f", page, "-l", page, path }));
}
