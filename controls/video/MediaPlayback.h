// What the module "player" does: it plays a file's sound and hands over its pictures in time with it.
#pragma once

#include <QImage>

#include <functional>
#include <memory>

// All of it on the window thread.
class TIEMediaPlayback
{
public:
    virtual ~TIEMediaPlayback() = default;

    virtual void Run() = 0;
    virtual void Pause() = 0;

    std::function<void(const QImage& frame)> OnFrame;
    std::function<void()> OnEnd;
    std::function<void(const QString& reason)> OnError;
};

class TIEPlayerModule
{
public:
    static constexpr char ModuleName[] = "player";
    static constexpr char ModulePurpose[] = "Playing video";

    virtual ~TIEPlayerModule() = default;
    virtual std::unique_ptr<TIEMediaPlayback> Open(const QString& path) = 0;
};
