// From starting a program until a 24-megapixel photo stands on the screen. Needs an X display with a window manager.
#pragma once

#include <benchmark/benchmark.h>

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QPixmap>
#include <QProcess>
#include <QRandomGenerator>
#include <QScreen>
#include <QTemporaryDir>

// Red, with the noise of a real photo.
inline QString WriteRedPhoto(const QString& path)
{
    QImage photo(6000, 4000, QImage::Format_RGB32);
    QRandomGenerator random(1);
    for (int y = 0; y < photo.height(); ++y) {
        auto* row = reinterpret_cast<QRgb*>(photo.scanLine(y));
        for (int x = 0; x < photo.width(); ++x)
            row[x] = qRgb(200 + int(random.generate() & 31), 16 + x / 200, 16 + y / 200);
    }
    photo.save(path, "JPEG", 90);
    return path;
}

inline bool IsRed(QPoint place)
{
    const QImage pixel = QGuiApplication::primaryScreen()->grabWindow(0, place.x(), place.y(), 1, 1).toImage();
    const QColor color = pixel.pixelColor(0, 0);
    return color.red() > 150 && color.green() < 100;
}

// `place` is where the photo will be, in parts of the screen.
inline void MeasureStart(benchmark::State& state, const QString& program, const QTemporaryDir& home, QPointF place)
{
    int argc = 1;
    char name[] = "StartBenchmark";
    char* argv[] = { name, nullptr };
    const QGuiApplication application(argc, argv);
    const QString photo = WriteRedPhoto(home.filePath("photo.jpg"));
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    for (const char* folder : { "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR" })
        environment.insert(folder, home.path());
    const QSize screen = QGuiApplication::primaryScreen()->size();
    const QPoint pixel(int(screen.width() * place.x()), int(screen.height() * place.y()));
    for (auto _ : state) {
        QProcess process;
        process.setProcessEnvironment(environment);
        QElapsedTimer clock;
        clock.start();
        process.start(QCoreApplication::applicationDirPath() + '/' + program, { photo });
        while (!IsRed(pixel) && clock.elapsed() < 10000)
            QCoreApplication::processEvents();
        state.SetIterationTime(double(clock.nsecsElapsed()) / 1e9);
        process.terminate();
        process.waitForFinished();
        while (IsRed(pixel) && clock.elapsed() < 20000)
            QCoreApplication::processEvents();
    }
}
