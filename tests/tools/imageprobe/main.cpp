// imageprobe [--params] FILE…: one line for each file. --params reads headers only.
#include "tests/tools/imageprobe/ImageProbe.h"

#include <QFile>
#include <QGuiApplication>

#include <cstdio>

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    QStringList files = QGuiApplication::arguments().mid(1);
    const bool paramsOnly = files.removeAll(QStringLiteral("--params")) > 0;
    if (files.isEmpty()) {
        std::fputs("usage: imageprobe [--params] FILE...\n", stderr);
        return 2;
    }
    for (const QString& file : files) {
        std::puts(QFile::encodeName(ProbeImage(file, paramsOnly).Line()).constData());
        std::fflush(stdout);
    }
    return 0;
}
